#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "core/store/storage_volume.h"
#include "jobs/logging/grid_navigator.h"

namespace plotvista {

/// A job while it is open. The thread of the solutions changes the geometry of the features being logged, so geometry
/// is read under the global data lock; all else belongs to the main thread.
struct ActiveJob {
  ActiveJob(JobContainer loaded, JobFile jobFile, JobSurroundings& surroundings);

  /// It changes when the job has to go on in another file.
  std::string_view Name() const { return BaseNameOf(file.name); }
  /// Null for no id, and for a deleted feature.
  const FeatureType* FindTypeOf(std::optional<FeatureId> id) const;
  /// Null for a job without features. One that a kill has cut short has only its fixes, and does not count.
  const FeatureType* FindTypeOfFirstFeature() const;

  JobContainer container;
  JobFile file;
  JobLogger logger;
  GridNavigator grid;

  /// Shared by the screens and the map. A deleted feature is no longer found in the container.
  std::optional<FeatureId> selectedFeature;
  std::optional<FeatureId> pendingLogFeature;
  std::optional<FeatureId> lastEndedFeature;
  /// Shared with the page that changes it, over which the job can end.
  std::shared_ptr<std::vector<bool>> isFeatureTypeVisible;
};

enum class JobOutcome { Opened, CannotRead, CannotCreate };

/// Creates, opens and closes the one job of the system, on the storage volume. Main thread only, but for `LogFix`.
class JobStore : public Singleton<JobStore> {
 public:
  explicit JobStore(JobSurroundings& surroundings) : surroundings_(surroundings) {}
  ~JobStore() { CloseJob(); }

  /// Null while no job is open.
  ActiveJob* Job() { return job_.get(); }
  bool IsJobOpen() const { return job_ != nullptr; }
  bool IsFileOpen() const { return job_ && job_->file.stream; }
  /// The job's features are to be post-processed, and so need the raw-data file.
  bool IsRecordingRawData() const { return IsFileOpen() && job_->container.mode == JobMode::PostProcessing; }

  /// A job with the feature types of a library, ready for logging. It replaces no other.
  JobOutcome NewJob(std::string_view name, std::string_view libraryFileName, JobMode mode,
                    Volume libraryVolume = SettleVolumeToRead());
  /// Logging needs `ReopenForAppend` first.
  JobOutcome OpenJob(std::string_view fileName, Volume volume = SettleVolumeToRead());
  /// Before a new feature, or before one is edited. True also when the file is open already. When it is lost, the job
  /// goes on elsewhere: see `JobLogger::GoOnElsewhere`.
  bool ReopenForAppend(std::optional<FeatureId> edited = {});
  // These are false when something could not be stored.
  bool EndFeatures();
  bool CloseJob();

  /// Due at each refresh: see `JobLogger::KeepRecording`.
  void KeepRecording();
  /// After each new current fix, on any thread.
  void LogFix();

 private:
  void Adopt(JobContainer container, JobFile file);

  JobSurroundings& surroundings_;
  std::unique_ptr<ActiveJob> job_;
};

/// Only while a job is open.
inline ActiveJob& TheOpenJob() { return *JobStore::Instance().Job(); }

/// The detail map of the job's name on its volume, if there is one.
const MapCatalogEntry* FindMapOfJob(std::string_view jobFileName, Volume volume);
/// Has the next start open both together.
void LinkMapOfJob(std::string_view jobFileName, const MapCatalogEntry& map);

}  // namespace plotvista
