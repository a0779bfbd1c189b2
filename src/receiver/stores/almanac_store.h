#pragma once

#include <array>
#include <optional>

#include "base/singleton.h"
#include "receiver/stores/receiver_status.h"
#include "wire/text_messages.h"

// One almanac for each GPS satellite, kept in MEMORY.DAT. They answer for a satellite's health and go to a host
// computer on request; no position is computed from them. Any thread may call these functions.

namespace plotvista {

// The constants of IS-GPS-200.
inline constexpr double kGpsPi = 3.1415926535898;
inline constexpr double kGpsEarthRotationRate = 7.2921151467e-5;  ///< rad/s

/// Metres, seconds and radians.
struct AlmanacRecord {
  static constexpr int kNoAlmanac = -1;

  double nodeRate = 0;      ///< the rate of right ascension less the earth's rotation
  float referenceTime = 0;  ///< seconds of `week`
  float eccentricity = 0;
  float semiMajorAxis = 0;
  float meanAnomaly = 0;
  float sinInclination = 0;
  float cosInclination = 0;
  float ascendingNode = 0;
  float argumentOfPerigee = 0;
  float meanMotion = 0;
  int week = 0;
  int health = kNoAlmanac;  ///< a signed byte

  bool operator==(const AlmanacRecord&) const = default;
};

/// Nothing for an orbit without a size, as in a sentence with empty fields.
std::optional<AlmanacRecord> ToAlmanacRecord(const AlmMessage& message);

/// Takes over the stored almanacs, with the built-in one for each that is missing or damaged.
void InitAlmanacStore();

/// Replaces the satellite's almanac, whatever its age. A PRN outside 1 to 32 is ignored.
void StoreAlmanacRecord(const AlmanacRecord& record, int prn);
/// Nothing unless the health is within 0 to 62.
std::optional<AlmanacRecord> GetAlmanacRecord(int prn);

/// The state behind the functions above, under the global data lock.
struct AlmanacStore : Singleton<AlmanacStore> {
  std::array<AlmanacRecord, kGpsSatelliteCount> records;
};

}  // namespace plotvista
