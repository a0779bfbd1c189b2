#include "receiver/solution/solution_intake.h"

#include <cmath>

#include "core/alarms/alarms.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/values/units.h"
#include "platform/threads/locks.h"
#include "platform/time/gps_time_base.h"
#include "receiver/internal/no_position.h"
#include "receiver/nmea/nmea_output.h"
#include "receiver/recording/vector_file_writer.h"
#include "receiver/solution/solution_fix.h"
#include "surveydata/present_site.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

using engine::SolutionIndicator;
using engine::SolutionRecord;

int WeekForTimeOfWeek(double secondsOfWeek) { return TimeOfWeekNear(secondsOfWeek, GetGpsTimeDouble()).week; }

}  // namespace

void SolutionIntake::Accept(SolutionRecord solution, bool isOutdated) {
  if (solution.wn <= 0) solution.wn = WeekForTimeOfWeek(solution.tow);  // The engine has no ephemeris yet.
  {
    const std::lock_guard lock(mutex_);
    solutionCopy_ = solution;
    solutionCopy_.valid = solution.valid && !isOutdated;
  }
  if (!solution.valid || isOutdated) ReportNoPosition(NormaliseGpsTime({solution.wn, solution.tow}));
  if (!solution.valid) return;

  if (!isOutdated) StoreSolutionAsFix(solution);
  LogPointIfDue(solution);
  previousPosition_ = solution.position;
  if (!isOutdated) SignalNmeaOutput();
}

void SolutionIntake::StoreSolutionAsFix(const SolutionRecord& solution) {
  {
    const Lock lock = LockGlobalData();
    if (HasStatus(Status::SimulatorRunning)) return;
    const VelocityRecord velocity = ToVelocityRecord(solution, course_);
    course_ = velocity.course;
    ProcessSolutionFix(ToFixRecord(solution), velocity);
    SetStatus({Status::GpsTimeKnown, Status::PositionAvailable});
    UpdateNavigationForFix();
  }
  onFix_();
}

void SolutionIntake::LogPointIfDue(const SolutionRecord& solution) {
  if (!TheSurveyState().autoPointLoggingFlag) {
    pointDistanceAccumulator_ = 0;
    pointClock_ = {};
    const std::lock_guard lock(mutex_);
    travelledDistance_ = 0;
    return;
  }
  bool due = ReadSettings(setting::LogIntervalKind) == LogIntervalKind::Time
                 ? TakeByTime(solution)
                 : TakeByDistance(Distance(solution.position, previousPosition_.value_or(solution.position)));
  {
    const std::lock_guard lock(mutex_);
    // Out of fast mode, a late base station's epochs from before the start come first.
    const bool isOfLine = WeekTime{solution.wn, std::trunc(solution.tow)} - line_.begunAt > 0;
    const bool isMark = isOfLine && std::exchange(line_.onMark, false);
    due = isOfLine && (due || isMark);
    if (!isOfLine || isMark) pointDistanceAccumulator_ = travelledDistance_ = 0;
  }
  if (!due || !TheVectorFile().FileName()) return;
  if (TheVectorFile().LogVectorPoint(solution)) return LeaveMark();
  // Nobody watches an automatic point go into the file, so one that does not fit must be reported.
  TheSurveyState().autoPointLoggingFlag = false;
  const bool isFull = TheVectorFile().FileName().has_value();
  UpdateLoggingMemoryFullAlarm(true, isFull ? StorageFailure::OutOfSpace : StorageFailure::WriteError);
}

/// At once, as out of fast mode the next point may follow within the same second.
void SolutionIntake::LeaveMark() {
  std::optional<SurveySite> next;
  {
    const std::lock_guard lock(mutex_);
    next.swap(line_.afterMark);
  }
  if (next) ChangeToFreeSite(*next);
}

bool SolutionIntake::TakeByTime(const SolutionRecord& solution) {
  const int interval = ReadSettings(setting::LogIntervalTime);
  return interval >= 1 && pointClock_.Take({solution.wn, std::trunc(solution.tow)}, interval);
}

/// Half a step is added, so that the point falls on the solution that is nearest to the interval.
bool SolutionIntake::TakeByDistance(double step) {
  pointDistanceAccumulator_ += step;
  {
    const std::lock_guard lock(mutex_);
    travelledDistance_ += step;
  }
  const int interval = ReadSettings(setting::LogIntervalDistance);
  const double unitsPerMetre = UnitsOf(ReadSettings(setting::DistanceUnit)).small.perMetre;
  if (interval < 1 || pointDistanceAccumulator_ + step / 2 < interval / unitsPerMetre) return false;
  pointDistanceAccumulator_ = 0;
  return true;
}

SolutionRecord SolutionIntake::Solution() const {
  const std::lock_guard lock(mutex_);
  SolutionRecord solution = solutionCopy_;
  if (!HasStatus(Status::PositionAvailable)) solution.valid = false;  // The receiver is silent or restarting.
  return solution;
}

void SolutionIntake::PrepareLine(const Line& line) {
  const std::lock_guard lock(mutex_);
  line_ = line;
  travelledDistance_ = 0;
}

double SolutionIntake::TravelledDistance() const {
  const std::lock_guard lock(mutex_);
  return travelledDistance_;
}

std::string_view LabelOf(SolutionIndicator indicator) {
  switch (indicator) {
    case SolutionIndicator::Autonomous: break;
    case SolutionIndicator::Sbas: return Text(TextId::Sbas);
    case SolutionIndicator::Differential: return Text(TextId::Dgps);
    case SolutionIndicator::RtkFloat: return Text(TextId::Float);
    case SolutionIndicator::RtkFixed: return Text(TextId::Fixed);
  }
  return Text(TextId::Averaging);
}

std::string_view GetSolutionTypeLabel() {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix || !HasStatus(Status::PositionAvailable)) return "--";
  if (!fix->differential) return LabelOf(fix->sbas ? SolutionIndicator::Sbas : SolutionIndicator::Autonomous);
  const SolutionIndicator indicator = GetSolutionCopy().posSolIndicator;
  const bool isRtk = indicator == SolutionIndicator::RtkFixed || indicator == SolutionIndicator::RtkFloat;
  return LabelOf(isRtk ? indicator : SolutionIndicator::Differential);
}

}  // namespace plotvista
