#pragma once

#include <cstdint>
#include <optional>

#include "engine/corrections/bits/bit_stream.h"
#include "engine/corrections/message_store.h"
#include "engine/corrections/rtcm3/messages.h"

namespace plotvista::engine {

/// Finds the RTCM 3 frames of a stream, decodes their messages and groups them into epochs. No operation waits: one
/// that answers `NeedInput` goes on where it stopped when it is called again.
class RTCM30Decoder {
 public:
  explicit RTCM30Decoder(RTCMBitStream& stream) : stream_(stream) {}

  /// Recognises the stream: `Done` at the first frame with a correct CRC, whatever its message. That frame stays in the
  /// stream for `DecodeEpoch`. `WrongFormat` after `kRtcmSearchLimit` bytes without one; those bytes are used up.
  DecodeStatus NextHeader();

  /// Puts messages into the store until an epoch with GPS observations is complete (`Done`): at an observation message
  /// of any system that announces no further one, or else at the first GPS message of another time, which then opens
  /// the next epoch. Each epoch starts by clearing the store's RTCM 3 messages.
  ///
  /// `WrongFormat` after five damaged frames in one epoch or `kRtcmSearchLimit` bytes without a frame; the bytes since
  /// the last good frame are given back to the stream.
  DecodeStatus DecodeEpoch(RTCM30MessageStore& store);

 private:
  enum class Search { Found, NeedInput, Damaged, Exhausted };

  /// What is known about the epoch being collected.
  struct Epoch {
    // Of its GPS observations, once there are any.
    std::optional<std::uint32_t> timeMs;
    std::optional<int> stationId;
    int damagedFrames = 0;
  };

  Search FindFrame();
  void PassByte();
  void RestartSearch();
  std::optional<Rtcm3Message> DecodeMessage();
  bool CompletesEpoch(const Rtcm3Message& message, RTCM30MessageStore& store);
  DecodeStatus EndEpoch();
  DecodeStatus GiveUp();

  RTCMBitStream& stream_;
  std::size_t searched_ = 0;      ///< bytes passed over since the last good frame
  std::size_t damagedUntil_ = 0;  ///< where the last damaged frame ends, counted like `searched_`
  std::optional<Epoch> epoch_;
  std::optional<Rtcm3Message> pending_;
};

}  // namespace plotvista::engine
