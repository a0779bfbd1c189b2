#include "jobs/logging/job_store.h"

#include <algorithm>
#include <tuple>

#include "base/text.h"
#include "core/alarms/alarms.h"
#include "core/store/settings.h"
#include "core/store/storage_volume.h"
#include "core/store/track_log.h"
#include "jobs/format/job_reader.h"
#include "mapstore/container/map_catalog.h"
#include "platform/files/names.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr int kLastJobNumber = 99999;

std::optional<LoadedJob> LoadFromFile(std::string_view fileName, Volume volume) {
  const Result<Bytes> bytes = VolumeFolder(volume).Read(fileName);
  return bytes ? ReadJob(*bytes) : std::nullopt;
}

/// Writes those features as they are. What fails is left for the next time the job is opened.
void WriteAnew(std::span<const FeatureId> ids, JobContainer& job, JobFile file) {
  if (!file.OpenForAppend()) return;
  file.stream->Write(JobModeRecord{job.mode});
  for (const FeatureId id : ids) {
    FeatureIndexEntry* const feature = job.features.Find(id);
    if (!feature) continue;
    const std::optional<AttributeValues> values = file.LoadFeatureValues(*feature, job.TypeOf(*feature));
    if (!values) return;
    file.stream->Write(job.MarkerOf(*feature));
    file.WriteFeature(*feature, *values);
  }
  std::ignore = file.stream->Flush();
}

}  // namespace

ActiveJob::ActiveJob(std::string jobName, JobContainer loaded, JobFile jobFile, JobSurroundings& surroundings)
    : name(std::move(jobName)),
      container(std::move(loaded)),
      file(std::move(jobFile)),
      logger(container, file, surroundings),
      grid(container, logger),
      isFeatureTypeVisible(container.types.size(), true),
      claim_(OpenFileOnVolume(file.name, file.volume)) {}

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
  const Bytes start = container.EncodeLibrary();
  JobFile file{.name = JobFileNameOf(name), .volume = volume, .appendPosition = start.size()};
  // It may have come up since the name was chosen: from a host, or as the card was pulled and the volume is another.
  const Folder& folder = VolumeFolder(volume);
  if (name.empty() || folder.Has(file.name) || !folder.Replace(file.name, start) || !file.OpenForAppend()) {
    return JobOutcome::CannotCreate;
  }
  Adopt(name, std::move(container), std::move(file));
  if (mode == JobMode::PostProcessing) surroundings_.StartRawDataSession();
  return JobOutcome::Opened;
}

JobOutcome JobStore::OpenJob(std::string_view fileName, Volume volume) {
  CloseJob();
  std::optional<LoadedJob> loaded = LoadFromFile(fileName, volume);
  if (loaded && !loaded->interruptedEdits.empty()) {
    WriteAnew(loaded->interruptedEdits, loaded->container,
              {.name = std::string(fileName), .volume = volume, .appendPosition = loaded->appendPosition});
    loaded = LoadFromFile(fileName, volume);
  }
  if (!loaded) return JobOutcome::CannotRead;
  Adopt(BaseNameOf(fileName), std::move(loaded->container),
        {.name = std::string(fileName), .volume = volume, .appendPosition = loaded->appendPosition});
  return JobOutcome::Opened;
}

void JobStore::Adopt(std::string_view name, JobContainer container, JobFile file) {
  const Lock lock = LockGlobalData();
  job_ = std::make_unique<ActiveJob>(std::string(name), std::move(container), std::move(file), surroundings_);
  UpdateLoggingMemoryLowAlarm(false);
  UpdateLoggingMemoryFullAlarm(false);
}

bool JobStore::ReopenForAppend() {
  if (!job_) return false;
  if (!IsFileOpen()) {
    if (!job_->file.IsInPlace()) return false;
    const Lock lock = LockGlobalData();
    if (!job_->file.OpenForAppend()) return false;
    job_->file.stream->Write(JobModeRecord{job_->container.mode});
    if (job_->file.stream->HasFailed()) {
      job_->file.stream.reset();
      return false;
    }
  }
  // Also in an open file: a full volume may have ended the raw data since.
  if (job_->container.mode == JobMode::PostProcessing) surroundings_.StartRawDataSession();
  return true;
}

bool JobStore::CloseJob() {
  if (!job_) return true;
  while (job_->logger.GetCurrentFeature()) job_->logger.EndFeature();
  const bool stored = !job_->file.stream || job_->file.stream->Flush();
  const bool recordedRawData = IsRecordingRawData();
  {
    const Lock lock = LockGlobalData();
    job_.reset();
  }
  if (recordedRawData) surroundings_.StopRawDataSession();
  ResumeTrackRecording(TrackPause::FeatureLogging);
  return stored;
}

void JobStore::LogFix() {
  const Lock lock = LockGlobalData();
  if (job_) job_->logger.LogFix();
}

std::string JobFileNameOf(std::string_view jobName, std::string_view extension) {
  return std::string(jobName.substr(0, kLongestJobName)).append(extension);
}

std::string_view BaseNameOf(std::string_view fileName) { return fileName.substr(0, fileName.find('.')); }

std::string NextFreeJobName() {
  for (int number = 1; number <= kLastJobNumber; ++number) {
    std::string name = Format("JOB%d", number);
    const std::string fileName = JobFileNameOf(name);
    if (!VolumeFolder(Volume::Internal).Find(fileName) && !VolumeFolder(Volume::Card).Find(fileName)) return name;
  }
  return {};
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
