#pragma once

#include <array>

#include "engine/corrections/rtcm3/coder.h"
#include "engine/streams/base/gpp_guard.h"
#include "engine/streams/base/rtcm3_maintain.h"

namespace plotvista::engine {

/// Screens a base station's epochs and codes them as RTCM 3.
class DiffGen {
 public:
  DiffGen(const Rtcm3StationSettings& settings, EngineLog log);

  /// All but the masks, which stay those of the start.
  void Apply(const Rtcm3StationSettings& settings);

  /// The frames that are due, valid until the next call. A station without a position takes the receiver's from the
  /// first epoch in which more than five satellites pass.
  ByteSpan Update(GppEpoch epoch);

 private:
  EngineLog log_;
  GppGuard guard_;
  RTCM30Coder coder_;
  std::array<std::uint8_t, RTCM30Coder::kMaxEpochSize> frames_{};
};

}  // namespace plotvista::engine
