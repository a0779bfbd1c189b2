#pragma once

#include <array>
#include <optional>

#include "base/bytes.h"
#include "tools/sky/bit_fields.h"
#include "tools/sky/lock_tracker.h"

// A base station's RTCM 3 stream, written apart from the engine's coder so that each can check the other.

namespace plotvista::sky {

/// Adds preamble, length, `body` (at most 1023 bytes) and CRC to `stream`.
void AppendRtcm3Frame(Bytes& stream, ByteSpan body);

/// Sends its position (1005) and its L1 observations (1002) in every epoch.
class BaseStationEncoder {
 public:
  static constexpr int kDefaultStationId = 17;

  explicit BaseStationEncoder(Ecef antenna, int stationId = kDefaultStationId)
      : antenna_(antenna), stationId_(stationId) {}

  /// Takes every epoch, in order. Satellites go out highest first; those without code or phase are left out, and an
  /// epoch with none gives no bytes.
  Bytes Encode(const Epoch& epoch, const Navigation& navigation);

 private:
  /// Whole cycles taken off a satellite's phase to keep it near the code, and since when they hold.
  struct Arc {
    double cycles = 0;
    Instant start;
  };

  Bytes EncodePosition() const;
  void PutSatellite(BitWriter& out, const Observation& observation, Instant time);

  Ecef antenna_;
  int stationId_;
  LockTracker locks_;
  std::array<std::optional<Arc>, kGpsSatelliteCount + 1> arcs_;  // by PRN
};

/// Hands out a recorded RTCM 3 stream at the pace of its GPS observation messages. Every byte is passed on, damaged
/// ones too.
class Rtcm3Replay {
 public:
  explicit Rtcm3Replay(Bytes stream) : stream_(std::move(stream)) {}

  /// The bytes not yet handed out, up to the first observations later than `time`. The stream tells only the time of
  /// week, which is taken to lie within half a week of `time`.
  ByteSpan TakeUntil(Instant time);

 private:
  Bytes stream_;
  std::size_t position_ = 0;
};

}  // namespace plotvista::sky
