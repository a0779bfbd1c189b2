#include "receiver/host/host_channel.h"

#include <algorithm>

#include "base/text.h"
#include "platform/time/device_clock.h"
#include "receiver/host/transfer_sentence.h"

namespace plotvista {
namespace {

constexpr int kSendAttempts = 5;
constexpr Milliseconds kAcknowledgementTimeout{5200};

}  // namespace

std::optional<ReceivedSentence> HostChannel::Receive() {
  while (!stop_.stop_requested()) {
    std::optional<ReceivedSentence> sentence = conversation_.assembler.AssembleSentence(port_.Lines());
    if (!sentence || !sentence->damaged) return sentence;
    AcknowledgeSentence(*sentence);
  }
  return std::nullopt;
}

void HostChannel::AcknowledgeSentence(const ReceivedSentence& sentence) {
  if (handshakeOn_) WriteHostLink(FormatSentence("CSM").Hex(sentence.checksum, 2).Finish());
}

bool HostChannel::WriteHostLink(std::string_view sentence) {
  std::string& owed = conversation_.owedReply;
  if (!owed.empty() && !port_.WriteDataPort(AsBytes(owed), stop_)) return false;
  owed.clear();
  return port_.WriteDataPort(AsBytes(sentence), stop_);
}

bool HostChannel::SendSentenceWithAck(std::string_view sentence) {
  for (int attempt = 0; attempt < kSendAttempts && !stop_.stop_requested(); ++attempt) {
    const bool sent = WriteHostLink(sentence);
    if (!handshakeOn_) return sent;
    if (WaitChecksumAck(ComputeNmeaChecksum(sentence))) return true;
  }
  return false;
}

bool HostChannel::SendAllWithAck(const std::vector<std::string>& sentences) {
  return std::ranges::all_of(sentences, [this](const std::string& sentence) { return SendSentenceWithAck(sentence); });
}

/// The first sentence decides, and is used up whatever it is.
bool HostChannel::WaitChecksumAck(std::uint8_t checksum) {
  const Clock& clock = TheClock();
  const Duration deadline = clock.Now() + port_.TimeToSend() + kAcknowledgementTimeout;
  do {
    if (const auto answer = Receive()) return answer->text.starts_with(Format("$PQVWCSM,%02X", checksum));
  } while (!stop_.stop_requested() && clock.Now() < deadline &&
           port_.Lines().WaitFor(clock, deadline - clock.Now(), stop_));
  return false;
}

void HostChannel::SendReply(std::string_view word) {
  const std::string reply = FormatSentence("CMD").Text(word).Finish();
  if (!WriteHostLink(reply)) conversation_.owedReply = reply;
}

void HostChannel::SendOwedReply() {
  std::string& owed = conversation_.owedReply;
  if (!owed.empty() && port_.WriteDataPortIfIdle(AsBytes(owed))) owed.clear();
}

}  // namespace plotvista
