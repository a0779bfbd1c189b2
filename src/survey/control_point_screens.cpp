#include "survey/control_point_screens.h"

#include <cmath>

#include "core/coords/coordinate_system.h"
#include "core/geodesy/ellipsoid.h"
#include "core/store/fix_store.h"
#include "core/store/status_word.h"
#include "core/values/lengths.h"
#include "forms/position_rows.h"
#include "platform/time/sleep_watch.h"
#include "receiver/solution/solution_intake.h"
#include "shell/screens/unsaved_changes.h"
#include "survey/survey_fields.h"
#include "survey/survey_rows.h"
#include "surveydata/antenna.h"
#include "surveydata/site_descriptions.h"
#include "surveydata/site_id.h"
#include "surveydata/survey_state.h"

namespace plotvista {
namespace {

bool IsPositionMeasured() { return !HasStatus(Status::SimulatorRunning) && HasStatus(Status::PositionAvailable); }

std::string FormatWay(double metres) {
  constexpr double kFar = 100;  // From here on, whole metres or kilometres say enough.
  return metres < kFar ? FormatSurveyLength(metres)
                       : FormatDistance(static_cast<float>(metres), ReadSettings(setting::DistanceUnit));
}

/// About the current position. By the time of the answer, the machine may have slept and been carried off.
bool AskOnTheSpot(const KitText& text) {
  const Duration asleep = TheClock().TimeAsleep();
  if (!AskQuestion(text, TextId::Warning)) return false;
  if (!HasSleptSince(asleep)) return true;
  ShowError(TextId::StoppedBySleep);
  return false;
}

class ControlPointScreen : public FormScreen, public UnsavedChanges {
 public:
  explicit ControlPointScreen(const ControlPointRecord& point)
      : FormScreen(std::string(Text(TextId::ControlPoint)).append(" ").append(point.id.c_str())),
        point_(point),
        shownMark_(point.mark) {
    SetRows([this] { AddRows(); });
  }

  bool OnKey(Key key) override {
    const bool leaves = key == Key::Escape || IsFunctionKey(key);
    return (leaves && !ConfirmLeaving()) || FormScreen::OnKey(key);
  }

  bool ConfirmLeaving() override {
    if (!IsElevationDue()) return true;
    const GeodeticPosition mark = ShownMark();
    if (!ConfirmElevation(mark)) return false;  // It can still be typed.
    MoveTo(mark);
    return true;
  }

 private:
  void AddRows() {
    AddText(TextId::Description,
            {[this] { return std::string(point_.description.c_str()); },
             [this](const std::string& text) {
               Store({point_.id, text.c_str(), point_.mark});
             }},
            kLongestSiteDescription);
    if (shownMark_) {
      AddPositionRows(*this,
                      {[this] { return ShownMark(); }, [this](const GeodeticPosition& mark) { TakeEntry(mark); }},
                      TextId::EllipsoidalElevation, [this](PartsOfPosition typed) { ofFix_.Remove(typed); });
    } else {
      AddAction(TextId::EnterCoordinates, [this] {
        ofFix_ = {.place = true, .elevation = true};
        shownMark_ = LastMark();
        Rebuild();
      });
    }
    AddAction(TextId::CurrentPosition, [this] { MoveToCurrentPosition(); });
    AddSeparator();
    AddAction(TextId::Delete, [this] { Delete(); });
  }

  void Store(const ControlPointRecord& changed) {
    if (Succeeded(StoreControlPoint(changed))) point_ = changed;
  }

  void MoveTo(const GeodeticPosition& mark) {
    Store({point_.id, point_.description, mark});
    if (!point_.mark) return;
    shownMark_ = point_.mark;
    ofFix_ = {};
  }

  GeodeticPosition ShownMark() const { return WithPartsOfFix(*shownMark_, ofFix_); }

  /// It is typed after the place.
  bool IsElevationDue() const { return ofFix_.elevation && !ofFix_.place; }

  /// A fix has it only for the ground that it stands on.
  static bool ConfirmElevation(const GeodeticPosition& mark) {
    constexpr double kSameGround = 1;  // Metres.
    const double metres = MetresBetween(mark, LastMark());
    if (IsPositionFixed() && metres <= kSameGround) return true;
    const std::string elevation = FormatSurveyLength(ToDisplayDatum(mark).height);
    return AskOnTheSpot(FormatText(TextId::AskElevationOfFix, elevation, GetSolutionTypeLabel(), FormatWay(metres)));
  }

  /// To leave the place that is offered is to choose the current position.
  void TakeEntry(const GeodeticPosition& mark) {
    shownMark_ = mark;
    if (ofFix_.place && !(RequireSurveyPosition() && ConfirmFixAsControlPoint())) return;
    if (!IsElevationDue()) MoveTo(mark);
  }

  void MoveToCurrentPosition() {
    if (point_.mark && !ConfirmReplacing(point_.id)) return;
    const std::optional<GeodeticPosition> mark = TakeCurrentMark();
    if (mark && ConfirmFixAsControlPoint()) MoveTo(*mark);
    if (!IsDestroyed()) Rebuild();
  }

  void Delete() {
    if (!AskQuestion(FormatText(TextId::AskDelete, point_.id.c_str()), TextId::Warning)) return;
    if (Succeeded(DeleteControlPoint(point_.id))) Destroy();
  }

  ControlPointRecord point_;
  std::optional<GeodeticPosition> shownMark_;  ///< The point's, or one that is being typed.
  PartsOfPosition ofFix_;                      ///< What of it is the current position's, until it is typed.
};

void OpenOrCreatePoint(const std::string& text) {
  if (const Refusal refusal = RefuseId(text)) return ShowError(*refusal);
  const Result<TypedSite> site = FindTypedSite(text);
  if (!site) return ShowError(site.Error().message);
  const ControlPointRecord& point = site->point;
  // "C1" and "C10" are the same ID.
  if (!site->isNew && !AskQuestion(FormatText(TextId::AskPointExists, point.id.c_str()), TextId::Warning)) return;
  if (Succeeded(StoreControlPoint(point))) TheDesktop().Add<ControlPointScreen>(point);
}

}  // namespace

ControlPointsScreen::ControlPointsScreen() : FormScreen(TextId::ControlPoints) {
  SetRows([this] {
    AddAction(TextId::New,
              [] { TheDesktop().Add<TextEntryPopup>(TextId::SurveySiteId, kSiteIdLength, "", OpenOrCreatePoint); });
    AddSeparator();
    for (const ControlPointRecord& point : GetControlPoints()) {
      AddAction(
          point.id.c_str(), [point] { TheDesktop().Add<ControlPointScreen>(point); }, point.description.c_str());
    }
  });
}

void ChooseControlPoint(PointsOffered offered, std::function<void(const ControlPointRecord&)> onChoose) {
  std::vector<ControlPointRecord> points = GetControlPoints();
  if (offered == PointsOffered::WithPosition) std::erase_if(points, [](const auto& point) { return !point.mark; });
  if (points.empty()) return ShowError(TextId::KnownPointNotFound);

  auto& list = TheDesktop().Add<FormScreen>(TextId::SelectPoint);
  for (const ControlPointRecord& point : points) {
    const auto choose = [&list, point, onChoose] {
      list.Destroy();
      onChoose(point);
    };
    list.AddAction(point.id.c_str(), choose, point.description.c_str());
  }
}

bool RequireSurveyPosition() {
  if (IsPositionMeasured()) return true;
  ShowError(HasStatus(Status::SimulatorRunning) ? TextId::SimulateActivated : TextId::PositionFixNotComputed);
  return false;
}

std::optional<GeodeticPosition> TakeCurrentMark() {
  return RequireSurveyPosition() ? std::optional(LastMark()) : std::nullopt;
}

double MetresBetween(const GeodeticPosition& from, const GeodeticPosition& to) {
  const Ecef way = GeodeticToEcef(from) - GeodeticToEcef(to);
  return std::hypot(way.x, way.y, way.z);
}

bool ConfirmReplacing(std::string_view id) {
  return AskOnTheSpot(FormatPattern("%s$%s%s", {Text(TextId::ControlPoint), id, Text(TextId::AskReplaceExisting)}));
}

bool ConfirmDistance(const GeodeticPosition& position, const GeodeticPosition& fix, double plausible) {
  const double metres = MetresBetween(position, fix);
  return metres <= plausible || AskQuestion(FormatText(TextId::AskFarFromFix, FormatWay(metres)), TextId::Warning);
}

bool IsPositionFixed() {
  return IsPositionMeasured() && GetSolutionCopy().posSolIndicator == engine::SolutionIndicator::RtkFixed;
}

bool ConfirmFixAsControlPoint(bool isFixed) { return isFixed || AskOnTheSpot(TextId::AskStoreUncorrected); }

GeodeticPosition LastMark() { return GroundBelow(GetCurrentFix().value_or(FixRecord())); }

GeodeticPosition WithPartsOfFix(const GeodeticPosition& mark, PartsOfPosition parts) {
  if (!parts.Any()) return mark;
  if (parts.place && parts.elevation) return LastMark();
  const GeodeticPosition fix = ToDisplayDatum(LastMark());
  const GeodeticPosition shown = ToDisplayDatum(mark);
  return FromDisplayDatum({parts.place ? fix.latLon : shown.latLon, parts.elevation ? fix.height : shown.height});
}

bool IsNewSite(std::string_view id) { return TheSurveyState().newSiteEntered && !GetControlPoint(id); }

Result<void> KeepEnteredSite(std::string_view id, const std::optional<GeodeticPosition>& mark) {
  if (!TheSurveyState().newSiteEntered.exchange(false)) return {};
  return AddControlPoint({id, ReadSettings(setting::SiteDescription).c_str(), mark});
}

}  // namespace plotvista
