#pragma once

#include <array>
#include <bitset>
#include <cstddef>
#include <cstdint>
#include <optional>

#include "base/bytes.h"
#include "engine/corrections/rtcm2/messages.h"
#include "engine/corrections/rtcm2/parity.h"

namespace plotvista::engine {

/// Finds the frames of an RTCM 2.3 stream, which may begin at any bit. All bits stay queued until their frame is
/// accepted, so a false start costs one bit and never the frames behind it.
class Rtcm23Framer {
 public:
  enum class State {
    Searching,
    InBody,    ///< `Header()` is valid.
    Complete,  ///< `Header()` and `Body()` are valid until `KeepRest` or `Resync`.
  };

  /// Takes the six bits of a data byte, and ignores any other byte. Only call it after `FrameStep` made no progress.
  void AddByte(std::uint8_t byte);

  /// Checks the queued bits as far as they go, up to the end of a frame.
  State FrameStep();

  const Rtcm23Header& Header() const { return header_; }
  /// The data bits of the body words.
  ByteSpan Body() const { return ByteSpan(body_).first(header_.length * kBytesPerWord); }

  /// Accepts the complete frame and goes on behind it.
  void KeepRest();
  /// Refuses the frame and searches again from its second bit.
  void Resync();

 private:
  static constexpr int kHeaderWords = 2;
  static constexpr std::size_t kBytesPerWord = kRtcm23DataBits / 8;
  static constexpr std::size_t kCapacity = 1024;  // the longest frame and one byte more

  bool HasWord(int index) const;
  std::uint32_t Bits(std::size_t first, int count) const;
  std::uint32_t Word(int index) const;
  std::optional<Rtcm23Header> ParseHeader() const;
  bool TakeBodyWord();
  void Drop(std::size_t bits);

  std::bitset<kCapacity> queue_;
  std::size_t first_ = 0;
  std::size_t queued_ = 0;
  int wordsChecked_ = 0;
  Rtcm23Header header_;
  std::array<std::uint8_t, rtcm2::kMaxLength * kBytesPerWord> body_{};
};

}  // namespace plotvista::engine
