#include "engine/orbits/ephemeris/ephemeris_container.h"

namespace plotvista::engine {

bool EphemerisContainer::AddEphemeris(SvNumber satellite, const GpsEphemeris& ephemeris) {
  if (!satellite.IsGps()) return false;
  const std::lock_guard lock(mutex_);
  if (ephemeris.health != 0) gps_.Forget(satellite);
  if (!IsValidGpsEphemeris(ephemeris)) return false;
  gps_.Add(satellite, ephemeris, GpsEphemerisRefTime(ephemeris));
  return true;
}

bool EphemerisContainer::AddEphemeris(SvNumber satellite, const GloEphemeris& ephemeris) {
  if (!satellite.IsGlonass()) return false;
  const std::lock_guard lock(mutex_);
  glonassChannels_[satellite.Offset()] = ephemeris.channel;
  if (ephemeris.health != 0) glonass_.Forget(satellite);
  if (!IsValidGloEphemeris(ephemeris)) return false;
  glonass_.Add(satellite, ephemeris, GloEphemerisRefTime(ephemeris));
  return true;
}

bool EphemerisContainer::AddEphemeris(SvNumber satellite, const SbasEphemeris& ephemeris) {
  if (!satellite.IsSbas() || !IsValidSbasEphemeris(ephemeris)) return false;
  const std::lock_guard lock(mutex_);
  sbas_.Add(satellite, ephemeris, SbasEphemerisRefTime(ephemeris));
  return true;
}

std::optional<SatelliteState> EphemerisContainer::ComputeSatellite(SvNumber satellite, GpsTime transmitTime,
                                                                   std::optional<int> issue) const {
  if (satellite.IsGps()) return Compute(gps_, ComputeGpsSatellite, satellite, transmitTime, issue);
  if (satellite.IsGlonass()) return Compute(glonass_, ComputeGloSatellite, satellite, transmitTime, issue);
  return Compute(sbas_, ComputeSbasSatellite, satellite, transmitTime, issue);
}

int EphemerisContainer::GetGloChannel(SvNumber satellite) const {
  const std::lock_guard lock(mutex_);
  return satellite.IsGlonass() ? glonassChannels_[satellite.Offset()] : 0;
}

template <typename Ephemeris>
std::optional<SatelliteState> EphemerisContainer::Compute(const EphemerisStore<Ephemeris>& store,
                                                          SatelliteState (&model)(const Ephemeris&, double),
                                                          SvNumber satellite, GpsTime time,
                                                          std::optional<int> issue) const {
  std::unique_lock lock(mutex_);
  const std::optional<Ephemeris> ephemeris = store.Select(satellite, time, issue);
  lock.unlock();
  if (!ephemeris) return std::nullopt;
  return model(*ephemeris, time.seconds);
}

}  // namespace plotvista::engine
