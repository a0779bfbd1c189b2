#include "receiver/host/sentence_assembler.h"

#include "base/checksums.h"
#include "base/text.h"
#include "receiver/host/transfer_sentence.h"

namespace plotvista {
namespace {

constexpr bool IsSentenceCharacter(char c) { return (c >= ' ' && c <= '~') || c == kEscape; }

bool IsReceiverCommand(std::string_view text) {
  const std::string_view name = text.substr(0, text.find(','));
  return name == kSetCommandName || name == kQueryCommandName || name == kBinaryCommandName;
}

/// The checksum is optional there, and a note may have a "*" of its own.
std::string WithoutChecksum(const std::string& receiverCommand) {
  std::string text = receiverCommand.substr(0, receiverCommand.rfind('*'));
  const int checksum = XorBytes(AsBytes(text)) ^ '$';
  return receiverCommand == text + Format("*%02X", checksum) ? text : receiverCommand;
}

/// Some hosts count the "$" into the checksum, so both forms pass.
std::optional<ReceivedSentence> CheckSentence(const std::string& text) {
  if (text.size() < SentenceAssembler::kShortestSentence) return std::nullopt;
  if (IsReceiverCommand(text)) return ReceivedSentence{WithoutChecksum(text)};

  const std::size_t star = text.rfind('*');
  if (star == std::string::npos) return std::nullopt;
  const std::uint8_t withDollar = XorBytes(AsBytes(text).first(star));
  for (const std::uint8_t checksum : {withDollar, static_cast<std::uint8_t>(withDollar ^ '$')}) {
    if (text.ends_with(Format("%02X", checksum))) return ReceivedSentence{text, checksum};
  }
  return ReceivedSentence{text, withDollar, true};
}

}  // namespace

std::optional<ReceivedSentence> SentenceAssembler::AssembleSentence(ByteRing::Reader& input) {
  while (const std::optional<std::uint8_t> byte = input.Get()) {
    const auto c = static_cast<char>(*byte);
    if (c == '$') {
      text_ = c;
      phase_ = Phase::Collecting;
    } else if (IsSentenceCharacter(c)) {
      if (text_.size() == kLongestSentence) phase_ = Phase::BetweenSentences;
      if (phase_ != Phase::BetweenSentences) text_ += c;
    } else if (c == '\r' && phase_ == Phase::Collecting) {
      phase_ = Phase::AfterCarriageReturn;
    } else if (c == '\n' && phase_ == Phase::AfterCarriageReturn) {
      phase_ = Phase::BetweenSentences;
      if (std::optional<ReceivedSentence> sentence = CheckSentence(text_)) return sentence;
    } else {
      phase_ = Phase::BetweenSentences;
    }
  }
  return std::nullopt;
}

}  // namespace plotvista
