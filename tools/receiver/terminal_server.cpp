#include "tools/receiver/terminal_server.h"

#include <algorithm>
#include <array>

namespace plotvista::standin {
namespace {

constexpr Duration kLongestPoll = Milliseconds(100);
constexpr Duration kWriteTimeout = Milliseconds(1000);

}  // namespace

void TerminalServer::Line::Send(ByteSpan bytes) {
  if (!bytes.empty()) stalled = !terminal.Write(bytes, stalled ? Duration::zero() : kWriteTimeout);
}

TerminalServer::TerminalServer(StandInReceiver& receiver, const Clock& clock, Pace pace, PseudoTerminal port,
                               std::optional<PseudoTerminal> corrections)
    : receiver_(receiver),
      clock_(clock),
      pace_(pace),
      port_{std::move(port)},
      firstEpoch_(receiver.NextEpochTime().value_or(sky::Instant())) {
  if (corrections) corrections_.emplace(Line{std::move(*corrections)});
  if (!pace.waitForHost) startedAt_ = clock.Now();
}

bool TerminalServer::Poll() {
  const std::optional<sky::Instant> next = receiver_.NextEpochTime();
  if (!next) return false;
  const std::optional<Duration> due = DueTime(*next);
  ServeCommands(due ? std::min(kLongestPoll, clock_.RealTimeBefore(*due)) : kLongestPoll);
  if (due && clock_.Now() >= *due) {
    StandInReceiver::Output output = receiver_.NextEpoch();
    SendToHost(std::move(output.messages));
    if (corrections_) corrections_->Send(output.corrections);
  }
  return true;
}

std::optional<Duration> TerminalServer::DueTime(sky::Instant epoch) const {
  if (!startedAt_) return std::nullopt;
  return *startedAt_ + pace_.delay + FromSeconds(sky::InSeconds(epoch - firstEpoch_) / pace_.speed);
}

void TerminalServer::ServeCommands(Duration wait) {
  // A terminal does not tell at which speed a byte was written, and a host changes speed right after commanding it.
  // So the speed from before the wait counts too.
  const int rateBefore = port_.terminal.BaudRate();
  std::array<std::uint8_t, 1024> input;
  const std::size_t count = port_.terminal.Read(input, wait);
  if (rateBefore != receiver_.BaudRate() && port_.terminal.BaudRate() != receiver_.BaudRate()) return;
  Bytes replies = receiver_.Receive(ByteSpan(input).first(count));
  if (!startedAt_ && receiver_.SendsMeasurements()) startedAt_ = clock_.Now();
  SendToHost(std::move(replies));
}

void TerminalServer::SendToHost(Bytes bytes) {
  constexpr std::uint8_t kMisreadBits = 0xC3;
  if (port_.terminal.BaudRate() != receiver_.BaudRate()) {
    for (std::uint8_t& byte : bytes) byte |= kMisreadBits;
  }
  port_.Send(bytes);
}

}  // namespace plotvista::standin
