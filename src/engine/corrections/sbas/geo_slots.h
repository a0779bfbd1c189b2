#pragma once

#include <array>
#include <cstdint>
#include <optional>

#include "engine/common/numeric/satellites.h"
#include "engine/common/numeric/vector3.h"

// Each geostationary satellite (GEO) sends a complete set of corrections, which is kept in a slot of its own.

namespace plotvista::engine {

/// One more than the receiver has channels, so that a GEO's data outlasts a change of satellite.
inline constexpr int kGeoSlotCount = 3;

template <typename T>
using PerGeoSlot = std::array<T, kGeoSlotCount>;

/// Slot numbers, the best first.
using GeoRanking = std::array<int, kGeoSlotCount>;

/// Whole seconds since the start of GPS time.
using SbasTime = std::int64_t;

struct SbasFastRecord {
  SbasTime received = 0;
  double metres = 0;
  int udrei = 0;  ///< 0 (best) to 13; 14 not monitored, 15 do not use.
};

/// What to add to the broadcast orbit and clock of one issue.
struct SbasLongTermRecord {
  SbasTime received = 0;
  SbasTime t0 = 0;
  int issue = 0;
  Vector3 position;        ///< m
  Vector3 velocity;        ///< m/s
  double clockOffset = 0;  ///< s
  double clockDrift = 0;   ///< s/s
};

struct SbasSatelliteRecord {
  std::optional<SbasFastRecord> fast;
  std::optional<SbasLongTermRecord> longTerm;
};

struct GeoSlot {
  int prn = 0;  ///< 0: never used.
  std::array<SbasSatelliteRecord, kSatellitesPerSystem> satellites;
};

/// The slowly smoothed offsets between the slots' values of one quantity.
class SlotDifferences {
 public:
  /// Takes the values of one satellite or grid point, from those slots that have one.
  void UpdateSlotDifferences(const PerGeoSlot<std::optional<double>>& values);
  /// What to add to a value of slot `from` to make it one of slot `to`; 0 while unknown.
  double Offset(int from, int to) const { return offsets_[from][to].value_or(0); }
  void Forget(int slot);

 private:
  PerGeoSlot<PerGeoSlot<std::optional<double>>> offsets_;
};

}  // namespace plotvista::engine
