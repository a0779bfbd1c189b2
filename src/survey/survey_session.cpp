#include "survey/survey_session.h"

#include <cmath>

#include "base/text.h"
#include "core/alarms/alarm_monitor.h"
#include "core/alarms/alarms.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "core/values/lengths.h"
#include "platform/time/device_clock.h"
#include "platform/time/gps_time_base.h"
#include "receiver/internal/receiver_requests.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/engine_interface.h"
#include "receiver/solution/solution_intake.h"
#include "receiver/stores/receiver_status.h"
#include "survey/control_point_screens.h"
#include "survey/data_collection.h"
#include "survey/next_site.h"
#include "surveydata/present_site.h"

namespace plotvista {
namespace {

/// Long enough for the office to resolve the bar's baseline from the data alone.
constexpr std::chrono::minutes kTimeOnBar{5};
/// From one solution to the next. After ten seconds without corrections the engine gives one without.
constexpr std::chrono::seconds kLongestWait{15};
/// For so long after LOG the pole is still being set up. A time on site that is no longer is for points on the way.
constexpr std::chrono::seconds kSettingUp{2};
/// For so long after LOG the antenna may still be on its way to the mark.
constexpr std::chrono::seconds kLongestApproach{5};

WeekTime TimeOf(const engine::SolutionRecord& solution) { return {solution.wn, solution.tow}; }

bool IsFixed(const engine::SolutionRecord& solution) {
  return solution.posSolIndicator == engine::SolutionIndicator::RtkFixed;
}

/// m/s in three dimensions, as a pole is also lifted.
double SpeedOf(const engine::SolutionRecord& solution) { return std::hypot(solution.speedOverGround, solution.velU); }

Failure FailureOf(TextId text) { return {std::string(Text(text))}; }

/// Only then the file stays open after it has refused a point.
bool IsVolumeFull() { return TheVectorFile().FileName().has_value(); }

std::optional<StakeoutTarget> PresentTarget() {
  const std::optional<int> slot = GetTargetWaypoint();
  const std::optional<WaypointRecord> waypoint = slot ? GetWaypoint(*slot) : std::nullopt;
  if (!waypoint) return std::nullopt;
  return StakeoutTarget{waypoint->name.c_str(), waypoint->position, waypoint->KnownAltitude()};
}

}  // namespace

bool SurveySession::OpenFiles(const SurveyPlan& plan) {
  if (!StartDataCollection()) return false;
  if (!plan.realTime || TheVectorFile().OpenVectorFile()) return true;
  StopDataCollection();
  return false;
}

SurveySession::SurveySession(const SurveyPlan& plan) : plan_(plan) {
  WriteSettings(setting::SurveyKind, plan_.kind);
  TheSurveyState().sessionOpen = true;
  TheSurveyState().checkLossOfLock = plan_.NeedsUnbrokenLock();
  UpdateLossOfLockAlarm(false);
  if (plan_.kind == SurveyKind::Static) return;
  TheSurveyState().sitesOccupied.Clear();
  NoteDeparture();
}

std::optional<Duration> SurveySession::TimeLeft() const {
  if (!timeOnSite_) return std::nullopt;
  const Duration spent = Elapsed();
  const Duration left = std::max(*timeOnSite_ - spent, Duration::zero());
  // Out of fast mode, a late base station's epochs from before the arrival come first.
  const engine::SolutionRecord solution = GetSolutionCopy();
  const double age = GetGpsTimeDouble() - TimeOf(solution);
  const bool isLate = plan_.realTime && age < ToSeconds(kLongestWait) && solution.valid && !IsOfSite(solution);
  // A hand or a gust moves the antenna for a moment, and a point is taken where it stands.
  constexpr std::chrono::seconds kLongestSway{5};
  const double slowestMotion = IsFixed(solution) ? 0.1 : kSlowestMotion;  // m/s. A fix also shows a slow lift.
  const bool sways = *timeOnSite_ > kSettingUp && spent < *timeOnSite_ + kLongestSway && solution.valid &&
                     SpeedOf(solution) > slowestMotion;
  return std::max<Duration>(left, isLate || sways ? std::chrono::seconds(1) : Duration::zero());
}

Duration SurveySession::Elapsed() const {
  if (activity_ == Activity::Travelling) return elapsedAtEnd_;
  if (plan_.realTime) return TheClock().Now() - begunAt_;
  return std::chrono::seconds(TheRawDataRecorder().EpochCountAtSite() * ReadSettings(setting::RawDataInterval));
}

bool SurveySession::IsOfSite(const engine::SolutionRecord& solution) const {
  // With a base station that seldom sends, speeds lag behind, and one of these may be from the last steps.
  const Duration approach = std::clamp<Duration>(*timeOnSite_, kSettingUp, kLongestApproach) - std::chrono::seconds(1);
  return TimeOf(solution) - begunAtGpsTime_ >= ToSeconds(approach);
}

double SurveySession::ObservationRange() const {
  constexpr double kMetresPerKilometre = 1000;
  // What is recorded after the site's end may be a job's data.
  return activity_ == Activity::Travelling ? rangeAtEnd_ : GetObiRecord().observationRange * kMetresPerKilometre;
}

double SurveySession::AntennaHeight() const {
  // Each automatic point is an occupation of its own.
  const bool isKept = activity_ != Activity::Travelling && !(plan_.realTime && activity_ == Activity::Tracing);
  return isKept ? antennaHeight_ : ReadSettings(setting::AntennaHeight);
}

bool SurveySession::IsLogging() const {
  if (activity_ == Activity::Travelling) return false;
  if (!plan_.realTime) return TheRawDataRecorder().EndedSessionCount() == sessionsBefore_;
  return TheVectorFile().FileName() && (activity_ != Activity::Tracing || TheSurveyState().autoPointLoggingFlag);
}

bool SurveySession::IsPointDue() const {
  const bool isMeasured = GetSolutionCopy().valid && (plan_.realTime || IsExternalAntennaConnected());
  return activity_ == Activity::Occupying && timeOnSite_ && isMeasured;
}

bool SurveySession::AwaitsInitialisation() const {
  if (plan_.start == SurveyStart::None) return false;
  return initialisedAfter_ != TheRawDataRecorder().EndedSessionCount() || IsAlarmActive(AlarmType::AlarmLossOfLock);
}

SurveySession::Activity SurveySession::NextActivity() const {
  if (AwaitsInitialisation()) return Activity::Initialising;
  return plan_.kind == SurveyKind::Kinematic ? Activity::Tracing : Activity::Occupying;
}

Result<void> SurveySession::Begin() {
  const engine::SolutionRecord solution = GetSolutionCopy();
  if (plan_.realTime && !solution.valid) return FailureOf(TextId::CannotLogRealTimePosition);
  // A write that failed has ended the file, and without one there would be nothing to keep the work in.
  sessionsBefore_ = TheRawDataRecorder().EndedSessionCount();
  const bool isRecording = TheRawDataRecorder().StartRawDataSession();
  const bool hasFile = plan_.realTime ? TheVectorFile().OpenVectorFile() : isRecording;
  if (!hasFile) return FailureOf(TextId::WriteErrorGeneral);
  const bool initialises = AwaitsInitialisation();
  const bool onBar = initialises && plan_.start == SurveyStart::Bar;
  if (initialises && !onBar && !GetControlPoint(ReadSettings(setting::PointName))) {
    return FailureOf(TextId::KnownPointNotFound);
  }

  if (!plan_.realTime) RenewDataCollectionAlarms();
  activity_ = NextActivity();
  if (activity_ == Activity::Initialising) {
    initialisedAfter_.reset();
    UpdateLossOfLockAlarm(false);  // A loss from now on takes another one.
  }
  site_ = ReadSettings(setting::PointName);
  // Taken now, as the user may set off for the next one before this point is stored.
  target_ = plan_.kind == SurveyKind::Stakeout ? PresentTarget() : std::nullopt;
  antennaHeight_ = ReadSettings(setting::AntennaHeight);
  reservedAt_.reset();
  begunAt_ = TheClock().Now();
  begunAtGpsTime_ = loggedAt_ = GetGpsTime();
  // The raw data of a site begin with LOG. Else the present solution tells, unless it is from a late base station.
  hasArrived_ = !plan_.realTime || (SpeedOf(solution) <= kSlowestMotion && TimeOf(solution) >= loggedAt_);
  stoodAt_.reset();
  stepsOff_ = 0;
  if (plan_.kind == SurveyKind::Static) RequestReceiverObiReset();
  TheSurveyState().occupying = activity_ != Activity::Tracing;
  if (plan_.realTime && activity_ == Activity::Tracing) {
    // If there is still no room, or no fix, the user must hear of it again.
    UpdateLoggingMemoryFullAlarm(false);
    UpdateLossOfLockAlarm(false);
    SolutionIntake::Instance().PrepareLine(
        {.begunAt = begunAtGpsTime_, .onMark = IsSiteChosen(), .afterMark = TheSurveyState().siteAfterControlPoint});
    TheSurveyState().autoPointLoggingFlag = true;
  }
  if (activity_ == Activity::Initialising || plan_.OccupiesPoints()) {
    timeOnSite_ = onBar ? kTimeOnBar : std::chrono::seconds(ReadSettings(setting::TimeOnSite));
  }
  if (plan_.kind == SurveyKind::Static) OccupyStaticSite();
  if (!plan_.realTime || activity_ == Activity::Tracing) {
    return TheRawDataRecorder().SetRawDataSite({}, initialises ? plan_.start : SurveyStart::None);
  }

  // The engine finds out by itself that the pole stands. Told so now, it would take the last steps, which a late base
  // has it work through only after the arrival, for cycle slips.
  TheVectorFile().BeginOccupation();
  NoteArrivalAtSite();
  return {};
}

void SurveySession::UpdateSitesOfLine() {
  constexpr std::chrono::minutes kPeriod{1};  // In which a line uses up fewer than are reserved.
  if (activity_ != Activity::Tracing) return;
  if (FollowAutomaticPoints(site_)) reservedAt_.reset();
  const Duration now = TheClock().Now();
  if (reservedAt_ && now < *reservedAt_ + kPeriod) return;
  reservedAt_ = now;
  ReserveSites(SitesRecorded());
  SecureLine();
}

void SurveySession::SecureLine() {
  if (!plan_.realTime) {
    TheRawDataRecorder().SecureRawData();  // If that fails, it goes on elsewhere or sounds the alarm itself.
  } else if (!TheVectorFile().SecureVectorFile()) {
    TheSurveyState().autoPointLoggingFlag = false;
    UpdateLoggingMemoryFullAlarm(true, IsVolumeFull() ? StorageFailure::OutOfSpace : StorageFailure::WriteError);
  }
}

void SurveySession::FollowSolution() {
  const engine::SolutionRecord solution = GetSolutionCopy();
  if (!solution.valid) return;
  const WeekTime now = TimeOf(solution);
  if (std::exchange(followedAt_, now) != now) FollowAntenna(solution);
  if (!plan_.realTime) return;
  if (IsFixed(solution)) lastFixedAt_ = now;
  constexpr double kLongestLapse = 20;  // Seconds. Between two sets of corrections the fix may lapse for a moment.
  if (activity_ == Activity::Tracing) UpdateLossOfLockAlarm(lastFixedAt_ && now - *lastFixedAt_ > kLongestLapse);
}

void SurveySession::FollowAntenna(const engine::SolutionRecord& solution) {
  constexpr double kWalking = 0.5;  // m/s. A pole that is set again is slower.
  constexpr double kStep = 0.5;     // Metres
  const WeekTime now = TimeOf(solution);
  const double speed = SpeedOf(solution);       // Of the way since the solution before
  if (!hasArrived_ && now < loggedAt_) return;  // From a late base station
  const bool isSetUp = now - loggedAt_ > ToSeconds(kSettingUp);
  if (!hasArrived_) {
    const bool rests = speed <= kWalking;
    if (rests && IsFixed(solution)) stoodAt_ = solution.position;
    hasArrived_ = rests || now - loggedAt_ > ToSeconds(kLongestApproach);
  }
  if (!hasArrived_ && timeOnSite_ > kSettingUp) {  // The time on site begins with the last step.
    begunAt_ = TheClock().Now() - FromSeconds(GetGpsTimeDouble() - now);
    begunAtGpsTime_ = now;
    return;
  }
  // After a single step it stands again, but elsewhere. A fix that is corrected moves it without any speed.
  const bool moves = speed > kSlowestMotion || stepsOff_ > 0;
  const bool isElsewhere = moves && IsFixed(solution) && stoodAt_ && Distance(solution.position, *stoodAt_) > kStep;
  const bool isOff = isSetUp && (speed > kWalking || isElsewhere);
  if (IsFixed(solution) && (!isSetUp || !moves)) stoodAt_ = solution.position;
  if (isOff && speed > kSlowestMotion) speedOff_ = speed;
  stepsOff_ = isOff ? stepsOff_ + 1 : 0;
}

bool SurveySession::IsCarriedOff() const {
  // Among trees, or from a base station that seldom sends, a single speed may be wrong. But no point is stored with it.
  return timeOnSite_ > kSettingUp && stepsOff_ > (TimeLeft() == Duration::zero() ? 0 : 1);
}

Result<void> SurveySession::Complete() {
  if (IsCarriedOff()) {
    Interrupt();
    const std::string speed = FormatSpeedField(speedOff_);
    return Failure{
        FormatPattern("%s: %s %s$%s", {site_, Text(TextId::Speed), Trim(speed), Text(TextId::CouldNotBeSaved)})};
  }
  if (!plan_.realTime && !TheRawDataRecorder().SecureRawData()) {
    Interrupt();
    return FailureOf(TextId::WriteErrorGeneral);
  }
  const Result<void> stored = plan_.realTime ? LogPoint() : Result<void>();
  if (activity_ == Activity::Initialising) initialisedAfter_ = sessionsBefore_;
  EndActivity(plan_.realTime ? 0 : 1);
  return stored;
}

Result<void> SurveySession::LogPoint() {
  const engine::SolutionRecord solution = GetSolutionCopy();
  // A receiver that has fallen silent leaves a solution from before the antenna came here.
  if (!solution.valid || !IsOfSite(solution)) return FailureOf(TextId::CannotLogRealTimePosition);
  if (!TheVectorFile().LogVectorPoint(solution, target_)) {
    return FailureOf(IsVolumeFull() ? TextId::WriteErrorNoSpace : TextId::WriteErrorGeneral);
  }
  // Only a fixed position is good enough to initialise on, or to set a base over.
  const VectorPoint point = *TheVectorFile().LastPoint();
  const bool fixed = IsFixed(solution);
  const Result<void> kept = KeepEnteredSite(point.siteId, fixed ? std::optional(point.mark) : std::nullopt);
  if (!kept || fixed || !lastFixedAt_) return kept;
  return Failure{FormatPattern("%s: %s$%s", {point.siteId, GetSolutionTypeLabel(), Text(TextId::LossOfLock)})};
}

/// The office numbers the epochs of a line on from its site ID. In real time the vector file has done the counting.
int SurveySession::SitesRecorded() const {
  if (plan_.realTime) return 0;
  const int epochs = TheRawDataRecorder().EpochCountAtSite();
  if (activity_ == Activity::Tracing) return std::max(epochs, 1);
  return plan_.kind == SurveyKind::Static && epochs > 0 ? 1 : 0;
}

void SurveySession::Interrupt() { EndActivity(SitesRecorded()); }

void SurveySession::EndActivity(int sitesRecorded) {
  if (activity_ == Activity::Travelling) return;
  TheSurveyState().autoPointLoggingFlag = false;
  TheSurveyState().occupying = false;
  UpdateSitesOfLine();
  SecureLine();
  LeaveSite(site_, sitesRecorded);
  elapsedAtEnd_ = Elapsed();
  rangeAtEnd_ = ObservationRange();
  // A static receiver stays where it is, but a later file may be begun elsewhere.
  if (plan_.kind != SurveyKind::Static || !TheRawDataRecorder().IsRecording()) NoteDeparture();
  activity_ = Activity::Travelling;
  timeOnSite_.reset();
}

Result<void> SurveySession::Close() {
  if (std::exchange(closed_, true)) return {};
  Interrupt();
  if (plan_.kind != SurveyKind::Static) TheSurveyState().sitesOccupied.Clear();
  TheSurveyState().checkLossOfLock = false;
  TheSurveyState().sessionOpen = false;
  StopDataCollection();
  const bool isStored = TheVectorFile().SecureVectorFile(), isFull = IsVolumeFull();
  if (!TheVectorFile().CloseVectorFile() || !isStored) {
    return FailureOf(isFull ? TextId::WriteErrorNoSpace : TextId::WriteErrorGeneral);
  }
  return {};
}

}  // namespace plotvista
