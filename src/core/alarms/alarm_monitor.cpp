#include "core/alarms/alarm_monitor.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "core/alarms/alarms.h"
#include "core/store/fix_store.h"
#include "core/store/map_link.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "platform/power.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

constexpr int kFewestSatellites = 4;
constexpr double kOldestFreshFix = 15;  // Seconds
/// The coverage alarm does not interrupt someone who is moving about the map, nor for so many steps afterwards. So many
/// the receiver has, too, to be heard again after the machine has slept.
constexpr int kCoverageGraceSteps = 5;
constexpr std::chrono::seconds kShortestNap{1};
/// A flicker of the external power that is shorter than this goes unnoticed.
constexpr int kPowerSettlingSteps = 3;
constexpr int kLowBatteryPermille = 100;
/// Only another battery gets there without external power: the reading rises a little whenever the unit draws less.
constexpr int kFreshBatteryPermille = 150;

bool IsStale(const FixRecord& fix) {
  return GetGpsTime() - WeekTime{fix.time.week, std::trunc(fix.time.seconds)} > kOldestFreshFix;
}

void CheckPdop(const FixRecord& newest) {
  const float limit = ReadSettings(setting::PdopLimit);
  UpdatePdopAlarm(limit > 0 && newest.pdop > limit);
}

}  // namespace

void RenewDataCollectionAlarms() {
  UpdateNoAntennaAlarm(false);
  UpdateTooFewSatellitesAlarm(false);
}

void AlarmMonitorState::Check() {
  const auto newest = HasStatus(Status::GpsTimeKnown) ? GetRecentFix(0) : std::nullopt;
  CheckDataCollection();
  CheckCoverage(newest);
  CheckPower();
  if (newest) CheckPdop(*newest);
}

void AlarmMonitorState::CheckDataCollection() const {
  const bool collecting = dataCollectionActive_;
  const auto fix = HasStatus(Status::PositionAvailable) ? GetCurrentFix() : std::nullopt;
  UpdateNoAntennaAlarm(collecting && !IsExternalAntennaConnected());
  UpdateTooFewSatellitesAlarm(collecting && (!fix || fix->satellitesUsed < kFewestSatellites));
}

void AlarmMonitorState::CheckCoverage(const std::optional<FixRecord>& newest) {
  const Duration asleep = TheClock().TimeAsleep();
  const bool hasSlept = asleep - std::exchange(timeAsleep_, asleep) > kShortestNap;
  if (!ReadSettings(setting::GpsFixAlarmOn) || !newest || !IsStale(*newest)) {
    coverageGraceSteps_ = 0;
    UpdatePoorCoverageAlarm(false);
  } else if (CursorViewActive() || hasSlept) {
    coverageGraceSteps_ = kCoverageGraceSteps;
  } else if (coverageGraceSteps_ > 0) {
    --coverageGraceSteps_;
  } else {
    UpdatePoorCoverageAlarm(true);
  }
}

void AlarmMonitorState::CheckPower() {
  const bool externalPower = IsExternalPower();
  stepsOnBattery_ = std::clamp(stepsOnBattery_ + (externalPower ? -1 : 1), 0, kPowerSettlingSteps);
  if (stepsOnBattery_ == 0) {
    hadExternalPower_ = true;
    UpdatePowerLostAlarm(false);
    UpdateLowBatteryAlarm(false);
  } else if (stepsOnBattery_ == kPowerSettlingSteps && hadExternalPower_) {
    hadExternalPower_ = false;
    UpdatePowerLostAlarm(true);
  }
  if (externalPower) return;
  const int charge = GetBatteryPermille();
  if (charge < kLowBatteryPermille) UpdateLowBatteryAlarm(true);
  if (charge >= kFreshBatteryPermille) UpdateLowBatteryAlarm(false);
}

}  // namespace plotvista
