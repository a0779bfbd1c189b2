#pragma once

#include <array>
#include <optional>

#include "core/alarms/alarms.h"
#include "jobs/logging/fix_sampler.h"
#include "jobs/logging/job_file.h"
#include "jobs/logging/job_surroundings.h"
#include "jobs/logging/length_area_accumulator.h"

namespace plotvista {

/// Turns fixes into the features of a job. A feature is started, collects fixes while logging runs, and goes into the
/// file with its values and geometry when it is ended. One feature can be nested in a line or area, which goes on
/// collecting after that.
///
/// `LogFix` runs on the thread of the solutions and the rest on the main thread; each takes the global data lock.
class JobLogger {
 public:
  /// The offsets that the user can enter for the current feature: the first for points, the second for lines and areas.
  struct Offsets {
    PointOffsetRecord point;
    LineOffsetRecord line;

    bool operator==(const Offsets&) const = default;
  };

  JobLogger(JobContainer& job, JobFile& file, JobSurroundings& surroundings)
      : job_(job), file_(file), surroundings_(surroundings) {}

  /// These two need the file open for appending, and first end a feature that is current at their level.
  bool StartFeature(int typeIndex, bool nested = false);
  /// Refused after a failed write, when the file may not have the feature's values yet.
  bool ResumeFeature(FeatureId id);

  /// Without a valid fix at this moment, a new feature gets no vertices in this period.
  bool StartLogging();
  /// The current feature only: an outer one still goes on after it.
  void PauseLogging();
  /// Has both wait for the user. `asleep` is how long the machine has just slept, when that is why. False when neither
  /// was being logged.
  bool InterruptLogging(Duration asleep = {});
  /// False when the feature, or its raw data, could not be stored. After a nested feature, the outer one is current
  /// again.
  bool EndFeature();
  void DeleteCurrentFeature();

  // These change nothing when the values to repeat cannot be read.

  /// Starts and logs a feature with the type and values of the job's last one.
  bool RepeatLastFeature();
  /// Copies the values of a feature of the same type into the current one.
  bool RepeatAttributes(FeatureId source);

  /// Writes a whole point with default values, without a fix.
  std::optional<FeatureId> AddPlannedPoint(int typeIndex, JobVertex vertex);
  /// Puts those points on the storage medium. A failure makes the logger full.
  void StorePlannedPoints();

  /// Puts what was ended on the storage medium.
  bool Store();
  /// Due at each refresh: a feature that is being logged goes on in another file once this one is lost. So it does when
  /// logging has stopped for lack of room, and there is room again.
  void KeepRecording();
  /// The job goes on in a file of its own, where the card's state and the settings allow it. That takes along what is
  /// not stored yet, and the planned points that are still to be visited. False, with nothing changed, when there is no
  /// such place, and when `needed` is none of these features.
  bool GoOnElsewhere(std::optional<FeatureId> needed = {});

  /// After each new current fix.
  void LogFix();

  std::optional<FeatureId> GetCurrentFeature() const;
  bool IsLogging() const;
  /// Since logging last started for the current feature, or it gets one at its end.
  bool HasLoggedFix() const;
  /// Whether a job for post-processing has recorded no raw data yet since then, though it can.
  bool AwaitsRawData() const;
  int TimeOnPointSeconds() const;
  bool IsNested() const { return level_ > 0; }
  /// Logging has been stopped for good, for lack of room or after a failed write.
  bool IsFull() const;
  bool CanNest() const;
  bool CanDeleteCurrent() const { return newFeatureCurrent_; }
  bool CanRepeatLastFeature() const;
  bool CanRepeatAttributes(std::optional<FeatureId> source) const;

  /// Those being edited for a feature that is current at either level; else those in the file, or nothing once its card
  /// has gone.
  std::optional<AttributeValues> ReadFeatureRecords(FeatureId id) const;
  /// For the current feature; `value` must be of the attribute's kind.
  void SetValue(int attribute, AttributeValue value);

  Offsets GetCurrentOffsetRecord() const;
  void SetCurrentOffsetRecord(const Offsets& offsets);

 private:
  struct LoggingSlot {
    std::optional<FeatureId> feature;
    bool logging = false;  ///< While another feature is nested in it, an outer one collects only the way from a point.
    bool fixLogged = false;
    /// The newest fix while the interval has let none through since logging last started. The feature can end with it.
    std::optional<FixRecord> heldBack;
    /// The stop (see `GetStationarySince`) at which the last vertex was taken, since logging last started.
    std::optional<int> stopOfLastVertex;
    bool resumed = false;
    std::optional<WeekTime> start;    ///< Of a period of logging. After a nested feature it begins with the next fix.
    std::optional<int> epochsBefore;  ///< That the raw data had when logging last started.
    Offsets offsets;
    bool offsetsEntered = false;  ///< Since they were last written.
    AttributeValues values;
    std::optional<LengthAreaAccumulator> accumulator;  ///< Once the feature has got a vertex.
    Bytes records;                                     ///< What it has got in the file since it became current.
  };

  /// By the velocity: without corrections, the position of a unit that stands for minutes wanders as far.
  struct Walk {
    WeekTime until;
    WeekTime moved;    ///< Last
    double north = 0;  ///< Metres
    double east = 0;
  };

  LoggingSlot& Slot() { return slots_[level_]; }
  const LoggingSlot& Slot() const { return slots_[level_]; }
  FeatureIndexEntry* Current() const { return job_.features.Find(Slot().feature); }

  /// Raises the alarms about memory, and stops logging when there is no more room.
  bool CheckSpace(bool forNewFeature);
  void Stop(StorageFailure cause);
  bool HasRoomAgain() const;
  /// Of the feature whose marker came last.
  void Write(LoggingSlot& slot, JobRecord record);
  /// Null for a feature that is stored.
  const LoggingSlot* FindUnstored(const FeatureIndexEntry& feature) const;
  /// Into another file.
  bool GoesAlong(const FeatureIndexEntry& feature) const;
  void WriteAnew(FeatureIndexEntry& feature);
  bool CanResume(FeatureId id) const;
  /// The feature that goes on when the last one is repeated, as that is then nested in it.
  std::optional<FeatureId> OuterOfRepeated() const;
  void TakeIntoSlot(int level, const FeatureIndexEntry& feature, AttributeValues values);
  void CreateGeometry(FeatureIndexEntry& feature, const FixRecord& fix);
  /// The outer feature then goes on, although the nested point is not done yet. To be asked at each fix.
  bool HasLeftPoint(WeekTime time);
  /// With the fix's record.
  void AddVertex(LoggingSlot& slot, const FixRecord& fix);
  void ExtendOutline(LoggingSlot& slot, FeatureGeometry& geometry, LatLon position);
  /// Ends the current feature, whose records are then still to be flushed.
  void FinishFeature();
  /// Writes the current feature's period of logging, if there is one.
  void EndPeriod(Duration asleep = {});
  void WriteOffsets();

  JobContainer& job_;
  JobFile& file_;
  JobSurroundings& surroundings_;
  std::array<LoggingSlot, 2> slots_;
  LoggingSlot ended_;  ///< The last feature that was ended, until it is on the storage medium.
  int level_ = 0;
  Walk walk_;  ///< From where the outer feature was last interrupted by a nested one.
  FixSampler sampler_;
  int timeOnPointSeconds_ = 0;
  bool full_ = false;
  bool repeatPossible_ = false;
  bool newFeatureCurrent_ = false;
  bool backFromNested_ = false;  ///< The feature ended last was a nested one.
};

}  // namespace plotvista
