#include "survey/base_station_screens.h"

#include <cmath>
#include <utility>

#include "base/text.h"
#include "core/alarms/alarm_monitor.h"
#include "core/coords/coordinate_system.h"
#include "forms/position_rows.h"
#include "platform/serial/refused_ports.h"
#include "platform/time/sleep_watch.h"
#include "receiver/ports/data_port_table.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "receiver/solution/engine_interface.h"
#include "shell/save_stores.h"
#include "survey/control_point_screens.h"
#include "survey/data_collection.h"
#include "survey/survey_fields.h"
#include "survey/survey_rows.h"
#include "surveydata/antenna.h"
#include "texts/format_text.h"

namespace plotvista {
namespace {

constexpr PartsOfPosition kWhole{.place = true, .elevation = true};

std::optional<GeodeticPosition> ShownMark() {
  const std::optional<GeodeticPosition> mark = TheBaseOutput().Mark();
  return mark ? std::optional(ToDisplayDatum(*mark)) : std::nullopt;
}

std::string FormatMarkPosition() {
  const std::optional<GeodeticPosition> mark = ShownMark();
  return mark ? FormatOnOneLine(mark->latLon) : std::string(kNoValue);
}

std::string FormatMarkHeight() {
  const std::optional<GeodeticPosition> mark = ShownMark();
  return FormatSurveyLength(mark ? std::optional<double>(mark->height) : std::nullopt);
}

/// Rovers get nothing while a file has the port.
std::string FormatSendingPort() {
  const std::shared_ptr<DataPort> port = TheDataPorts().LinkPort();
  return port && port->IsConnected() && !port->CarriesFile() ? port->Name() : std::string(kNoValue);
}

/// The same coordinates typed again differ by what the list has rounded off.
bool IsAt(const ControlPointRecord& point, const GeodeticPosition& mark) {
  constexpr double kRounding = 0.0001;  // Metres. Less than a digit that can be typed.
  return point.mark && MetresBetween(*point.mark, mark) < kRounding;
}

/// Asks also while the list cannot be read, as the point may be in it.
bool ConfirmMove(const std::string& site, const GeodeticPosition& mark) {
  const Result<std::optional<ControlPointRecord>> point = FindControlPoint(site);
  const bool isMove = !point || (*point && (*point)->mark && !IsAt(**point, mark));
  return !isMove || ConfirmReplacing(site);
}

/// As a control point, over which the form stands again after a restart of the program.
Result<void> KeepMark(const std::string& site, const GeodeticPosition& mark) {
  TheSurveyState().newSiteEntered = false;
  const Result<std::optional<ControlPointRecord>> known = FindControlPoint(site);
  if (!known) return known.Error();
  ControlPointRecord point =
      known->value_or(ControlPointRecord{site.c_str(), ReadSettings(setting::SiteDescription).c_str(), std::nullopt});
  if (IsAt(point, mark)) return {};
  point.mark = mark;
  return StoreControlPoint(point);
}

}  // namespace

BaseStationSetupScreen::BaseStationSetupScreen() : FormScreen(TextId::BaseStationSetup) {
  const std::string site = ReadSettings(setting::PointName);
  if (plan_.typedAt != site) LeaveSite();  // A survey may have given the settings another one.
  StandOver(GetControlPoint(site).value_or(ControlPointRecord{site.c_str(), "", std::nullopt}));
  AddAction(TextId::Start, [this] { Start(); });
  AddSeparator();
  AddMarkRows();
  AddAntennaRows(*this);
  AddWholeNumberRow(*this, TextId::StationId, setting::BaseStationId, 0, setting::BaseStationId.last);
  AddChoice(TextId::Interval, Bind(plan_.period), Seconds({1, 2, 5, 10, 15}));
  AddSeparator();
  AddSiteRows(*this, [this](const ControlPointRecord& point) {
    LeaveSite();
    StandOver(point);
  });
  AddSwitch(TextId::UsingBar, Bind(withBar_));
  AddRecordingRows(*this);
}

void BaseStationSetupScreen::AddMarkRows() {
  AddSwitch(TextId::CurrentPosition, {[this] { return !plan_.mark; },
                                      [this](bool current) {
                                        plan_.mark = current ? std::nullopt : std::optional(LastMark());
                                        plan_.ofFix = kWhole;
                                        plan_.notFixed = plan_.ofSite = {};
                                        plan_.site.clear();
                                      }});
  AddAction(TextId::ControlPoint, [this] {
    ChooseControlPoint(PointsOffered::WithPosition, [this](const ControlPointRecord& point) {
      TakeSiteFrom(point);
      StandOver(point);
    });
  });
  const auto moveTo = [this](const GeodeticPosition& mark) {
    if (plan_.mark) plan_.mark = mark;
  };
  AddPositionRows(*this, {[this] { return Mark(); }, moveTo}, TextId::EllipsoidalElevation,
                  [this](PartsOfPosition typed) { PrepareTyping(typed); });
}

GeodeticPosition BaseStationSetupScreen::Mark() const {
  return plan_.mark ? WithPartsOfFix(*plan_.mark, plan_.ofFix) : LastMark();
}

void BaseStationSetupScreen::PrepareTyping(PartsOfPosition typed) {
  if (!plan_.mark) {
    plan_.mark = LastMark();
    plan_.ofFix = kWhole;
  } else if (!plan_.site.empty()) {
    plan_.ofSite = kWhole;
  }
  plan_.site.clear();
  plan_.typedAt = ReadSettings(setting::PointName);
  for (PartsOfPosition* const rest : {&plan_.ofFix, &plan_.notFixed, &plan_.ofSite}) rest->Remove(typed);
}

/// Another point has what was typed, and the rest from the current position.
void BaseStationSetupScreen::LeaveSite() {
  plan_.notFixed.Remove(plan_.ofSite);
  plan_.ofFix.Add(std::exchange(plan_.ofSite, {}));
}

/// A point without a position takes a typed one, but not that of another point.
void BaseStationSetupScreen::StandOver(const ControlPointRecord& point) {
  if (!point.mark && plan_.mark && (plan_.site.empty() || plan_.site == point.id)) return;
  plan_.mark = point.mark;
  plan_.ofFix = plan_.notFixed = plan_.ofSite = {};
  plan_.site = point.id.c_str();
}

/// Rovers would take the current position for the point's own.
bool BaseStationSetupScreen::ConfirmLackOfMark() {
  const std::string site = ReadSettings(setting::PointName);
  if (plan_.mark || plan_.site != site) return true;
  const Result<std::optional<ControlPointRecord>> point = FindControlPoint(site);
  if (point && !*point) return true;
  if (point) StandOver(**point);  // It may not have been readable when the form opened.
  if (plan_.mark) return true;
  const std::string lack =
      FormatPattern("%s %s$%s:$%s", {Text(TextId::ControlPoint), site, Text(TextId::Position), Text(TextId::Unknown)});
  return ShowMultiLinePopup(lack, TextId::Warning, {TextId::Cancel, TextId::CurrentPosition}) == 1;
}

void BaseStationSetupScreen::Start() {
  // Also over a known mark: a receiver without a position has no observations to send.
  const Duration asleep = TheClock().TimeAsleep();
  const std::optional<GeodeticPosition> current = TakeCurrentMark();
  if (!current) return;
  const std::shared_ptr<DataPort> port = TheDataPorts().LinkPort();
  if (!port || !port->IsConnected()) {
    return ShowError(TextId::CannotOpenComPort, RefusalOfPort(port ? port->Name() : kLinkPortName));
  }
  if (!ConfirmLackOfMark()) return;
  const GeodeticPosition mark = Mark();
  const bool isFixed = IsPositionFixed();  // A fix that comes while a question is open makes the mark no better.
  constexpr double kPlausible = 30;        // Metres. Farther off, it is a slip of the keys, or the mark of another day.
  if (!ConfirmDistance(mark, *current, kPlausible)) return;
  const std::string site = ReadSettings(setting::PointName);
  const bool isKnown = plan_.mark.has_value();
  if (isKnown && !ConfirmMove(site, mark)) return;
  if (isKnown && !isFixed) plan_.notFixed.Add(plan_.ofFix);
  const bool isSurveyed = isKnown ? !plan_.notFixed.Any() : isFixed;
  const bool keepsMark = (isKnown || IsNewSite(site)) && ConfirmFixAsControlPoint(isSurveyed);
  if (HasSleptSince(asleep)) return;  // The antenna may have been carried off with a question open.

  if (isKnown) plan_.mark = mark;
  plan_.ofFix = {};
  plan_.site = site;
  TheEngine().Change1002Per(plan_.period);
  TheBaseOutput().StartBaseStationOver(mark);
  StartDataCollection();  // The rovers get their corrections even when there is no room for the raw data.
  RenewDataCollectionAlarms();
  NoteArrivalAtSite();
  if (withBar_) TheRawDataRecorder().WriteRawDataEvent(Format("%%INB=%s,\r\n", site.c_str()));
  site_.Keep();
  TheDesktop().Add<BaseStationStatusScreen>();
  Destroy();
  Succeeded(isKnown && keepsMark ? KeepMark(site, mark)
                                 : KeepEnteredSite(site, keepsMark ? std::optional(mark) : std::nullopt));
  SaveStoresOrWarn();
}

void StopBaseStation() {
  TheBaseOutput().StopBaseCorrectionOutput();
  StopDataCollection();
}

BaseStationStatusScreen::BaseStationStatusScreen() : FormScreen(TextId::BaseStationStatus) {
  AddStatusPanel(
      {{SiteField(), {TextId::StationId, [] { return std::to_string(ReadSettings(setting::BaseStationId)); }}},
       {{TextId::BaseStationPosition, FormatMarkPosition, FontId::BArial13}},
       {{TextId::EllipsoidalElevation, FormatMarkHeight}, AntennaHeightField()},
       {SatellitesField(), PdopField()},
       {RawFileField(), {TextId::Port, FormatSendingPort}}});
  AddAction(TextId::Close, [this] { Destroy(); });
  AddAction(TextId::Stop, [this] { AskToStop(); });
}

bool BaseStationStatusScreen::OnKey(Key key) {
  if (key != Key::Survey) return FormScreen::OnKey(key);
  if (!TheRawDataRecorder().IsRecording()) StartDataCollection();
  return true;
}

void BaseStationStatusScreen::AskToStop() {
  if (!AskQuestion(TextId::AskCloseCurrentFile, TextId::BaseStation)) return;
  StopBaseStation();
  Destroy();
}

}  // namespace plotvista
