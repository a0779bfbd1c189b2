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

inline constexpr std::string_view kJobExtension = ".QPJ";
inline constexpr std::string_view kLibraryExtension = ".QPF";
inline constexpr std::string_view kJobWaypointsExtension = ".QPW";
inline constexpr int kLongestJobName = 8;

/// A job while it is open. The thread of the solutions changes the geometry of the features being logged, so geometry
/// is read under the global data lock; all else belongs to the main thread.
struct ActiveJob {
  ActiveJob(std::string jobName, JobContainer loaded, JobFile jobFile, JobSurroundings& surroundings);

  /// Null for no id, and for a deleted feature.
  const FeatureType* FindTypeOf(std::optional<FeatureId> id) const;
  /// Null for a job without features. One that a kill has cut short has only its fixes, and does not count.
  const FeatureType* FindTypeOfFirstFeature() const;

  std::string name;
  JobContainer container;
  JobFile file;
  JobLogger logger;
  GridNavigator grid;

  /// Shared by the screens and the map. A deleted feature is no longer found in the container.
  std::optional<FeatureId> selectedFeature;
  std::optional<FeatureId> pendingLogFeature;
  std::optional<FeatureId> lastEndedFeature;
  std::vector<bool> isFeatureTypeVisible;

 private:
  Result<File> claim_;  ///< keeps the file in use, out of a host's reach, also while it is not open for logging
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
  /// True also when the file is open already.
  bool ReopenForAppend();
  /// Ends the current features. False when something could not be stored.
  bool CloseJob();

  /// After each new current fix, on any thread.
  void LogFix();

 private:
  void Adopt(std::string_view name, JobContainer container, JobFile file);

  JobSurroundings& surroundings_;
  std::unique_ptr<ActiveJob> job_;
};

/// Only while a job is open.
inline ActiveJob& TheOpenJob() { return *JobStore::Instance().Job(); }

/// "ROADS.QPJ" for the job "ROADS": at most 8 characters of the name.
std::string JobFileNameOf(std::string_view jobName, std::string_view extension = kJobExtension);

/// The file name up to its first dot.
std::string_view BaseNameOf(std::string_view fileName);

/// The first of "JOB1", "JOB2" ... that has no file on either volume; empty when there is none.
std::string NextFreeJobName();

/// The detail map of the job's name on its volume, if there is one.
const MapCatalogEntry* FindMapOfJob(std::string_view jobFileName, Volume volume);
/// Has the next start open both together.
void LinkMapOfJob(std::string_view jobFileName, const MapCatalogEntry& map);

}  // namespace plotvista
