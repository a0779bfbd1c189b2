#pragma once

#include <array>
#include <mutex>
#include <optional>

#include "engine/orbits/ephemeris/ephemeris_store.h"
#include "engine/orbits/ephemeris/glonass_orbit.h"
#include "engine/orbits/ephemeris/gps_orbit.h"
#include "engine/orbits/ephemeris/sbas_orbit.h"

namespace plotvista::engine {

/// The broadcast ephemerides of all satellites, and the engine's one source of satellite positions and clocks.
/// Any thread may call it.
class EphemerisContainer {
 public:
  /// False, with nothing filed, for an invalid ephemeris and for a satellite of another system. One that says that its
  /// satellite is unhealthy also ends the use of the earlier ones.
  bool AddEphemeris(SvNumber satellite, const GpsEphemeris& ephemeris);
  bool AddEphemeris(SvNumber satellite, const GloEphemeris& ephemeris);
  bool AddEphemeris(SvNumber satellite, const SbasEphemeris& ephemeris);

  /// The satellite at `transmitTime`, which is the time of reception less the pseudorange, by the nearest ephemeris: of
  /// the given issue, or else of any. Nothing when none lies within 2 h (GPS), 15 min (GLONASS) or 6 min (SBAS).
  std::optional<SatelliteState> ComputeSatellite(SvNumber satellite, GpsTime transmitTime,
                                                 std::optional<int> issue = std::nullopt) const;

  /// The frequency number of the last GLONASS ephemeris offered, even an invalid one; 0 without one.
  int GetGloChannel(SvNumber satellite) const;

 private:
  template <typename Ephemeris>
  std::optional<SatelliteState> Compute(const EphemerisStore<Ephemeris>& store,
                                        SatelliteState (&model)(const Ephemeris&, double), SvNumber satellite,
                                        GpsTime time, std::optional<int> issue) const;

  mutable std::mutex mutex_;
  EphemerisStore<GpsEphemeris> gps_{7200};
  EphemerisStore<GloEphemeris> glonass_{900};
  EphemerisStore<SbasEphemeris> sbas_{360};
  std::array<int, kSatellitesPerSystem> glonassChannels_{};
};

}  // namespace plotvista::engine
