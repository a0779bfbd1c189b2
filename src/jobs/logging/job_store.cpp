#include "jobs/logging/job_store.h"

#include <algorithm>
#include <tuple>

#include "base/text.h"
#include "core/alarms/alarms.h"
#include "core/store/memory_file.h"
#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "core/store/track_log.h"
#include "jobs/format/job_reader.h"
#include "mapstore/container/map_catalog.h"
#include "platform/files/names.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

std::optional<LoadedJob> LoadFromFile(std::string_view fileName, Volume volume) {
  const Result<Bytes> bytes = VolumeFolder(volume).Read(fileName);
  return bytes ? ReadJob(*bytes) : std::nullopt;
}

/// Writes those features as they are. What fails is left for the next time the job is opened.
void WriteAnew(std::span<const FeatureId> ids, JobContainer& job, std::optional<JobFile> file) {
  if (!file || !file->OpenForAppend()) return;
  file->stream->Write(JobModeRecord{job.mode});
  for (const FeatureId id : ids) {
    FeatureIndexEntry* const feature = job.features.Find(id);
    if (!feature) continue;
    const std::optional<AttributeValues> values = file->LoadFeatureValues(*feature, job.TypeOf(*feature));
    if (!values) return;
    file->stream->Write(job.MarkerOf(*feature));
    file->WriteFeature(*feature, *values);
  }
  std::ignore = file->stream->Flush();
}

}  // namespace

ActiveJob::ActiveJob(JobContainer loaded, JobFile jobFile, JobSurroundings& surroundings)
    : container(std::move(loaded)),
      file(std::move(jobFile)),
      logger(container, file, surroundings),
      grid(container, logger),
      isFeatureTypeVisible(std::make_shared<std::vector<bool>>(container.types.size(), true)) {}

const FeatureType* ActiveJob::FindTypeOf(std::optional<FeatureId> id) const {
  const FeatureIndexEntry* const feature = container.features.Find(id);
  return feature ? &container.TypeOf(*feature) : nullptr;
}

const FeatureType* ActiveJob::FindTypeOfFirstFeature() const {
  const Lock lock = LockGlobalData();
  const auto features = container.features.Entries();
  const auto first = std::ranges::find_if(features, [](const auto& feature) { return feature.geometry.has_value(); });
  return first != features.end() ? &container.TypeOf(*first) : nullptr;
}

JobOutcome JobStore::NewJob(std::string_view name, std::string_view libraryFileName, JobMode mode,
                            Volume libraryVolume) {
  CloseJob();
  const Volume volume = SettleStorageVolume();
  std::optional<LoadedJob> library = LoadFromFile(libraryFileName, libraryVolume);
  if (!library) return JobOutcome::CannotRead;

  JobContainer& container = library->container;
  container.name = name;
  container.mode = mode;
  container.features = {};  // The "library" may be a job under another name.
  // The name may have been taken since it was chosen: by a host, or as the card was pulled and the volume is another.
  std::optional<JobFile> file = JobFile::Create(JobFileNameOf(name), volume, container.EncodeLibrary());
  if (name.empty() || !file) return JobOutcome::CannotCreate;
  Adopt(std::move(container), std::move(*file));
  if (mode == JobMode::PostProcessing) surroundings_.StartRawDataSession();
  return JobOutcome::Opened;
}

JobOutcome JobStore::OpenJob(std::string_view fileName, Volume volume) {
  CloseJob();
  std::optional<LoadedJob> loaded = LoadFromFile(fileName, volume);
  if (loaded && !loaded->interruptedEdits.empty()) {
    WriteAnew(loaded->interruptedEdits, loaded->container, JobFile::Open(fileName, volume, loaded->appendPosition));
    loaded = LoadFromFile(fileName, volume);
  }
  std::optional<JobFile> file = loaded ? JobFile::Open(fileName, volume, loaded->appendPosition) : std::nullopt;
  if (!file) return JobOutcome::CannotRead;
  Adopt(std::move(loaded->container), std::move(*file));
  return JobOutcome::Opened;
}

void JobStore::Adopt(JobContainer container, JobFile file) {
  const Lock lock = LockGlobalData();
  job_ = std::make_unique<ActiveJob>(std::move(container), std::move(file), surroundings_);
  UpdateLoggingMemoryLowAlarm(false);
  UpdateLoggingMemoryFullAlarm(false);
}

bool JobStore::ReopenForAppend(std::optional<FeatureId> edited) {
  if (!job_) return false;
  JobFile& file = job_->file;
  const bool wasOpen = file.stream.has_value();
  if (file.FindAgain() && !wasOpen) {
    if (!file.appendPosition) return false;
    const Lock lock = LockGlobalData();
    if (file.OpenForAppend()) file.stream->Write(JobModeRecord{job_->container.mode});
  }
  if (!file.TakesMore() && (!file.IsLost() || !job_->logger.GoOnElsewhere(edited))) {
    if (!wasOpen) file.stream.reset();  // To be tried again.
    return false;
  }
  // While its card was out, the storage may have fallen back to the internal memory.
  if (file.volume == Volume::Card && GetChosenVolume() != Volume::Card) {
    WriteSettings(setting::DataVolume, DataVolume::Card);
    std::ignore = SaveMemoryFile();
  }
  // Also in an open file: a full volume may have ended the raw data since.
  if (job_->container.mode == JobMode::PostProcessing) surroundings_.StartRawDataSession();
  return true;
}

bool JobStore::EndFeatures() {
  if (!job_) return true;
  JobLogger& logger = job_->logger;
  bool stored = logger.GetCurrentFeature() || !job_->file.stream || logger.Store();
  while (logger.GetCurrentFeature()) stored &= logger.EndFeature();
  return stored;
}

bool JobStore::CloseJob() {
  if (!job_) return true;
  const bool stored = EndFeatures();
  const bool recordedRawData = IsRecordingRawData();
  {
    const Lock lock = LockGlobalData();
    job_.reset();
  }
  if (recordedRawData) surroundings_.StopRawDataSession();
  ResumeTrackRecording(TrackPause::FeatureLogging);
  return stored;
}

void JobStore::KeepRecording() {
  if (job_) job_->logger.KeepRecording();
}

void JobStore::LogFix() {
  const Lock lock = LockGlobalData();
  if (job_) job_->logger.LogFix();
}

const MapCatalogEntry* FindMapOfJob(std::string_view jobFileName, Volume volume) {
  for (const MapCatalogEntry& map : MapCatalogs::Instance().DetailMaps().RangeOf(volume).entries) {
    if (map.volume == volume && CompareFolded(BaseNameOf(map.name), BaseNameOf(jobFileName)) == 0) return &map;
  }
  return nullptr;
}

void LinkMapOfJob(std::string_view jobFileName, const MapCatalogEntry& map) {
  WriteSettings(setting::DetailMapVolume, static_cast<int>(map.volume));
  WriteSettings(setting::DetailMapName, map.name);
  WriteSettings(setting::JobToReopen, std::string(jobFileName));
}

}  // namespace plotvista
