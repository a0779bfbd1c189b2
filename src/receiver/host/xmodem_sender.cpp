#include <algorithm>

#include "receiver/host/xmodem.h"
#include "receiver/host/xmodem_line.h"

namespace plotvista {
namespace xmodem {
namespace {

constexpr std::chrono::seconds kAnswerTimeout{30};
/// A peer that has sent one CAN has probably gone.
constexpr std::chrono::seconds kAnswerTimeoutAfterCancel{1};
/// Asks for a variant without acknowledgements, which we do not speak.
constexpr std::uint8_t kStreamingRequest = 'G';

class Sender {
 public:
  Sender(const File& file, Line& line) : file_(file), line_(line) {}

  bool Run() {
    if (!AwaitStart()) return false;
    size_ = file_.Size();  // Now, as a survey may go on in the file, and its first block tells how much follows.
    if (size_ == 0) return false;
    while (offset_ < size_) {
      const std::optional<Bytes> block = ReadBlock();
      if (!block || !Deliver(*block)) return false;
    }
    return Deliver({&kEot, 1});
  }

 private:
  bool MayTryAgain() const { return failures_ < kMostFailures && !line_.PeerGaveUp() && !line_.Stopped(); }

  bool AwaitStart() {
    for (; MayTryAgain(); ++failures_) {
      const std::optional<std::uint8_t> request = line_.ReadControl(timeout_);
      if (request == kCrcRequest || request == kNak) {
        check_ = request == kNak ? BlockCheck::Sum : BlockCheck::Crc;
        return true;
      }
      if (request && request != kCan && request != kStreamingRequest) line_.AwaitSilence();
    }
    return false;
  }

  /// A long block whenever that takes no more padding than short ones would.
  std::optional<Bytes> ReadBlock() {
    const std::uint64_t remaining = size_ - offset_;
    const bool isLong = remaining > kLongBlock - kShortBlock;
    Bytes data(isLong ? kLongBlock : kShortBlock);
    const std::size_t count = std::min<std::uint64_t>(remaining, data.size());
    if (file_.ReadAt(offset_, MutableByteSpan(data).first(count)) != count) return std::nullopt;
    offset_ += count;
    ++blockNumber_;

    Bytes block{isLong ? kStx : kSoh, blockNumber_, static_cast<std::uint8_t>(~blockNumber_)};
    ByteWriter writer(block, ByteOrder::Big);
    writer.Append(data);
    writer.Append(ComputeCheckBytes(data, check_));
    return block;
  }

  bool Deliver(ByteSpan packet) {
    for (; MayTryAgain(); ++failures_) {
      line_.Write(packet);
      const std::optional<std::uint8_t> answer = line_.ReadControl(timeout_);
      if (answer == kAck) {
        failures_ = 0;
        return true;
      }
      if (answer == kCan) {
        timeout_ = kAnswerTimeoutAfterCancel;
      } else if (answer && answer != kNak) {
        line_.AwaitSilence();
      }
    }
    return false;
  }

  const File& file_;
  Line& line_;
  std::uint64_t size_ = 0;
  std::uint64_t offset_ = 0;
  std::uint8_t blockNumber_ = 0;
  BlockCheck check_ = BlockCheck::Crc;
  Duration timeout_ = kAnswerTimeout;
  int failures_ = 0;
};

}  // namespace
}  // namespace xmodem

XmodemResult XmodemSendFile(const File& file, DataPort& port, const std::stop_token& stop) {
  xmodem::Line line(port, stop);
  return line.End(xmodem::Sender(file, line).Run());
}

}  // namespace plotvista
