#include "core/store/fix_store.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/measures.h"
#include "core/geodesy/great_circle.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/track_log.h"
#include "core/store/word_check.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr double kLongestSmoothedStep = 10;      // Seconds
constexpr double kLongestStep = kMetresPerMile;  // Anything longer is a jump
constexpr std::size_t kCheckOffset = 120;

FixStore& Store() { return FixStore::Instance(); }

void StoreCurrentFix(const FixRecord& fix) {
  Store().current = fix;
  SetStatus(Status::FixStored);
  if (fix.mode != FixMode::TwoD) ClearStatus(Status::NoValidFix);
}

void ProcessNewFix(const FixRecord& fix) {
  const bool followsMeasuredFix = Store().current && Store().current->mode != FixMode::Manual;
  StoreCurrentFix(fix);
  if (followsMeasuredFix) RecordTrackIfDue(fix);
  Store().recent.Add(fix, ReadSettings(setting::FixHistoryInterval));
}

/// A solution that is merely late counts as no time at all.
double SecondsBetween(double earlier, double later) {
  const double step = later - earlier;
  return step < -kSecondsPerWeek / 2 ? step + kSecondsPerWeek : std::max(step, 0.0);
}

void AddToTrip(const FixRecord& fix, const VelocityRecord& velocity, double duration) {
  SpeedSmoother& smoother = Store().smoother;
  TripStatistics& trip = Store().trip;
  double distance = 0;
  if (duration > kLongestSmoothedStep) {
    smoother.Restart();
    distance = ComputeDistanceBearing(Store().tripEnd->position, fix.position).length;
  } else {
    if (duration <= 0) smoother.Restart();
    const float speed = smoother.Add(velocity);
    trip.maxSpeed = std::max(trip.maxSpeed, speed);
    distance = speed < kSlowestMotion ? 0 : speed * duration;
  }
  if (!(distance <= kLongestStep)) {
    smoother.Restart();
    return;
  }
  trip.odometer += distance;
  trip.tripOdometer += distance;
  trip.distance += distance;
  if (distance >= kSlowestMotion * duration) trip.movingTime += duration;
}

/// The engine measures a velocity between two epochs, so the first one after a loss of the position is no more than a
/// guess. The next one counts the whole way since before the loss.
void FollowTrip(const FixRecord& fix, const VelocityRecord& velocity, bool followsLoss) {
  std::optional<TripEnd>& end = Store().tripEnd;
  if (!end) {
    Store().smoother.Restart();
  } else if (followsLoss) {
    return;
  } else {
    AddToTrip(fix, velocity, SecondsBetween(end->seconds, fix.time.seconds));
  }
  end = {fix.position, fix.time.seconds};
}

void WriteFix(ByteWriter& out, const std::optional<FixRecord>& current) {
  const FixRecord fix = current.value_or(FixRecord{});
  for (const double value :
       {fix.ecef.x, fix.ecef.y, fix.ecef.z, fix.position.latitude, fix.position.longitude, fix.time.seconds}) {
    out.F64(value);
  }
  for (const float value : {fix.height, fix.pdop, fix.hdop, fix.vdop}) out.F32(value);
  const float wholeMetres = std::round(std::min(fix.EstimatedError(), 32767.0F));
  for (const int value : {fix.time.week, fix.satellitesUsed, static_cast<int>(wholeMetres)}) {
    out.I16(static_cast<std::int16_t>(value));
  }
  out.Append(fix.satellites);
  out.Fill(2);
  out.U32(static_cast<std::uint32_t>(fix.mode));
  out.Fill(1);
  out.U8(fix.differential);
  out.U8(fix.sbas);
  out.Fill(2);
  out.U8(current.has_value());
  out.Fill(6);
}

std::optional<FixRecord> ReadFix(ByteReader& in) {
  FixRecord fix;
  fix.ecef = {in.F64(), in.F64(), in.F64()};
  fix.position = {in.F64(), in.F64()};
  fix.time.seconds = in.F64();
  for (float* value : {&fix.height, &fix.pdop, &fix.hdop, &fix.vdop}) *value = in.F32();
  fix.time.week = in.I16();
  fix.satellitesUsed = std::clamp<int>(in.I16(), 0, static_cast<int>(fix.satellites.size()));
  in.Skip(2);  // Only a new fix is asked for its error.
  for (std::uint8_t& satellite : fix.satellites) satellite = in.U8();
  in.Skip(2);
  fix.mode = static_cast<FixMode>(in.U32());
  in.Skip(1);
  fix.differential = in.U8() != 0;
  fix.sbas = in.U8() != 0;
  in.Skip(2);
  const bool valid = in.U8() != 0;
  in.Skip(6);
  if (!valid || !std::isfinite(fix.position.latitude + fix.position.longitude + fix.time.seconds)) return std::nullopt;
  return fix;
}

}  // namespace

void RecentFixRing::Add(const FixRecord& fix, int interval) {
  const bool headIsEmpty = !AtAge(0);
  if (headIsEmpty || keepHead_) {
    head_ = (head_ + 1) % kRecentFixCount;
    keepHead_ = headIsEmpty;
  } else if (const auto& before = AtAge(1); before && interval > 0) {
    const auto whole = [](WeekTime time) { return WeekTime{time.week, std::trunc(time.seconds)}; };
    keepHead_ = whole(fix.time) - whole(before->time) > interval;
  }
  AtAge(0) = fix;
}

float SpeedSmoother::Add(const VelocityRecord& velocity) {
  constexpr int kLongestMean = 6;
  constexpr float kSettledWeight = 1.0F / 3;
  const float weight = count_ < kLongestMean ? 1.0F / static_cast<float>(++count_) : kSettledWeight;
  if (count_ == 1) north_ = east_ = 0;  // Even a weight of 0 would carry a NaN along.
  north_ = weight * static_cast<float>(velocity.north) + (1 - weight) * north_;
  east_ = weight * static_cast<float>(velocity.east) + (1 - weight) * east_;
  return std::hypot(north_, east_);
}

std::optional<FixRecord> GetCurrentFix() {
  const Lock lock = LockGlobalData();
  return Store().current;
}

std::optional<FixRecord> GetRecentFix(int age) {
  if (age < 0 || age >= kRecentFixCount) return std::nullopt;
  const Lock lock = LockGlobalData();
  return Store().recent.AtAge(age);
}

bool InvalidateRecentFix(int age) {
  if (age < 0 || age >= kRecentFixCount) return false;
  const Lock lock = LockGlobalData();
  Store().recent.AtAge(age).reset();
  return true;
}

void ClearRecentFixes() {
  const Lock lock = LockGlobalData();
  for (int age = 0; age < kRecentFixCount; ++age) InvalidateRecentFix(age);
}

std::optional<VelocityRecord> GetVelocityRecord() {
  const Lock lock = LockGlobalData();
  return Store().velocity;
}

TripStatistics GetTripStatistics() {
  const Lock lock = LockGlobalData();
  return Store().trip;
}

void ProcessSolutionFix(const FixRecord& fix, const VelocityRecord& velocity) {
  const Lock lock = LockGlobalData();
  const bool followsLoss = !std::exchange(Store().velocity, velocity);
  FollowTrip(fix, velocity, followsLoss);
  ProcessNewFix(fix);
}

void ProcessNoPosition(WeekTime time) {
  const Lock lock = LockGlobalData();
  if (Store().current) Store().current->time = time;
}

void StoreManualFix(FixRecord fix) {
  const Lock lock = LockGlobalData();
  fix.mode = FixMode::Manual;
  StoreCurrentFix(fix);
  Store().trip.odometer = 0;
  Store().trip.tripOdometer = 0;
  InterruptTrip();
  InvalidateVelocity();
}

void InvalidateVelocity() {
  const Lock lock = LockGlobalData();
  Store().velocity.reset();
}

void InterruptTrip() {
  const Lock lock = LockGlobalData();
  Store().tripEnd.reset();
}

void StartSimulatedTrip() {
  const Lock lock = LockGlobalData();
  Store().realTrip = Store().trip;
  InterruptTrip();
}

void EndSimulatedTrip() {
  const Lock lock = LockGlobalData();
  Store().trip = std::exchange(Store().realTrip, std::nullopt).value_or(Store().trip);
  InterruptTrip();
}

void ResetTripOdometer() {
  const Lock lock = LockGlobalData();
  Store().trip.tripOdometer = 0;
  if (Store().realTrip) Store().realTrip->tripOdometer = 0;
}

void ResetTripComputer() {
  const Lock lock = LockGlobalData();
  TripStatistics& trip = Store().trip;
  trip = {.odometer = trip.odometer, .tripOdometer = trip.tripOdometer};
}

std::optional<NavigationData> GetNavigationData() {
  const Lock lock = LockGlobalData();
  return Store().navigation;
}

void StoreNavigationData(const NavigationData& data) {
  const Lock lock = LockGlobalData();
  Store().navigation = data;
}

void InvalidateNavigationData() {
  const Lock lock = LockGlobalData();
  Store().navigation.reset();
}

bool IsExternalAntennaConnected() {
  const Lock lock = LockGlobalData();
  return Store().externalAntenna;
}

void SetExternalAntennaConnected(bool connected) {
  const Lock lock = LockGlobalData();
  Store().externalAntenna = connected;
}

int GetTrackedSatelliteCount() {
  const Lock lock = LockGlobalData();
  return Store().trackedSatelliteCount;
}

void SetTrackedSatelliteCount(int count) {
  const Lock lock = LockGlobalData();
  Store().trackedSatelliteCount = count;
}

std::optional<int> GetStationarySince() {
  const Lock lock = LockGlobalData();
  return Store().stationarySince;
}

void SetStationarySince(std::optional<int> secondOfWeek) {
  const Lock lock = LockGlobalData();
  Store().stationarySince = secondOfWeek;
}

void CheckFixStore(ByteSpan stored) {
  const Lock lock = LockGlobalData();
  ByteReader in(HasValidWordCheck(stored, kCheckOffset) ? stored : ByteSpan(), ByteOrder::Little);
  Store().current = ReadFix(in);
  Store().trip = {.odometer = in.F64(), .tripOdometer = in.F64()};
  Store().recent = {};
  InterruptTrip();
  InvalidateVelocity();
  InvalidateNavigationData();
}

Bytes EncodeCurrentFixBlock() {
  const Lock lock = LockGlobalData();
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  WriteFix(out, Store().current);
  const TripStatistics trip = Store().realTrip.value_or(Store().trip);
  out.F64(trip.odometer);
  out.F64(trip.tripOdometer);
  AppendWordCheck(stored, FixStore::kStoredSize);
  return stored;
}

}  // namespace plotvista
