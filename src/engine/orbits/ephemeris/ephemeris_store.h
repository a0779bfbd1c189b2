#pragma once

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/satellites.h"

namespace plotvista::engine {

/// The last five ephemerides of each satellite of one system. Several are kept because corrections may still refer to
/// an issue that the satellite has already replaced.
template <typename Ephemeris>
class EphemerisStore {
 public:
  /// An ephemeris is used up to `ageLimit` seconds before and after its reference time.
  explicit EphemerisStore(double ageLimit) : ageLimit_(ageLimit) {}

  /// A known reference time changes nothing; a sixth one replaces the earliest.
  void Add(SvNumber satellite, const Ephemeris& ephemeris, GpsTime reference) {
    SatelliteEphemerisSlot& slot = slots_[satellite.Offset()];
    if (std::ranges::find(slot, reference, &Filed::reference) != slot.end()) return;
    const Filed filed{reference, ephemeris};
    if (!slot.push_back(filed)) *std::ranges::min_element(slot, &GpsTime::Earlier, &Filed::reference) = filed;
  }

  void Forget(SvNumber satellite) { slots_[satellite.Offset()].clear(); }

  /// The ephemeris nearest to `time`, of the given issue or else of any.
  std::optional<Ephemeris> Select(SvNumber satellite, GpsTime time, std::optional<int> issue) const {
    const auto ageOf = [time](const Filed& filed) { return std::abs(time - filed.reference); };
    const Filed* nearest = nullptr;
    for (const Filed& filed : slots_[satellite.Offset()]) {
      if (issue && filed.ephemeris.issue != *issue) continue;
      if (ageOf(filed) <= ageLimit_ && (!nearest || ageOf(filed) < ageOf(*nearest))) nearest = &filed;
    }
    return nearest ? std::optional(nearest->ephemeris) : std::nullopt;
  }

 private:
  struct Filed {
    GpsTime reference;
    Ephemeris ephemeris;
  };
  using SatelliteEphemerisSlot = BoundedVector<Filed, 5>;

  double ageLimit_;
  std::array<SatelliteEphemerisSlot, kSatellitesPerSystem> slots_;
};

}  // namespace plotvista::engine
