#pragma once

#include <functional>
#include <mutex>
#include <optional>
#include <string_view>

#include "base/singleton.h"
#include "core/values/interval_clock.h"
#include "engine/common/records/solution_record.h"
#include "platform/time/week_time.h"
#include "surveydata/survey_state.h"

namespace plotvista {

/// Where the engine's solutions enter the program: each becomes the current fix, a vertex of the open job, a point of a
/// kinematic survey and NMEA output.
class SolutionIntake : public Singleton<SolutionIntake> {
 public:
  /// `onFix` is called after a solution has become the current fix, on the engine's thread and with no lock held.
  explicit SolutionIntake(std::function<void()> onFix) : onFix_(std::move(onFix)) {}

  /// For one solution at a time. While the simulator runs, the current fix is left to it. An outdated one is only good
  /// for a line, whose points have times of their own.
  void Accept(engine::SolutionRecord solution, bool isOutdated = false);

  // Any thread may call these.

  /// A line of automatic points, which keep to the logging interval.
  struct Line {
    WeekTime begunAt;
    bool onMark = false;                  ///< The first point is measured there, in the next second.
    std::optional<SurveySite> afterMark;  ///< the second point's site, unless it is the mark's successor
  };
  /// Before the points are logged.
  void PrepareLine(const Line& line);

  /// The newest solution, with its week; not valid before the first position and during an outage.
  engine::SolutionRecord Solution() const;
  /// Metres in three dimensions, while a kinematic survey logs its points by distance; otherwise 0.
  double TravelledDistance() const;

 private:
  void StoreSolutionAsFix(const engine::SolutionRecord& solution);
  void LogPointIfDue(const engine::SolutionRecord& solution);
  void LeaveMark();
  bool TakeByTime(const engine::SolutionRecord& solution);
  bool TakeByDistance(double step);

  const std::function<void()> onFix_;
  std::optional<float> course_;  ///< Radians; of the last motion, which a loss of the position does not end
  std::optional<engine::Vector3> previousPosition_;
  double pointDistanceAccumulator_ = 0;
  IntervalClock pointClock_;

  mutable std::mutex mutex_;  ///< the solution lock, for all below
  engine::SolutionRecord solutionCopy_;
  double travelledDistance_ = 0;
  Line line_;  ///< what is left of it to do
};

inline engine::SolutionRecord GetSolutionCopy() { return SolutionIntake::Instance().Solution(); }
inline double GetTravelledDistance() { return SolutionIntake::Instance().TravelledDistance(); }

/// "Fixed", "Float", "DGPS", "SBAS" or, for an uncorrected fix, "Averaging".
std::string_view LabelOf(engine::SolutionIndicator indicator);
/// Of the current position; "--" without one.
std::string_view GetSolutionTypeLabel();

}  // namespace plotvista
