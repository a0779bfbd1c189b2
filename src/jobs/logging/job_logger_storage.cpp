// How the logger stores what it has got, and what it does when the medium is full or gone.

#include <algorithm>
#include <utility>

#include "core/alarms/alarms.h"
#include "core/store/storage_volume.h"
#include "jobs/format/job_memory.h"
#include "jobs/format/job_record_codec.h"
#include "jobs/logging/job_logger.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

/// Against the memory count: what a new feature is expected to need, and how far ahead the warning comes.
constexpr std::uint64_t kFeatureAllowance = 10'000;
/// Free bytes on the volume. What is left when logging stops is for ending the current features.
constexpr std::uint64_t kStopBelowFreeBytes = 64'000;
constexpr std::uint64_t kReservedBytes = 48'000;
constexpr std::uint64_t kWarnBelowFreeBytes = 128'000;
/// Saving "MEMORY.DAT" takes some space for a moment, which must not repeat the warning.
constexpr std::uint64_t kRelaxAboveFreeBytes = 512'000;

std::uint64_t FreeBytesOn(Volume volume) { return QueryVolumeSpace(volume).value_or(VolumeSpace()).freeBytes; }

}  // namespace

void JobLogger::Write(LoggingSlot& slot, JobRecord record) {
  Bytes& records = slot.records;
  const std::size_t before = records.size();
  WriteJobRecord(std::move(record), records);
  file_.stream->Write(ByteSpan(records).subspan(before));
}

bool JobLogger::Store() {
  const auto isStored = [this, needsRawData = ended_.feature && job_.mode == JobMode::PostProcessing] {
    return (!needsRawData || surroundings_.SecureRawData(file_.volume)) && file_.stream->Flush();
  };
  const bool stored = isStored() || (GoOnElsewhere() && isStored());
  // A feature whose raw data find no room, of which an alarm tells, is kept all the same.
  if (stored || file_.stream->Flush()) ended_ = {};
  return stored;
}

void JobLogger::StorePlannedPoints() {
  if (file_.stream && !Store()) CheckSpace(false);
}

bool JobLogger::CheckSpace(bool forNewFeature) {
  const Lock lock = LockGlobalData();
  if (file_.IsLost()) return !full_;  // `KeepRecording` looks after that.
  const std::uint64_t free = FreeBytesOn(file_.volume);
  const std::uint64_t used = job_.jobMemoryCount + (forNewFeature ? kFeatureAllowance : 0);
  const std::uint64_t room = std::min(job_memory::kLimit, free);
  if (used >= room || free < kStopBelowFreeBytes || file_.stream->HasFailed() ||
      (forNewFeature && job_.features.Count() >= job_.featureCapacity)) {
    Stop(StorageFailure::OutOfSpace);
  } else if (used + kFeatureAllowance >= room || free < kWarnBelowFreeBytes) {
    UpdateLoggingMemoryLowAlarm(true);
  } else if (used + 2 * kFeatureAllowance < room && free > kRelaxAboveFreeBytes) {
    UpdateLoggingMemoryLowAlarm(false);
  }
  return !full_;
}

void JobLogger::Stop(StorageFailure cause) {
  const Lock lock = LockGlobalData();
  InterruptLogging();
  if (!std::exchange(full_, true)) {
    file_.stream->Reserve(std::min(FreeBytesOn(file_.volume), kReservedBytes));
    UpdateLoggingMemoryFullAlarm(false);  // A survey's may still be active, but the user must hear of this one too.
  }
  UpdateLoggingMemoryFullAlarm(true, cause);
}

void JobLogger::KeepRecording() {
  if (Current() && file_.IsLost() && !file_.TakesMore() && !GoOnElsewhere()) {
    const bool noRoom = FreeBytesOn(GetStorageVolume()) < kStopBelowFreeBytes;
    Stop(noRoom ? StorageFailure::OutOfSpace : StorageFailure::WriteError);
  } else if (IsFull() && HasRoomAgain()) {
    const Lock lock = LockGlobalData();
    full_ = false;
  }
}

bool JobLogger::HasRoomAgain() const {
  return FreeBytesOn(file_.volume) > kRelaxAboveFreeBytes &&
         job_.jobMemoryCount + 2 * kFeatureAllowance < job_memory::kLimit &&
         job_.features.Count() < job_.featureCapacity && file_.TakesMore();
}

bool JobLogger::GoOnElsewhere(std::optional<FeatureId> needed) {
  if (const FeatureIndexEntry* const feature = job_.features.Find(needed); feature && !GoesAlong(*feature))
    return false;
  const std::optional<Volume> volume = FindVolumeToGoOn(file_.RefusedFile(), file_.volume);
  if (!volume || FreeBytesOn(*volume) < kStopBelowFreeBytes) return false;
  job_.name = file_.NextName();
  std::optional<JobFile> file = JobFile::Create(JobFileNameOf(job_.name), *volume, job_.EncodeLibrary());
  if (!file) return false;
  Lock lock = LockGlobalData();
  JobFile left = std::exchange(file_, std::move(*file));
  job_.features.RemoveIf([this](const FeatureIndexEntry& feature) { return !GoesAlong(feature); });
  for (FeatureIndexEntry& feature : job_.features.Entries()) WriteAnew(feature);
  if (const FeatureIndexEntry* const feature = Current()) file_.stream->Write(job_.MarkerOf(*feature));
  full_ = false;
  lock.unlock();
  // A medium that is still there may have taken some of it.
  if (left.stream && file_.stream->Flush()) left.stream->CutOffUnstored();
  return true;
}

const JobLogger::LoggingSlot* JobLogger::FindUnstored(const FeatureIndexEntry& feature) const {
  for (const LoggingSlot* const slot : {&slots_[0], &slots_[1], &ended_}) {
    if (slot->feature == feature.id) return slot;
  }
  return nullptr;
}

/// Planned points are measured only when they are visited.
bool JobLogger::GoesAlong(const FeatureIndexEntry& feature) const {
  return FindUnstored(feature) || (job_.TypeOf(feature).shape == FeatureShape::Grid && !feature.updated);
}

void JobLogger::WriteAnew(FeatureIndexEntry& feature) {
  const FeatureType& type = job_.TypeOf(feature);
  const LoggingSlot* const slot = FindUnstored(feature);
  const AttributeValues values = slot ? slot->values : DefaultValues(type.attributes);
  const FeatureMarker marker = job_.MarkerOf(feature);
  if (feature.updated) {
    // To whoever reads this file it is new, and a planned point has its place from the beginning.
    file_.stream->Write(FeatureMarker{marker.number, static_cast<std::uint16_t>(feature.typeIndex)});
    if (type.shape == FeatureShape::Grid) file_.WriteFeature(feature, values);
  }
  file_.stream->Write(marker);
  if (slot) file_.stream->Write(ByteSpan(slot->records));
  if (!slot || slot == &ended_) file_.WriteFeature(feature, values);
}

}  // namespace plotvista
