#include "receiver/stores/ephemeris_store.h"

#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr double kLongestAge = 7200;

EphemerisStore& Store() { return EphemerisStore::Instance(); }

/// An ephemeris sent near the end of a week may refer to a time in the next.
WeekTime ReferenceTime(const SnvMessage& ephemeris) {
  return TimeOfWeekNear(ephemeris.toe, {ephemeris.week, static_cast<double>(ephemeris.timeOfWeek)});
}

}  // namespace

void StoreEphemeris(const SnvMessage& ephemeris) {
  if (!IsGpsPrn(ephemeris.Prn())) return;
  const Lock lock = LockGlobalData();
  Store().gps[ephemeris.prnIndex] = ephemeris;
}

std::optional<SnvMessage> GetEphemeris(int prn) {
  if (!IsGpsPrn(prn)) return std::nullopt;
  const Lock lock = LockGlobalData();
  return Store().gps[prn - 1];
}

EphemerisState GetEphemerisState(int prn) {
  const Lock lock = LockGlobalData();
  const std::optional<SnvMessage> ephemeris = GetEphemeris(prn);
  if (!ephemeris) return EphemerisState::None;
  const double age = GetGpsTime() - ReferenceTime(*ephemeris);
  if (age > kLongestAge) {
    Store().gps[prn - 1].reset();
    return EphemerisState::None;
  }
  return age > 0 ? EphemerisState::AfterReferenceTime : EphemerisState::BeforeReferenceTime;
}

void StoreSatelliteRecord(const SatelliteRecord& record) {
  if (record.orbit.prnIndex >= kSatelliteRecordCount) return;
  const Lock lock = LockGlobalData();
  Store().satelliteStore[record.orbit.prnIndex] = record;
}

std::optional<SatelliteRecord> GetSatelliteRecord(int slot) {
  if (slot < 0 || slot >= kSatelliteRecordCount) return std::nullopt;
  const Lock lock = LockGlobalData();
  return Store().satelliteStore[slot];
}

}  // namespace plotvista
