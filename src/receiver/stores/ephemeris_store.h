#pragma once

#include <array>
#include <optional>

#include "base/singleton.h"
#include "receiver/stores/receiver_status.h"
#include "wire/binary_messages.h"

// The newest ephemeris of each GPS and SBAS satellite, as the receiver sent it: for raw-data files and the satellite
// page. They are not saved, and the positioning engine keeps its own. Any thread may call these functions.

namespace plotvista {

enum class EphemerisState {
  None,
  BeforeReferenceTime,
  AfterReferenceTime,
};

/// One for a PRN outside 1 to 32 is ignored.
void StoreEphemeris(const SnvMessage& ephemeris);
std::optional<SnvMessage> GetEphemeris(int prn);
/// At the present GPS time. An ephemeris found to be more than two hours past its reference time is dropped.
EphemerisState GetEphemerisState(int prn);

/// The orbit of an SBAS satellite.
struct SatelliteRecord {
  int week = 0;  ///< in full, of `orbit.timeOfWeek`
  SnwMessage orbit;
};

inline constexpr int kSatelliteRecordCount = 32;

/// One beyond the last slot is ignored.
void StoreSatelliteRecord(const SatelliteRecord& record);
/// `slot` is the SBAS PRN less 120, which is the satellite's number less 33.
std::optional<SatelliteRecord> GetSatelliteRecord(int slot);

/// The state behind the functions above, under the global data lock.
struct EphemerisStore : Singleton<EphemerisStore> {
  std::array<std::optional<SnvMessage>, kGpsSatelliteCount> gps;
  std::array<std::optional<SatelliteRecord>, kSatelliteRecordCount> satelliteStore;
};

}  // namespace plotvista
