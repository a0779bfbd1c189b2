#pragma once

#include <array>
#include <cassert>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/satellites.h"

namespace plotvista::engine {

/// Each GLONASS satellite's frequency channel, and from it the carrier frequency of any satellite.
class GlonassChannels {
 public:
  constexpr int Channel(SvIndex sv) const {
    assert(sv.IsGlonass());
    return channels_[sv.Offset()];
  }
  constexpr void SetChannel(SvIndex sv, int channel) {
    assert(sv.IsGlonass());
    channels_[sv.Offset()] = channel;
  }

  /// Hz.
  constexpr double Frequency(SvIndex sv, Band band) const {
    return sv.IsGlonass() ? GlonassFrequency(band, Channel(sv)) : GpsFrequency(band);
  }
  constexpr double CyclesPerMetre(SvIndex sv, Band band) const { return Frequency(sv, band) / kSpeedOfLight; }

 private:
  /// These only serve until a satellite's ephemeris has told its channel.
  std::array<int, kSatellitesPerSystem> channels_ = {23, 5, 21, 12, 23, 13, 21, 2, 6,  9,  4, 22,
                                                     6,  9, 4,  22, 24, 10, 3,  1, 24, 10, 3, 1};
};

}  // namespace plotvista::engine
