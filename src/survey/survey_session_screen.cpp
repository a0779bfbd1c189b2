#include "survey/survey_session_screen.h"

#include "base/text.h"
#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/navigate/nearest.h"
#include "core/store/waypoint_store.h"
#include "core/values/lengths.h"
#include "platform/beeper.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/solution_intake.h"
#include "shell/menu/context_menu.h"
#include "shell/save_stores.h"
#include "survey/stakeout_screen.h"
#include "survey/survey_fields.h"
#include "survey/survey_settings_screen.h"

namespace plotvista {
namespace {

using Activity = SurveySession::Activity;

constexpr std::chrono::milliseconds kWatchPeriod{500};

void ShowFailure(const Result<void>& result) {
  if (!result) ShowError(result.Error().message);
}

/// The nearest first, or by name while there is no position.
std::vector<int> WaypointsToChooseFrom() {
  const std::vector<int> nearest = SortWaypointsByDistanceFromFix();
  return nearest.empty() ? GetSortedWaypointList() : nearest;
}

std::string TargetName() {
  const std::optional<int> slot = GetTargetWaypoint();
  return slot ? GetWaypointDisplayName(*slot) : std::string(kNoValue);
}

/// "0007 Fixed": the last point stored, and how good it is.
std::string FormatLastPoint() {
  const std::optional<VectorPoint> last = TheVectorFile().LastPoint();
  if (!last) return std::string(kNoValue);
  return last->siteId + ' ' + std::string(LabelOf(last->solution.posSolIndicator));
}

/// "Log (7)" over it: how many the file holds.
std::string CaptionOfLastPoint() {
  return std::string(Text(TextId::Log)).append(Format(" (%d)", TheVectorFile().RecordCount()));
}

std::string InDistanceUnit(double metres) {
  return FormatDistance(static_cast<float>(metres), ReadSettings(setting::DistanceUnit));
}

}  // namespace

SurveySessionScreen::SurveySessionScreen(const SurveyPlan& plan) : FormScreen(TitleOf(plan)), session_(plan) {
  AddStatusPanel(plan.realTime ? RealTimeStatus() : RecordingStatus());
  AddCommands();
  if (plan.kind == SurveyKind::Static) Post([this] { Log(); });
  Watch();
}

std::vector<StatusRow> SurveySessionScreen::RealTimeStatus() const {
  return {{SiteField(), ProgressField()},
          SolutionFields(),
          AccuracyFields(),
          {BaselineField(), AntennaField()},
          {{TextId::FileName, [] { return TheVectorFile().FileName().value_or(""); }},
           {CaptionOfLastPoint, FormatLastPoint, FontId::BArial13}}};
}

std::vector<StatusRow> SurveySessionScreen::RecordingStatus() const {
  return {{SiteField(), ProgressField()},
          {SatellitesField(), PdopField(), InitialisationField()},
          {ElapsedField(), AntennaField()},
          {RawFileField()}};
}

StatusField SurveySessionScreen::AntennaField() const {
  return {TextId::AntennaHeight, [this] { return FormatSurveyLength(session_.AntennaHeight()); }};
}

StatusField SurveySessionScreen::ElapsedField() const {
  return {TextId::Elapsed, [this] { return FormatTimeSpan(session_.Elapsed()); }};
}

/// What tells the surveyor when to move on.
StatusField SurveySessionScreen::ProgressField() const {
  const SurveyPlan& plan = session_.Plan();
  if (plan.kind == SurveyKind::Static) {
    return {TextId::ObsRange, [this] { return InDistanceUnit(session_.ObservationRange()); }};
  }
  if (!plan.realTime || plan.OccupiesPoints()) {
    return {TextId::Remain, [this] { return FormatTimeSpan(session_.TimeLeft()); }};
  }
  if (ReadSettings(setting::LogIntervalKind) == LogIntervalKind::Time) return ElapsedField();
  return {TextId::Distance, [] { return InDistanceUnit(GetTravelledDistance()); }};
}

void SurveySessionScreen::AddCommands() {
  const SurveyKind kind = session_.Plan().kind;
  if (kind == SurveyKind::Stakeout) {
    AddAction(
        TextId::StakeoutTo, [this] { ChooseTarget(); }, TargetName);
  }
  if (kind != SurveyKind::Static) {
    AddAction([this] { return Text(LogCommand()); }, [this] { Log(); },
              [this] { return IsTravelling() ? std::string_view() : Text(TextId::Logging); });
    AddAction(TextId::SurveySettings, [this] {
      // What is being logged keeps the site and the antenna height that it began with.
      if (IsTravelling()) OpenNextSiteSettings(session_.Plan());
    });
  }
  AddAction(TextId::Done, [this] { AskToEnd(); });
}

TextId SurveySessionScreen::LogCommand() const {
  if (IsTravelling()) return session_.AwaitsInitialisation() ? TextId::Initialize : TextId::Log;
  return session_.Doing() == Activity::Tracing ? TextId::Pause : TextId::Cancel;
}

void SurveySessionScreen::Log() {
  if (!IsTravelling()) return session_.Interrupt();
  const Result<void> begun = session_.Begin();
  CheckActivity();
  ShowFailure(begun);
}

/// By a timer, since a screen gets no refreshes while a page or an alarm covers it.
void SurveySessionScreen::Watch() {
  SetTimer(kWatchPeriod, [this] { Watch(); });
  CheckActivity();
}

void SurveySessionScreen::CheckActivity() {
  if (!session_.IsLogging()) session_.Interrupt();
  session_.UpdateSitesOfLine();
  session_.FollowSolution();
  const bool isOver = session_.TimeLeft() == Duration::zero() || session_.IsCarriedOff();
  const Result<void> completed = isOver ? session_.Complete() : Result<void>();
  if (isOver && completed && BeepsForAlarms(ReadSettings(setting::BeeperMode))) Beep();
  ShowFailure(completed);
}

void SurveySessionScreen::ChooseTarget() {
  if (!IsTravelling()) return;
  Options waypoints;
  for (const int slot : WaypointsToChooseFrom()) waypoints.emplace_back(GetWaypointDisplayName(slot), slot);
  const std::optional<int> present = GetTargetWaypoint();
  if (present >= kUserWaypointCount) waypoints.emplace_back(TargetName(), *present);
  if (waypoints.empty()) return ShowError(TextId::NoWaypointsOrRoutes);

  TheDesktop().Add<ChoiceList>(TextId::StakeoutTo, waypoints, present.value_or(waypoints.front().id), [this](int slot) {
    // Not left to a route or a track-back, which would go on to its next point on arrival.
    const std::optional<NavigationLeg> goTo = GetGoToLeg();
    const bool isUnderWay = goTo && goTo->to.slot == slot;
    if (!isUnderWay && !GoToWaypoint(slot)) return ShowError(TextId::PositionFixNotComputed);
    OpenStakeoutCompass([this] { Log(); }, AutoSwitch::On);
  });
}

void SurveySessionScreen::AskToEnd() {
  // A point is stored at its end alone. Who does not want it cancels it first.
  if (session_.IsPointDue()) {
    return ShowMessage(TextId::PleaseWait, TextId::Attention, kUntilDismissed,
                       [this] { return !session_.IsPointDue(); });
  }
  if (!AskQuestion(TextId::AskCloseCurrentFile, TextId::Survey)) return;
  const Result<void> closed = session_.Close();
  // The next site ID and the session letters must outlast a flat battery.
  SaveStoresOrWarn();
  ShowFailure(closed);
  Destroy();
}

bool SurveySessionScreen::OnKey(Key key) {
  switch (key) {
    case Key::Escape: AskToEnd(); return true;
    case Key::NextPage: OpenStartPage(); return true;
    case Key::Menu: OpenContextMenu(ScreenKind::Other); return true;
    case Key::Mark: TheShell().Run(CommandId::MarkCurrentFix); return true;
    case Key::Survey:
      // The key also leads back here, so one press too many must not cancel anything.
      if (IsTravelling()) Log();
      return true;
    default: return IsFunctionKey(key) || FormScreen::OnKey(key);
  }
}

/// Whoever has ended the program by hand has been asked about what cannot be stored.
void SurveySessionScreen::OnDestroy() { std::ignore = session_.Close(); }

}  // namespace plotvista
