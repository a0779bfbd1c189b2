#include <array>

#include "receiver/host/xmodem.h"
#include "receiver/host/xmodem_line.h"

namespace plotvista {
namespace xmodem {
namespace {

constexpr std::chrono::seconds kFirstHeaderTimeout{5};
constexpr std::chrono::seconds kHeaderTimeout{10};
constexpr std::chrono::seconds kDataGap{4};
constexpr std::chrono::seconds kFramingGap{1};
/// A true EOT stands alone. One that more bytes follow is part of a block that has lost its start.
constexpr Milliseconds kSilenceAfterEot{50};
/// A sender that has ignored so many requests for a CRC may know only the sum.
constexpr int kCrcRequests = 3;

class Receiver {
 public:
  Receiver(File& file, Line& line) : file_(file), line_(line) {}

  bool Run() {
    Poll();
    while (failures_ < kMostFailures) {
      const std::optional<std::uint8_t> header = line_.ReadControl(HasStarted() ? kHeaderTimeout : kFirstHeaderTimeout);
      if (line_.PeerGaveUp() || line_.Stopped()) return false;
      if (header == kSoh || header == kStx) {
        if (!TakeBlock(header == kSoh ? kShortBlock : kLongBlock)) return false;
      } else if (header == kEot && !line_.Read(kSilenceAfterEot)) {
        line_.Write(kAck);
        return true;
      } else {
        if (header && header != kCan) line_.AwaitSilence();
        CountMissingHeader();
      }
    }
    return false;
  }

 private:
  struct Block {
    std::uint8_t number = 0;
    Bytes data;
    bool intact = false;
  };

  bool HasStarted() const { return blocksWritten_ > 0; }
  void Poll() { line_.Write(!HasStarted() && check_ == BlockCheck::Crc ? kCrcRequest : kNak); }

  void CountMissingHeader() {
    if (++failures_ >= kCrcRequests && !HasStarted()) check_ = BlockCheck::Sum;
    Poll();
  }

  /// Nothing when its number is damaged or its end is missing.
  std::optional<Block> ReadBlock(std::size_t size) {
    std::array<std::uint8_t, 2> number{};
    if (!line_.Read(number, kFramingGap)) return std::nullopt;
    if (number[0] != static_cast<std::uint8_t>(~number[1])) {
      line_.AwaitSilence();
      return std::nullopt;
    }
    Block block{number[0], Bytes(size)};
    if (!line_.Read(block.data, kDataGap)) return std::nullopt;
    const Bytes expected = ComputeCheckBytes(block.data, check_);
    Bytes received(expected.size());
    if (!line_.Read(received, kFramingGap)) return std::nullopt;
    block.intact = received == expected;
    return block;
  }

  /// False only when the file does not take it.
  bool TakeBlock(std::size_t size) {
    const std::optional<Block> block = ReadBlock(size);
    if (block && block->intact && block->number == static_cast<std::uint8_t>(blocksWritten_ + 1)) {
      if (!file_.WriteFileBytes(block->data)) return false;
      ++blocksWritten_;
      failures_ = 0;
      line_.Write(kAck);
      return true;
    }
    ++failures_;
    const bool senderMissedOurAck = block && block->number == static_cast<std::uint8_t>(blocksWritten_);
    if (senderMissedOurAck) {
      line_.Write(kAck);
    } else {
      Poll();
    }
    return true;
  }

  File& file_;
  Line& line_;
  std::uint64_t blocksWritten_ = 0;
  BlockCheck check_ = BlockCheck::Crc;
  int failures_ = 0;
};

}  // namespace
}  // namespace xmodem

XmodemResult XmodemReceiveFile(File& file, DataPort& port, const std::stop_token& stop) {
  xmodem::Line line(port, stop);
  return line.End(xmodem::Receiver(file, line).Run());
}

}  // namespace plotvista
