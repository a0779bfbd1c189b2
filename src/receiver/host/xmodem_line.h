#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>

#include "receiver/host/xmodem.h"

// What the two directions of XMODEM share.

namespace plotvista::xmodem {

inline constexpr std::uint8_t kSoh = 0x01;  ///< starts a short block
inline constexpr std::uint8_t kStx = 0x02;  ///< starts a long block
inline constexpr std::uint8_t kEot = 0x04;
inline constexpr std::uint8_t kAck = 0x06;
inline constexpr std::uint8_t kNak = 0x15;
inline constexpr std::uint8_t kCan = 0x18;
inline constexpr std::uint8_t kCrcRequest = 'C';

inline constexpr std::size_t kShortBlock = 128;
inline constexpr std::size_t kLongBlock = 1024;
/// So many failures in a row end a transfer.
inline constexpr int kMostFailures = 10;

enum class BlockCheck { Crc, Sum };

/// What follows a block's data.
Bytes ComputeCheckBytes(ByteSpan data, BlockCheck check);

/// A data port while a file travels over it. It starts with the byte after the sentence that asked for the transfer,
/// and what it has read is never taken for sentences.
class Line {
 public:
  Line(DataPort& port, std::stop_token stop);
  ~Line();

  bool Stopped() const { return stop_.stop_requested(); }

  /// A write that fails shows as a missing answer.
  void Write(ByteSpan bytes) { port_.WriteDataPort(bytes, stop_); }
  void Write(std::uint8_t control) { Write({&control, 1}); }

  /// Nothing when no byte comes in time, and on a stop.
  std::optional<std::uint8_t> Read(Duration timeout) { return port_.WaitDataPortByte(timeout, stop_); }
  /// False when the line falls silent for `gap` before `bytes` is full.
  bool Read(MutableByteSpan bytes, Duration gap);
  /// A byte where a control byte is due. The peer gives up with two CAN in a row, or with a new command: taken for a
  /// part of this transfer, it would get one file under the name of another.
  std::optional<std::uint8_t> ReadControl(Duration timeout);
  bool PeerGaveUp() const { return cancelsInARow_ >= 2 || newCommand_; }

  /// Drops input until a second passes without any. On a line that never rests it gives up after a long block's time.
  void AwaitSilence();
  /// The result of a transfer that ends here. Of a failure the peer is told, and what it is still sending is dropped.
  XmodemResult End(bool complete);

 private:
  /// Whether the rest of a command's name comes next.
  bool CommandFollows();

  DataPort& port_;
  const std::stop_token stop_;
  int cancelsInARow_ = 0;
  bool newCommand_ = false;
};

}  // namespace plotvista::xmodem
