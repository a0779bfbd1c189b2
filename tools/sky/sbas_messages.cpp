#include "tools/sky/sbas_messages.h"

#include <algorithm>
#include <charconv>

#include "base/checksums.h"
#include "base/text.h"
#include "tools/sky/bit_fields.h"
#include "tools/sky/text_file.h"
#include "wire/text_messages.h"

namespace plotvista::sky {
namespace {

constexpr std::size_t kContentBits = 226;
constexpr std::size_t kContentBytes = (kContentBits + 7) / 8;
constexpr int kCrcBits = 24;
constexpr int kHighestPrnInLogs = 158;

Bytes ReadContent(LineReader& in, std::string_view digits) {
  Bytes content(kContentBytes);
  bool valid = digits.size() >= 2 * kContentBytes;
  for (std::size_t i = 0; valid && i < kContentBytes; ++i) {
    const char* const pair = digits.data() + 2 * i;
    valid = std::from_chars(pair, pair + 2, content[i], 16).ptr == pair + 2;
  }
  if (!valid) in.Fail("58 hexadecimal digits were expected");
  return content;
}

}  // namespace

SbasMessage MakeSbasMessage(Instant time, int prn, ByteSpan content) {
  BitWriter whole;
  BitWriter aligned;  // Zeros in front leave the CRC as it is and make whole bytes of the content.
  aligned.Put(0, 8 * kContentBytes - kContentBits);
  for (std::size_t i = 0; i < kContentBits; ++i) {
    const std::int64_t bit = i < 8 * content.size() ? BitField(content, i, 1) : 0;
    whole.Put(bit, 1);
    aligned.Put(bit, 1);
  }
  whole.Put(Crc24q(aligned.Written()), kCrcBits);
  SbasMessage message{time, prn};
  std::ranges::copy(whole.Written(), message.bits.begin());
  return message;
}

Result<std::vector<SbasMessage>> ReadSbasMessages(const std::filesystem::path& file) {
  const Result<std::string> text = ReadTextFile(file);
  if (!text) return text.Error();
  LineReader in(*text, file.string());
  std::vector<SbasMessage> messages;
  while (in.Next()) {
    std::vector<std::string_view> words = Split(in.Line(), ' ');
    std::erase(words, "");
    if (words.empty()) continue;
    if (words.size() != 6 || words[4] != ":") {
      in.Fail("\"week seconds PRN type : message\" was expected");
      break;
    }
    const int week = in.Integer(words[0], 0, 9999, "week");
    const std::chrono::seconds seconds(in.Integer(words[1], 0, kSecondsPerWeek, "time of week"));
    const int prn = in.Integer(words[2], kFirstSbasPrn, kHighestPrnInLogs, "SBAS satellite");
    const Bytes content = ReadContent(in, words[5]);
    if (prn <= kLastSbasPrn) messages.push_back(MakeSbasMessage(AtWeek(week, seconds), prn, content));
  }
  std::ranges::stable_sort(messages, {}, &SbasMessage::time);
  return in.Finish(std::move(messages));
}

}  // namespace plotvista::sky
