#include "core/store/track_log.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/measures.h"
#include "core/geodesy/great_circle.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/store/word_check.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr std::size_t kCheckOffset = 64016;

/// Metres and seconds.
struct AutomaticMode {
  double shortestStep;  ///< Smaller moves are noise
  double reach;         ///< Standing still; it grows with the speed
  double reachTime;
};
constexpr AutomaticMode kCoarse{.shortestStep = 10, .reach = 30, .reachTime = 10};
constexpr AutomaticMode kFine{.shortestStep = 4, .reach = 10, .reachTime = 2};
constexpr double kLeastTurnSineSquared = 0.04;  // 11.5 degrees
constexpr float kLeastClimb = 5;                // Metres; the height of a single receiver wanders by as much
constexpr double kLongestGap = 15;              // Seconds; with RTK alone a fix may take 10
constexpr double kLongestHostPause = 5;         // Seconds between two points of a track that a host sends
constexpr double kLongestSilence = kTrackGapSeconds / 2;

TrackLog& Log() { return TrackLog::Instance(); }

const AutomaticMode* AutomaticModeOf(TrackMode mode) {
  return mode == TrackMode::AutoCoarse ? &kCoarse : mode == TrackMode::AutoFine ? &kFine : nullptr;
}

double LargeUnitInMetres(DistanceUnit unit) {
  if (unit == DistanceUnit::NauticalMilesYards) return kMetresPerNauticalMile;
  return unit == DistanceUnit::KilometresMetres ? 1000 : kMetresPerMile;
}

double Square(double value) { return value * value; }

TrackPoint& PointAtAge(int age) { return Log().ring[(Log().extent.head + kTrackCapacity - age) % kTrackCapacity]; }

/// From which the way to the next is measured. The oldest point when there is none.
const TrackPoint& NewestCorner() {
  int age = 0;
  while (age + 1 < Log().extent.count && PointAtAge(age).kind != TrackPointKind::Corner) ++age;
  return PointAtAge(age);
}

void RecordAfterInterval(const FixRecord& fix) {
  Log().bends = {};
  Log().lastSeen = fix;
  if (Log().extent.count == 0 ||
      ComputeDistanceFast(NewestCorner().Position(), fix.position) >= GetTrackRecordingInterval()) {
    AppendTrackPoint(fix);
    Log().recordedInThisRun = true;
  }
}

/// A bend shows only once the path has left it, so it is the fix seen before this one that is recorded. Climbs are
/// recorded, too, or a straight way over a hill would have a level profile; where the unit stands, its height wanders.
void AutoTrackFilter(const FixRecord& fix, const AutomaticMode& mode) {
  const MercatorPoint here = PositionToMercator(fix.position);
  const MercatorPoint before = PositionToMercator(Log().lastSeen.position);
  const MercatorStep step = MercatorStep::Between(before, here);
  if (step.LengthSquared() <= Square(mode.shortestStep * kMercatorUnitsPerMetre)) return;
  const FixRecord bend = std::exchange(Log().lastSeen, fix);

  const float speed = GetVelocityRecord().value_or(VelocityRecord{}).speed;
  const double reach = mode.reach + mode.reachTime * speed;
  const double reachSquared = Square(reach * kMercatorUnitsPerMetre / std::cos(fix.position.latitude));
  const BendLimits limits{.reach = reachSquared, .lateral = reachSquared / 4, .turn = kLeastTurnSineSquared};
  const double reachedSquared = MercatorStep::Between(NewestCorner().mercator, before).LengthSquared();
  const bool turns = Log().bends.Detect(step, reachedSquared, limits);
  const bool climbs = speed >= kSlowestMotion && std::abs(bend.height - PointAtAge(0).height) >= kLeastClimb;
  if (!turns && !climbs) return;
  AppendTrackPoint(bend, turns ? TrackPointKind::Corner : TrackPointKind::Passing);
}

/// The next leg would seem to follow a night. So of a long stop the track has its beginning and, in a second point at
/// the same place, until when the unit was there.
void KeepNewestPointRecent(const FixRecord& fix) {
  if (fix.time - PointAtAge(0).time < kLongestSilence) return;
  if (ComputeDistanceFast(PointAtAge(0).Position(), fix.position) >= kCoarse.reach) {
    AppendTrackPoint(Log().lastSeen, TrackPointKind::Passing);
  }
  const TrackPoint stop = PointAtAge(0);
  if (Log().extent.count == 1 || PointAtAge(1).Position() != stop.Position()) {
    AppendTrackPoint({.position = stop.Position(), .height = stop.height}, TrackPointKind::Passing);
  }
  Log().ring[Log().extent.head].time = Log().lastSeen.time = fix.time;
}

void WritePoint(ByteWriter& out, const TrackPoint& point) {
  out.F64(point.time.seconds);
  out.F32(point.latitude);
  out.F32(point.longitude);
  out.F32(point.height);
  out.I32(point.mercator.x);
  out.I32(point.mercator.y);
  out.I16(static_cast<std::int16_t>(point.time.week));
  out.I16(static_cast<std::int16_t>(point.kind));
}

TrackPoint ReadPoint(ByteReader& in) {
  TrackPoint point;
  point.time.seconds = in.F64();
  point.latitude = in.F32();
  point.longitude = in.F32();
  point.height = in.F32();
  point.mercator = {in.I32(), in.I32()};
  point.time.week = in.I16();
  point.kind = TrackPointKind{in.I16()};
  return point;
}

bool ReadLog(ByteSpan stored) {
  if (!HasValidWordCheck(stored, kCheckOffset)) return false;
  ByteReader in(stored, ByteOrder::Little);
  for (TrackPoint& point : Log().ring) point = ReadPoint(in);
  TrackExtent& extent = Log().extent;
  extent.head = in.I16();
  in.Skip(6);
  extent.count = in.I16();
  in.Skip(2);
  extent.length = in.F32();
  return extent.head >= 0 && extent.head < kTrackCapacity && extent.count >= 0 && extent.count <= kTrackCapacity &&
         std::isfinite(extent.length);
}

}  // namespace

TrackExtent GetTrackExtent() {
  const Lock lock = LockGlobalData();
  return Log().extent;
}

std::optional<TrackPoint> GetTrackPoint(int slot) {
  if (slot < 0 || slot >= kTrackCapacity) return std::nullopt;
  const Lock lock = LockGlobalData();
  return Log().ring[slot];
}

std::vector<TrackPoint> GetTrackPoints() {
  const Lock lock = LockGlobalData();
  std::vector<TrackPoint> points;
  points.reserve(Log().extent.count);
  for (int age = Log().extent.count - 1; age >= 0; --age) points.push_back(PointAtAge(age));
  return points;
}

std::vector<TrackPoint> GetTrackCorners() {
  std::vector<TrackPoint> points = GetTrackPoints();
  if (!points.empty()) points.front().kind = points.back().kind = TrackPointKind::Corner;
  std::erase_if(points, [](const TrackPoint& point) { return point.kind == TrackPointKind::Passing; });
  return points;
}

void RecordTrackIfDue(const FixRecord& fix) {
  const Lock lock = LockGlobalData();
  const TrackMode mode = ReadSettings(setting::TrackMode);
  if (mode == TrackMode::Off) return;
  const WeekTime before = std::exchange(Log().lastTime, fix.time);
  if (Log().sentAt && std::abs(before - *Log().sentAt) < kLongestHostPause) return;
  const bool followsGap = std::exchange(Log().sentAt, std::nullopt) || fix.time - before > kLongestGap;
  const AutomaticMode* automatic = AutomaticModeOf(mode);
  const bool goesOn = automatic && Log().recordedInThisRun && Log().extent.count > 0;
  if (goesOn && !followsGap) {
    AutoTrackFilter(fix, *automatic);
  } else {
    if (goesOn) RecordAfterInterval(Log().lastSeen);  // Nobody knows the path between, so both its ends are kept.
    RecordAfterInterval(fix);
  }
  KeepNewestPointRecent(fix);
}

void AppendTrackPoint(const FixRecord& fix, TrackPointKind kind) {
  const TrackPoint point{.time = fix.time,
                         .latitude = static_cast<float>(fix.position.latitude),
                         .longitude = static_cast<float>(fix.position.longitude),
                         .height = fix.height,
                         .mercator = PositionToMercator(fix.position),
                         .kind = kind};
  const Lock lock = LockGlobalData();
  TrackExtent& extent = Log().extent;
  float growth = extent.count == 0 ? 0 : ComputeDistanceFast(PointAtAge(0).Position(), point.Position());
  if (extent.count == kTrackCapacity) {
    growth -= ComputeDistanceFast(PointAtAge(kTrackCapacity - 1).Position(), PointAtAge(kTrackCapacity - 2).Position());
  }
  extent.length = extent.count == 0 ? 0 : std::max(0.0F, extent.length + growth);
  extent.count = std::min(extent.count + 1, kTrackCapacity);
  extent.head = (extent.head + 1) % kTrackCapacity;
  Log().ring[extent.head] = point;
}

void AppendSentPoint(const FixRecord& fix) {
  const Lock lock = LockGlobalData();
  AppendTrackPoint(fix);
  Log().sentAt = Log().lastTime;
}

void SkipSentPoint() {
  const Lock lock = LockGlobalData();
  if (Log().sentAt) Log().sentAt = Log().lastTime;
}

void AppendSavedPlace(const FixRecord& fix) {
  const Lock lock = LockGlobalData();
  int age = 0;
  while (age + 1 < Log().extent.count && PointAtAge(age).kind == TrackPointKind::Passing) ++age;
  TrackPoint& last = PointAtAge(age);
  const bool isThere = ComputeDistanceFast(last.Position(), fix.position) <= kCoarse.shortestStep;
  const bool isAtCorner = isThere && last.kind == TrackPointKind::Corner;
  if (isThere && !isAtCorner) last.kind = TrackPointKind::Passing;
  AppendTrackPoint(fix, isAtCorner ? TrackPointKind::Passing : TrackPointKind::SavedPlace);
  Log().lastSeen = fix;  // The next bend lies beyond it.
}

void FinishTrackRecording() {
  const Lock lock = LockGlobalData();
  const auto fix = GetCurrentFix();
  if (fix && fix->IsMeasured() && HasStatus(Status::GpsTimeKnown) &&
      AutomaticModeOf(ReadSettings(setting::TrackMode))) {
    RecordAfterInterval(*fix);
  }
}

void ChooseTrackMode(TrackMode mode) {
  const Lock lock = LockGlobalData();
  FinishTrackRecording();
  WriteSettings(setting::TrackMode, mode);
  WriteSettings(setting::TrackModeSaved, mode);
}

void SuspendTrackRecording(TrackPause pause) {
  const Lock lock = LockGlobalData();
  FinishTrackRecording();
  Log().pauses.Set(pause);
  const TrackMode mode = ReadSettings(setting::TrackMode);
  if (mode == TrackMode::Off) return;
  WriteSettings(setting::TrackModeSaved, mode);
  WriteSettings(setting::TrackMode, TrackMode::Off);
}

void ResumeTrackRecording(Flags<TrackPause> ended) {
  const Lock lock = LockGlobalData();
  Log().pauses.Clear(ended);
  if (Log().pauses.Empty() && ReadSettings(setting::TrackMode) == TrackMode::Off) {
    WriteSettings(setting::TrackMode, ReadSettings(setting::TrackModeSaved));
  }
}

void ClearTrackLog() {
  const Lock lock = LockGlobalData();
  Log().extent = {};
}

float GetTrackRecordingInterval() {
  constexpr double kLargeUnits[] = {0.01, 0.05, 0.1, 0.2, 0.5, 1, 2};
  const TrackMode mode = ReadSettings(setting::TrackMode);
  if (mode == TrackMode::Off) return 0;
  if (const AutomaticMode* automatic = AutomaticModeOf(mode)) return static_cast<float>(automatic->reach);
  const double units = kLargeUnits[static_cast<int>(mode) - static_cast<int>(TrackMode::EveryHundredth)];
  return static_cast<float>(units * LargeUnitInMetres(ReadSettings(setting::DistanceUnit)));
}

void CheckTrackLog(ByteSpan stored) {
  const Lock lock = LockGlobalData();
  Log().recordedInThisRun = false;
  if (ReadLog(stored)) return;
  Log().ring.fill({});
  ClearTrackLog();
}

Bytes EncodeTrackLog() {
  const Lock lock = LockGlobalData();
  const TrackExtent extent = HasStatus(Status::SimulatorRunning) ? TrackExtent{} : Log().extent;
  Bytes stored;
  ByteWriter out(stored, ByteOrder::Little);
  for (const TrackPoint& point : Log().ring) WritePoint(out, point);
  out.I16(static_cast<std::int16_t>(extent.head));
  out.Fill(6);
  out.I16(static_cast<std::int16_t>(extent.count));
  out.Fill(2);
  out.F32(extent.length);
  AppendWordCheck(stored, TrackLog::kStoredSize);
  return stored;
}

}  // namespace plotvista
