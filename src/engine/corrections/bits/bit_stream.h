#pragma once

#include <array>
#include <cstddef>
#include <cstdint>

#include "base/bytes.h"

namespace plotvista::engine {

/// A decoder that passes over this many bytes without finding a message gives the stream up.
inline constexpr std::size_t kRtcmSearchLimit = 2047;

/// How a step of either RTCM decoder ended.
enum class DecodeStatus {
  Done,
  NeedInput,    ///< The stream has run dry: push more bytes and call again.
  WrongFormat,  ///< The stream does not look like this decoder's standard.
};

/// The received bytes of the correction stream, shared by both decoders. A decoder looks ahead to check a whole frame
/// in place, and steps back to leave the bytes that it could not use to the other one.
class RTCMBitStream {
 public:
  /// Appends as many of the bytes as there is room for and returns their number. There is always room after a decoder
  /// has answered `NeedInput`.
  [[nodiscard]] std::size_t Push(ByteSpan bytes);

  /// The bytes not yet passed; valid until the next `Push`.
  ByteSpan Ahead() const { return ByteSpan(bytes_).subspan(read_, write_ - read_); }
  /// `count` is at most the size of `Ahead()`.
  void Skip(std::size_t count);
  /// Steps back over passed bytes, of which the last `kRtcmSearchLimit` are always kept.
  void Rewind(std::size_t count);

 private:
  void DropOldBytes();

  std::array<std::uint8_t, 8192> bytes_{};
  std::size_t read_ = 0;
  std::size_t write_ = 0;
};

}  // namespace plotvista::engine
