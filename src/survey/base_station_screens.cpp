#include "survey/base_station_screens.h"

#include "base/text.h"
#include "core/coords/coordinate_system.h"
#include "forms/position_rows.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "receiver/solution/engine_interface.h"
#include "shell/save_stores.h"
#include "survey/control_point_screens.h"
#include "survey/data_collection.h"
#include "survey/survey_fields.h"
#include "survey/survey_rows.h"

namespace plotvista {
namespace {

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

}  // namespace

BaseStationSetupScreen::BaseStationSetupScreen() : FormScreen(TextId::BaseStationSetup) {
  AddAction(TextId::Start, [this] { Start(); });
  AddSeparator();
  AddMarkRows();
  AddAntennaRows(*this);
  AddWholeNumberRow(*this, TextId::StationId, setting::BaseStationId, 0, setting::BaseStationId.last);
  AddChoice(TextId::Interval, Bind(period_), Seconds({1, 2, 5, 10, 15}));
  AddSeparator();
  AddSiteRows(*this);
  AddSwitch(TextId::UsingBar, Bind(withBar_));
  AddRecordingRows(*this);
}

void BaseStationSetupScreen::AddMarkRows() {
  AddSwitch(TextId::CurrentPosition,
            {[this] { return !mark_; },
             [this](bool current) { mark_ = current ? std::nullopt : std::optional(LastMark()); }});
  AddAction(TextId::ControlPoint, [this] {
    ChooseControlPoint(PointsOffered::WithPosition, [this](const ControlPointRecord& point) {
      TakeSiteFrom(point);
      mark_ = point.mark;
    });
  });
  AddPositionRows(
      *this, {[this] { return mark_.value_or(LastMark()); }, [this](const GeodeticPosition& typed) { mark_ = typed; }},
      TextId::EllipsoidalElevation);
}

void BaseStationSetupScreen::Start() {
  // Also over a known mark: a receiver without a position has no observations to send.
  const std::optional<GeodeticPosition> current = TakeCurrentMark();
  if (!current) return;
  const GeodeticPosition mark = mark_.value_or(*current);
  const std::string site = ReadSettings(setting::PointName);

  TheEngine().Change1002Per(period_);
  TheBaseOutput().StartBaseStationOver(mark);
  // The rovers get their corrections even when there is no room for the raw data.
  if (StartDataCollection()) {
    NoteArrivalAtSite();
    if (withBar_) TheRawDataRecorder().WriteRawDataEvent(Format("%%INB=%s,\r\n", site.c_str()));
  }
  TheDesktop().Add<BaseStationStatusScreen>();
  Destroy();
  Succeeded(KeepEnteredSite(site, mark));
  SaveStoresOrWarn();
}

BaseStationStatusScreen::BaseStationStatusScreen() : FormScreen(TextId::BaseStationStatus) {
  AddStatusPanel(
      {{SiteField(), {TextId::StationId, [] { return std::to_string(ReadSettings(setting::BaseStationId)); }}},
       {{TextId::BaseStationPosition, FormatMarkPosition, FontId::BArial13}},
       {{TextId::EllipsoidalElevation, FormatMarkHeight}, AntennaHeightField()},
       {SatellitesField(), PdopField()},
       {RawFileField()}});
  AddAction(TextId::Close, [this] { Destroy(); });
  AddAction(TextId::Stop, [this] { AskToStop(); });
}

void BaseStationStatusScreen::AskToStop() {
  if (!AskQuestion(TextId::AskCloseCurrentFile, TextId::BaseStation)) return;
  TheBaseOutput().StopBaseCorrectionOutput();
  StopDataCollection();
  Destroy();
}

}  // namespace plotvista
