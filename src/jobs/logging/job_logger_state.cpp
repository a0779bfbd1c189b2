// What the screens ask of the logger, and what they edit in it.

#include "jobs/logging/job_logger.h"
#include "platform/threads/locks.h"

namespace plotvista {

std::optional<FeatureId> JobLogger::GetCurrentFeature() const { return Slot().feature; }

bool JobLogger::IsLogging() const {
  const Lock lock = LockGlobalData();
  return Slot().logging;
}

bool JobLogger::HasLoggedFix() const {
  const Lock lock = LockGlobalData();
  return Slot().fixLogged || Slot().heldBack;
}

bool JobLogger::AwaitsRawData() const {
  if (job_.mode != JobMode::PostProcessing || !IsLogging()) return false;
  const std::optional<int> epochs = surroundings_.RecordedEpochs();
  return epochs && (epochs == 0 || epochs == Slot().epochsBefore);  // A new session counts anew.
}

int JobLogger::TimeOnPointSeconds() const {
  const Lock lock = LockGlobalData();
  return timeOnPointSeconds_;
}

bool JobLogger::IsFull() const {
  const Lock lock = LockGlobalData();
  return full_;
}

bool JobLogger::CanNest() const {
  return !IsFull() && !IsNested() && Current() && job_.TypeOf(*Current()).HasVertices();
}

bool JobLogger::CanRepeatLastFeature() const {
  if (IsFull() || !repeatPossible_ || job_.features.Count() == 0) return false;
  const FeatureIndexEntry& last = job_.features.Entries().back();
  // With their card, the features that were begun after the outer one may have gone.
  return last.id != OuterOfRepeated() && job_.TypeOf(last).shape != FeatureShape::Grid;
}

std::optional<FeatureId> JobLogger::OuterOfRepeated() const {
  return IsNested() || backFromNested_ ? slots_[0].feature : std::nullopt;
}

bool JobLogger::CanRepeatAttributes(std::optional<FeatureId> source) const {
  const FeatureIndexEntry* const feature = job_.features.Find(source);
  return feature && Current() && feature->typeIndex == Current()->typeIndex;
}

std::optional<AttributeValues> JobLogger::ReadFeatureRecords(FeatureId id) const {
  for (const LoggingSlot& slot : slots_) {
    if (slot.feature == id) return slot.values;
  }
  const FeatureIndexEntry* const feature = job_.features.Find(id);
  return feature ? file_.LoadFeatureValues(*feature, job_.TypeOf(*feature)) : std::nullopt;
}

void JobLogger::SetValue(int attribute, AttributeValue value) {
  AttributeValues& values = Slot().values;
  if (Current() && attribute < std::ssize(values) && values[attribute].index() == value.index()) {
    values[attribute] = std::move(value);
  }
}

JobLogger::Offsets JobLogger::GetCurrentOffsetRecord() const { return Slot().offsets; }

void JobLogger::SetCurrentOffsetRecord(const Offsets& offsets) {
  const Lock lock = LockGlobalData();
  Slot().offsetsEntered = true;  // Also what stays as shown: the file may have another from an earlier visit.
  Slot().offsets = offsets;
}

}  // namespace plotvista
