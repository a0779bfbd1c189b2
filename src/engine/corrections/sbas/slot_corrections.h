#pragma once

#include <optional>
#include <span>

#include "engine/corrections/sbas/geo_slots.h"
#include "engine/corrections/sbas/sbas_request.h"

// What each GEO offers for a satellite at one epoch, and the choice between them.

namespace plotvista::engine {

/// Metres to add to the pseudorange.
struct SlotCorrection {
  std::optional<double> udreVariance;  ///< Square metres; nothing unless the GEO monitors the satellite.
  std::optional<double> fast;
  std::optional<double> longTerm;
  int issue = kNoIssue;   ///< Of the ephemeris that `longTerm` corrects.
  bool doNotUse = false;  ///< The GEO warns of the satellite.

  /// Nothing unless both are there.
  std::optional<double> Sum() const { return fast && longTerm ? std::optional(*fast + *longTerm) : std::nullopt; }
};

using SlotCorrections = PerGeoSlot<SlotCorrection>;

/// Corrections and warnings serve for 20 minutes; a fast one without a long-term one only for 2. It is limited to 20 m.
SlotCorrection SatelliteCorrections(const SbasSatelliteRecord& record, const Vector3& lineOfSight, SbasTime now);

/// By the number of satellites monitored. A higher slot must be a whole satellite better to pass a lower one.
GeoRanking RankSlots(std::span<const SlotCorrections> satellites);

/// From the best slot that has both corrections; else the best with a fast one; else the best with a long-term one. Any
/// slot's warning counts.
SbasCorrection SatelliteResult(const SlotCorrections& offers, const GeoRanking& ranking,
                               const SlotDifferences& differences);

}  // namespace plotvista::engine
