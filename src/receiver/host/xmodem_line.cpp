#include "receiver/host/xmodem_line.h"

#include <algorithm>

#include "base/checksums.h"
#include "platform/time/device_clock.h"

namespace plotvista::xmodem {
namespace {

constexpr std::chrono::seconds kSilence{1};
/// A long block takes 8.6 s at 1200 baud.
constexpr std::chrono::seconds kLongestBlockTime{10};
constexpr std::string_view kCommandName = "$PQVWCMD,";
constexpr std::size_t kCancelCount = 10;
/// Rubs the CANs out again, for a peer that has already gone back to its command line.
constexpr std::uint8_t kBackspace = 0x08;

}  // namespace

Bytes ComputeCheckBytes(ByteSpan data, BlockCheck check) {
  if (check == BlockCheck::Sum) return {static_cast<std::uint8_t>(SumBytes(data))};
  const std::uint16_t crc = Crc16(data);
  return {static_cast<std::uint8_t>(crc >> 8), static_cast<std::uint8_t>(crc)};
}

Line::Line(DataPort& port, std::stop_token stop) : port_(port), stop_(std::move(stop)) {
  port_.SetCarriesFile(true);
  port_.Packets().ContinueFrom(port_.Lines());
}

Line::~Line() {
  if (!newCommand_) port_.Lines().ContinueFrom(port_.Packets());
  port_.SetCarriesFile(false);
}

bool Line::Read(MutableByteSpan bytes, Duration gap) {
  while (!bytes.empty()) {
    if (!port_.Packets().WaitFor(TheClock(), gap, stop_)) return false;
    bytes = bytes.subspan(port_.Packets().Read(bytes).size());
  }
  return true;
}

std::optional<std::uint8_t> Line::ReadControl(Duration timeout) {
  port_.Lines().ContinueFrom(port_.Packets());  // A command is read again from its start.
  const std::optional<std::uint8_t> byte = Read(timeout);
  newCommand_ = byte == kCommandName.front() && CommandFollows();
  if (newCommand_) return std::nullopt;
  if (byte) cancelsInARow_ = *byte == kCan ? cancelsInARow_ + 1 : 0;
  return byte;
}

bool Line::CommandFollows() {
  return std::ranges::all_of(kCommandName.substr(1), [this](char expected) { return Read(kSilence) == expected; });
}

void Line::AwaitSilence() {
  const Duration deadline = TheClock().Now() + kLongestBlockTime;
  do {
    port_.Packets().Discard();
  } while (!Stopped() && TheClock().Now() < deadline && Read(kSilence));
}

XmodemResult Line::End(bool complete) {
  if (complete) return XmodemResult::Complete;
  if (newCommand_) return XmodemResult::Abandoned;
  Bytes sequence(kCancelCount, kCan);
  sequence.resize(2 * kCancelCount, kBackspace);
  Write(sequence);
  AwaitSilence();
  return XmodemResult::Failed;
}

}  // namespace plotvista::xmodem
