#pragma once

#include <optional>
#include <string>

#include "base/result.h"
#include "platform/time/clock.h"
#include "receiver/recording/vector_file_writer.h"
#include "survey/survey_plan.h"

namespace plotvista {

/// The course of one survey, without its screen: what the antenna is doing, and what goes into the files for it. For
/// the main thread. A failure's message is for a message box; the survey goes on after it.
class SurveySession {
 public:
  enum class Activity {
    Travelling,    ///< between two sites
    Initialising,  ///< on the bar or the known point, for a set time
    Occupying,     ///< on a mark: for the time on site, or until a static survey ends
    Tracing,       ///< along a kinematic line, until it is paused
  };

  /// False, with none of them left open, when a file cannot be created.
  static bool OpenFiles(const SurveyPlan& plan);

  /// After `OpenFiles`.
  explicit SurveySession(const SurveyPlan& plan);

  const SurveyPlan& Plan() const { return plan_; }
  Activity Doing() const { return activity_; }
  /// Nothing unless the activity ends by itself.
  std::optional<Duration> TimeLeft() const;
  /// Of the present activity, or of the last one. For post-processing only recorded time counts.
  Duration Elapsed() const;
  /// Metres: the longest baseline that the data of the present site can resolve, or else those of the last one.
  double ObservationRange() const;
  /// Metres, as taped: what the present activity's data have, or else the next one's.
  double AntennaHeight() const;
  /// False when the activity's data have nowhere to go any more, of which an alarm has told.
  bool IsLogging() const;
  /// Whether the activity will end with a stored point if the antenna stays.
  bool IsPointDue() const;
  /// Whether `Begin` is going to initialise.
  bool AwaitsInitialisation() const;

  /// While travelling: takes up the plan's work at the site of the settings.
  Result<void> Begin();
  /// To be called again and again, more often than automatic points come.
  void UpdateSitesOfLine();
  /// The same, also while travelling: a survey that has been fixed is meant to be. Nobody watches a line's quality, so
  /// it is an alarm when automatic points have no fix.
  void FollowSolution();
  /// Whether the antenna is leaving its mark before the time is over.
  bool IsCarriedOff() const;
  /// When no time is left, or the antenna is carried off. Unless it is, stores the point and goes on to the next site
  /// ID.
  Result<void> Complete();
  /// Back to travelling. An occupation that is cut short keeps its site ID for another try.
  void Interrupt();
  /// Completes the files. Nothing else may follow; a second call does nothing.
  Result<void> Close();

 private:
  Activity NextActivity() const;
  /// Whether it was measured on the mark, after the last steps to it.
  bool IsOfSite(const engine::SolutionRecord& solution) const;
  void FollowAntenna(const engine::SolutionRecord& solution);
  Result<void> LogPoint();
  /// The site IDs that the activity has used up in the raw-data file.
  int SitesRecorded() const;
  void SecureLine();
  void EndActivity(int sitesRecorded);

  const SurveyPlan plan_;
  Activity activity_ = Activity::Travelling;
  std::optional<int> initialisedAfter_;  ///< so many raw-data sessions; it holds for the next one
  std::optional<WeekTime> lastFixedAt_;
  WeekTime followedAt_;  ///< the time of the latest solution
  bool closed_ = false;

  // Of the present activity.
  int sessionsBefore_ = 0;  ///< of raw data, that had ended
  std::string site_;
  std::optional<StakeoutTarget> target_;
  double antennaHeight_ = 0;
  WeekTime loggedAt_;                       ///< when LOG was pressed, which may be on the way to the mark
  bool hasArrived_ = false;                 ///< so that it has to stand from now on
  Duration begunAt_{};                      ///< by the last step to the mark
  WeekTime begunAtGpsTime_;                 ///< the same
  std::optional<engine::Vector3> stoodAt_;  ///< with a fix
  int stepsOff_ = 0;                        ///< so many of the latest solutions are at a walk, or elsewhere after it
  double speedOff_ = 0;
  std::optional<Duration> reservedAt_;
  std::optional<Duration> timeOnSite_;
  Duration elapsedAtEnd_{};
  double rangeAtEnd_ = 0;
};

}  // namespace plotvista
