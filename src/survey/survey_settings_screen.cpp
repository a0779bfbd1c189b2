#include "survey/survey_settings_screen.h"

#include "core/values/units.h"
#include "shell/save_stores.h"
#include "survey/control_point_screens.h"
#include "survey/survey_fields.h"
#include "survey/survey_rows.h"
#include "survey/survey_session_screen.h"

namespace plotvista {
namespace {

/// Seconds. At least one solution must fall into an occupation.
constexpr int kShortestTimeOnSite = 2;
constexpr int kLongestTimeOnSite = 3600;
constexpr int kLongestInterval = 999;

Options KindOptions(bool realTime) {
  Options options;
  for (const SurveyKindNames& names : SurveyKindsOf(realTime)) options.emplace_back(names.name, names.kind);
  return options;
}

void AddNextSiteRows(FormScreen& form, const SurveyPlan& plan) {
  AddSiteRows(form);
  if (plan.start == SurveyStart::KnownPoint) {
    form.AddAction(TextId::KnownPoint, [] { ChooseControlPoint(PointsOffered::All, TakeSiteFrom); });
  }
  AddAntennaRows(form);
  if (plan.OccupiesPoints() || plan.start == SurveyStart::KnownPoint) {
    AddWholeNumberRow(form, TextId::TimeOnSiteSeconds, setting::TimeOnSite, kShortestTimeOnSite, kLongestTimeOnSite);
  }
}

void AddAutomaticPointRows(FormScreen& form) {
  form.AddChoice(TextId::IntervalType, Bind(setting::LogIntervalKind, [&form] { form.Rebuild(); }),
                 InOrder({TextId::ByTime, TextId::ByDistance}));
  const bool byTime = ReadSettings(setting::LogIntervalKind) == LogIntervalKind::Time;
  const std::string lengthUnit(1, UnitsOf(ReadSettings(setting::DistanceUnit)).small.glyph);
  const Setting<int>& interval = byTime ? setting::LogIntervalTime : setting::LogIntervalDistance;
  AddWholeNumberRow(form, WithUnit(TextId::Interval, byTime ? Text(TextId::UnitSec) : lengthUnit), interval, 1,
                    std::max(kLongestInterval, ReadSettings(interval)));
}

}  // namespace

SurveySettingsScreen::SurveySettingsScreen() : FormScreen(TextId::SurveySettings) {
  SetRows([this] { AddRows(); });
}

void SurveySettingsScreen::AddRows() {
  const SurveyPlan plan = ReadSurveyPlan();
  const auto rebuild = [this] { Rebuild(); };
  AddAction(
      TextId::Start, [this] { Start(); }, plan.realTime ? TextId::RealTime : TextId::PostProcessing);
  AddSeparator();
  AddChoice<SurveyKind>(TextId::SurveyMode, {[plan] { return plan.kind; }, Bind(setting::SurveyKind, rebuild).set},
                        KindOptions(plan.realTime));
  if (plan.NeedsUnbrokenLock()) {
    AddChoice<int>(TextId::InitMode,
                   {[plan] { return static_cast<int>(plan.start); }, Bind(setting::SurveyOption, rebuild).set},
                   {{TextId::NoneInBrackets, SurveyStart::None},
                    {TextId::Bar, SurveyStart::Bar},
                    {TextId::Known, SurveyStart::KnownPoint}});
  }
  AddNextSiteRows(*this, plan);
  if (plan.realTime && plan.kind == SurveyKind::Kinematic) AddAutomaticPointRows(*this);
  AddRecordingRows(*this);
  AddAction(TextId::ControlPoints, [] { TheDesktop().Add<ControlPointsScreen>(); });
}

void SurveySettingsScreen::Start() {
  // Before the first position the clock, which names the files and times their notes, may be wrong.
  if (!RequireSurveyPosition()) return;
  const SurveyPlan plan = ReadSurveyPlan();
  if (!SurveySession::OpenFiles(plan)) return ShowError(TextId::WriteErrorGeneral);
  site_.Keep();
  TheDesktop().Add<SurveySessionScreen>(plan);
  Destroy();
  SaveStoresOrWarn();
}

void OpenNextSiteSettings(const SurveyPlan& plan) {
  AddNextSiteRows(TheDesktop().Add<FormScreen>(TextId::SurveySettings), plan);
}

}  // namespace plotvista
