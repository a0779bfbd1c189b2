#include "jobs/logging/job_logger.h"

#include <algorithm>
#include <cmath>
#include <span>
#include <tuple>
#include <utility>

#include "core/alarms/alarm_monitor.h"
#include "core/alarms/alarms.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "jobs/format/job_memory.h"
#include "platform/beeper.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

/// A part keeps its last place free for the vertex that closes an area.
constexpr std::size_t kVerticesPerPart = 1000;

int ChargeForPart(FeatureShape shape) {
  return (shape == FeatureShape::Area ? job_memory::kAreaPart : job_memory::kLinePart) +
         static_cast<int>(kVerticesPerPart) * job_memory::kVertex;
}

OccupationRecord OccupationSince(WeekTime start, Duration asleep) {
  const LogIntervalKind kind = ReadSettings(setting::LogIntervalKind);
  const int interval =
      ReadSettings(kind == LogIntervalKind::Time ? setting::LogIntervalTime : setting::LogIntervalDistance);
  return {.startWeek = static_cast<std::int16_t>(start.week),
          .startSeconds = start.seconds,
          .duration = GetGpsTimeFloat() - start - ToSeconds(asleep),
          .intervalKind = static_cast<std::int16_t>(kind),
          .interval = static_cast<std::int16_t>(interval)};
}

/// The parts that make up one outline with the last.
std::span<const FeatureGeometry::Part> LastOutline(const FeatureGeometry& geometry) {
  const std::span parts(geometry.Parts());
  std::size_t first = parts.size() - 1;
  const auto continues = [&parts](std::size_t part) {
    const std::vector<JobVertex>&vertices = parts[part].vertices, &before = parts[part - 1].vertices;
    return !vertices.empty() && !before.empty() && vertices.front() == before.back();
  };
  while (first > 0 && continues(first)) --first;
  return parts.subspan(first);
}

/// Goes over what the feature has, to go on from there. The outline of an area is opened for that.
LengthAreaAccumulator RetraceOutline(FeatureGeometry& geometry) {
  // Two vertices of a step can be rounded apart by half a unit each, north and east.
  constexpr double kMostRoundingOfStep = 1.6;
  LengthAreaAccumulator walk;
  double rounding = 0;
  const std::span<const FeatureGeometry::Part> outline = LastOutline(geometry);
  for (const FeatureGeometry::Part& part : outline) {
    for (const JobVertex vertex : part.vertices) walk.Add(ToLatLon(vertex));
    rounding += kMostRoundingOfStep * static_cast<double>(part.vertices.size());
  }
  const FeatureGeometry::Part& last = outline.back();
  // What was measured from the fixes is more exact, but a file from elsewhere may hold anything.
  if (std::abs(walk.Length() - last.length) <= rounding) walk.SetFigures(last.length, last.area);
  if (geometry.GetKind() == FeatureShape::Area && last.vertices.size() > 1 &&
      last.vertices.back() == outline.front().vertices.front()) {
    walk.RemoveLast();
    geometry.RemoveLastVertex();
  }
  return walk;
}

void CloseArea(FeatureGeometry& geometry, LengthAreaAccumulator& accumulator) {
  geometry.AddVertex(LastOutline(geometry).front().vertices.front());
  accumulator.Close();
  geometry.SetMeasures(accumulator.Length(), accumulator.Area());
}

}  // namespace

bool JobLogger::StartFeature(int typeIndex, bool nested) {
  if (!file_.stream || !CheckSpace(true)) return false;
  const int level = nested ? 1 : level_;
  if (slots_[level].feature) EndFeature();

  const Lock lock = LockGlobalData();
  const FeatureType& type = job_.types[typeIndex];
  const FeatureIndexEntry& feature = job_.features.Append(typeIndex);
  TakeIntoSlot(level, feature, DefaultValues(type.attributes));
  backFromNested_ = false;
  newFeatureCurrent_ = type.shape != FeatureShape::Grid;
  repeatPossible_ |= newFeatureCurrent_;
  return true;
}

bool JobLogger::ResumeFeature(FeatureId id) {
  if (!CanResume(id)) return false;
  if (IsNested() && slots_[0].feature == id) EndFeature();
  if (Slot().feature == id) return true;
  const int level = level_;
  if (Slot().feature) EndFeature();

  const Lock lock = LockGlobalData();
  FeatureIndexEntry* const feature = job_.features.Find(id);
  if (!feature) return false;  // It was on a card that is gone, and the job has gone on elsewhere.
  std::optional<AttributeValues> values = file_.LoadFeatureValues(*feature, job_.TypeOf(*feature));
  if (!values) return false;
  feature->updated = true;
  TakeIntoSlot(level, *feature, std::move(*values));
  Slot().resumed = true;
  backFromNested_ = false;
  newFeatureCurrent_ = false;
  return true;
}

bool JobLogger::CanResume(FeatureId id) const {
  const Lock lock = LockGlobalData();
  return !full_ && file_.stream && !file_.stream->HasFailed() && job_.features.Find(id);
}

void JobLogger::TakeIntoSlot(int level, const FeatureIndexEntry& feature, AttributeValues values) {
  if (level > level_ && Slot().start) walk_ = {GetGpsTimeFloat()};
  EndPeriod();  // Of the outer feature, when this one is to be nested in it.
  level_ = level;
  const double vertical = 0 - surroundings_.AntennaVerticalHeight();
  const Offsets offsets{.point = {.vertical = vertical},
                        .line = {.side = Slot().offsets.line.side, .vertical = vertical}};
  Slot() = {.feature = feature.id, .offsets = offsets, .values = std::move(values)};
  file_.stream->Write(job_.MarkerOf(feature));
}

bool JobLogger::StartLogging() {
  const std::optional<int> epochs = surroundings_.RecordedEpochs();
  if (job_.mode == JobMode::PostProcessing) RenewDataCollectionAlarms();
  const Lock lock = LockGlobalData();
  timeOnPointSeconds_ = 0;
  sampler_ = {};
  FeatureIndexEntry* const feature = Current();
  if (!feature || full_) return false;

  // The feature is the record of this walk; the track would only draw over it.
  SuspendTrackRecording(TrackPause::FeatureLogging);

  LoggingSlot& slot = Slot();
  slot.start = GetGpsTimeFloat();
  slot.epochsBefore = epochs;
  slot.fixLogged = false;
  slot.heldBack.reset();
  slot.stopOfLastVertex.reset();
  slot.logging = true;
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix) return true;
  if (!feature->geometry) CreateGeometry(*feature, *fix);
  if (!feature->geometry || feature->geometry->GetKind() == FeatureShape::Point) return true;

  slot.heldBack = fix;
  // The fixes of a stop refine the vertex that was taken there, so this period needs one of its own.
  if (GetStationarySince()) ExtendOutline(slot, *feature->geometry, fix->position);
  return true;
}

void JobLogger::CreateGeometry(FeatureIndexEntry& feature, const FixRecord& fix) {
  const FeatureType& type = job_.TypeOf(feature);
  if (type.HasVertices()) {
    feature.geometry.emplace(type.shape, FeatureGeometry::Part{});
    job_.jobMemoryCount += ChargeForPart(type.shape);
  } else if (type.shape == FeatureShape::Point) {
    feature.geometry.emplace(ToJobVertex(fix.position));
    job_.jobMemoryCount += job_memory::kPoint;
  }
}

void JobLogger::LogFix() {
  const Lock lock = LockGlobalData();
  const FeatureIndexEntry* const feature = Current();
  const std::optional<FixRecord> fix = GetCurrentFix();
  LoggingSlot& slot = Slot();
  if (!feature || !slot.logging || full_ || !fix) return;

  if (!slot.start) slot.start = GetGpsTimeFloat();
  ++timeOnPointSeconds_;
  sampler_.Follow(*fix);
  if (feature->geometry && feature->geometry->GetKind() != FeatureShape::Point && !sampler_.Take(*fix)) {
    if (slot.heldBack) slot.heldBack = fix;
    return;
  }

  const double sinceStart = fix->time - *slot.start;
  slot.fixLogged |= slot.heldBack || (sinceStart >= 0 && sinceStart < kSecondsPerWeek);
  slot.heldBack.reset();
  AddVertex(slot, *fix);
  if (LoggingSlot& outer = slots_[0]; outer.logging && HasLeftPoint(fix->time) && sampler_.Take(*fix)) {
    if (!outer.start) outer.start = GetGpsTimeFloat();
    file_.stream->Write(job_.MarkerOf(*job_.features.Find(outer.feature)));
    AddVertex(outer, *fix);
    outer.fixLogged = true;
    outer.heldBack.reset();
    file_.stream->Write(job_.MarkerOf(*feature));
  }
  CheckSpace(false);
}

bool JobLogger::HasLeftPoint(WeekTime time) {
  constexpr double kLeft = 10;         // Metres
  constexpr double kWalking = 0.5;     // m/s
  constexpr double kLongestDelay = 3;  // Seconds: at a gate or a bend
  if (!IsNested() || job_.TypeOf(*Current()).HasVertices()) return false;
  const double seconds = time - std::exchange(walk_.until, time);
  if (const auto velocity = GetVelocityRecord(); velocity && velocity->speed > kWalking) {
    walk_.north += velocity->north * seconds;
    walk_.east += velocity->east * seconds;
    walk_.moved = time;
  }
  const bool hasLeft = std::hypot(walk_.north, walk_.east) >= kLeft;
  // Who stands now may be at the next point, which was begun on the way.
  if (hasLeft && time - walk_.moved > kLongestDelay) walk_ = {time};
  return hasLeft && walk_.moved == time;
}

void JobLogger::AddVertex(LoggingSlot& slot, const FixRecord& fix) {
  Write(slot, MakeFixQualityRecord(fix));
  std::optional<FeatureGeometry>& geometry = job_.features.Find(slot.feature)->geometry;
  if (!geometry) return;
  if (geometry->GetKind() == FeatureShape::Point) {
    geometry->MoveLastVertex(ToJobVertex(fix.position));
  } else if (const auto stop = GetStationarySince(); stop && stop == slot.stopOfLastVertex) {
    geometry->MoveLastVertex(ToJobVertex(fix.position));
    slot.accumulator->RemoveLast();
    slot.accumulator->Add(fix.position);
    geometry->SetMeasures(slot.accumulator->Length(), slot.accumulator->Area());
  } else {
    ExtendOutline(slot, *geometry, fix.position);
  }

  if (BeepsForAlarms(ReadSettings(setting::BeeperMode))) Beep();
}

void JobLogger::ExtendOutline(LoggingSlot& slot, FeatureGeometry& geometry, LatLon position) {
  if (!slot.accumulator) slot.accumulator = RetraceOutline(geometry);
  // A part that came from the file was charged for the vertices that it had, not for the room of a whole part.
  if (slot.resumed) job_.jobMemoryCount += job_memory::kVertex;
  if (const FeatureGeometry::Part& last = geometry.LastPart(); last.vertices.size() + 1 >= kVerticesPerPart) {
    job_.jobMemoryCount +=
        ChargeForPart(geometry.GetKind()) + (geometry.Parts().size() == 1 ? job_memory::kMultiPart : 0);
    geometry.AddPart({{last.vertices.back()}, last.length, last.area});
  }
  geometry.AddVertex(ToJobVertex(position));
  slot.accumulator->Add(position);
  geometry.SetMeasures(slot.accumulator->Length(), slot.accumulator->Area());
  slot.stopOfLastVertex = GetStationarySince();
}

void JobLogger::PauseLogging() {
  const Lock lock = LockGlobalData();
  Slot().logging = false;
  EndPeriod();
}

bool JobLogger::InterruptLogging(Duration asleep) {
  const Lock lock = LockGlobalData();
  EndPeriod(asleep);
  if (IsNested() && slots_[0].start) {  // It has collected the way.
    const int level = std::exchange(level_, 0);
    file_.stream->Write(job_.MarkerOf(*Current()));
    EndPeriod(asleep);
    level_ = level;
    file_.stream->Write(job_.MarkerOf(*Current()));
  }
  const bool wasLogging = slots_[0].logging || slots_[1].logging;
  for (LoggingSlot& slot : slots_) slot.logging = false;
  return wasLogging;
}

void JobLogger::EndPeriod(Duration asleep) {
  const std::optional<WeekTime> start = std::exchange(Slot().start, std::nullopt);
  if (!start) return;
  Write(Slot(), OccupationSince(*start, asleep));
  WriteOffsets();
}

void JobLogger::WriteOffsets() {
  LoggingSlot& slot = Slot();
  const auto write = [this, &slot](const auto& offset) {
    // That there is none is worth a record only when the user says so.
    if (slot.offsetsEntered || offset.horizontal != 0 || offset.vertical != 0) Write(slot, offset);
  };
  if (job_.TypeOf(*Current()).HasVertices()) {
    write(slot.offsets.line);
  } else {
    write(slot.offsets.point);
  }
  slot.offsetsEntered = false;
}

bool JobLogger::EndFeature() {
  if (!Current()) return true;
  FinishFeature();
  return Store();
}

void JobLogger::FinishFeature() {
  const Lock lock = LockGlobalData();
  FeatureIndexEntry* const feature = Current();
  LoggingSlot& slot = Slot();
  if (slot.heldBack) AddVertex(slot, *slot.heldBack);
  PauseLogging();

  if (slot.offsetsEntered) WriteOffsets();  // When logging had already paused.
  if (feature->geometry && feature->geometry->GetKind() == FeatureShape::Area && slot.accumulator) {
    CloseArea(*feature->geometry, *slot.accumulator);
  }
  file_.WriteFeature(*feature, slot.values);

  ended_ = std::exchange(slot, {.offsets = slot.offsets});
  newFeatureCurrent_ = false;
  backFromNested_ = IsNested();
  if (IsNested()) {
    level_ = 0;
    sampler_ = {};
    if (const FeatureIndexEntry* outer = Current()) file_.stream->Write(job_.MarkerOf(*outer));
  }
}

void JobLogger::DeleteCurrentFeature() {
  Lock lock = LockGlobalData();
  const FeatureIndexEntry* const feature = Current();
  if (!feature) return;
  // The records that ending it writes follow this marker, so a reader drops them.
  file_.stream->Write(FeatureMarker{FeatureMarker::kDeleteLast, static_cast<std::uint16_t>(feature->typeIndex)});
  FinishFeature();
  ended_ = {};
  backFromNested_ = false;
  job_.features.Remove(job_.features.FindFeatureEntry(*feature));
  lock.unlock();
  std::ignore = file_.stream->Flush();  // The next change reports a failure.
}

bool JobLogger::RepeatLastFeature() {
  if (!CanRepeatLastFeature()) return false;  // It may have gone with its card.
  const FeatureIndexEntry& last = job_.features.Entries().back();
  const int typeIndex = last.typeIndex;
  std::optional<AttributeValues> values = ReadFeatureRecords(last.id);
  if (!values) return false;
  if (!backFromNested_) EndFeature();
  if (!StartFeature(typeIndex, OuterOfRepeated().has_value())) return false;
  Slot().values = std::move(*values);
  return StartLogging();
}

bool JobLogger::RepeatAttributes(FeatureId source) {
  const Lock lock = LockGlobalData();
  std::optional<AttributeValues> values = CanRepeatAttributes(source) ? ReadFeatureRecords(source) : std::nullopt;
  if (!values) return false;
  Slot().values = std::move(*values);
  return true;
}

std::optional<FeatureId> JobLogger::AddPlannedPoint(int typeIndex, JobVertex vertex) {
  if (!file_.stream || !CheckSpace(true)) return std::nullopt;
  while (Current()) EndFeature();

  const Lock lock = LockGlobalData();
  FeatureIndexEntry& feature = job_.features.Append(typeIndex);
  feature.geometry.emplace(vertex);
  job_.jobMemoryCount += job_memory::kPoint;
  file_.stream->Write(job_.MarkerOf(feature));
  file_.WriteFeature(feature, DefaultValues(job_.types[typeIndex].attributes));
  return feature.id;
}

}  // namespace plotvista
