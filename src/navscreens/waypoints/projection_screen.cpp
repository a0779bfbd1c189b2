#include "navscreens/waypoints/projection_screen.h"

#include "base/angles.h"
#include "core/editing/waypoint_editing.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "core/text/number_parse.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "core/values/units.h"
#include "navscreens/waypoints/location_input.h"
#include "navscreens/waypoints/waypoint_finder.h"
#include "navscreens/waypoints/waypoint_screen.h"
#include "surveydata/antenna.h"

namespace plotvista {
namespace {

constexpr Rect kStartArea{95, 26, 230, 53};
constexpr Rect kDistanceArea{95, 59, 230, 86};
constexpr Rect kBearingArea{95, 92, 230, 119};
constexpr Rect kPrimaryArea{9, 144, 230, 198};
constexpr Rect kSecondaryArea{9, 222, 230, 276};
constexpr Rect kSaveButton{63, 284, 175, 314};
constexpr TextStyle kCaptionStyle{.font = theme::kBodyFont};

// The fields' entry masks. Each ends in the unit's sign, which cannot be typed over.
constexpr std::string_view kDistanceMask = "nnnnsnns";
constexpr std::string_view kDegreesMask = "jnnsnns";
constexpr std::string_view kMilsMask = "gnnnsnns";

constexpr std::string_view kNameBase = "PRJ";
constexpr std::string_view kMessage = "Waypoint Projection";

constexpr Rect CaptionBeside(Rect field) { return {7, field.top, field.left - 1, field.bottom}; }
constexpr Rect CaptionAbove(Rect field) { return {7, field.top - 18, field.right, field.top - 1}; }

bool UsesMils() { return ReadSettings(setting::AngleUnit) == AngleUnit::Mils; }

/// Metres, in the unit that the text ends with.
double ParseDistance(std::string_view text) {
  const DistanceUnits& units = UnitsOf(ReadSettings(setting::DistanceUnit));
  return double{ParseDecimalText(text)} / (text.ends_with(units.small.glyph) ? units.small : units.large).perMetre;
}

/// The direction that shows as 0, in radians from true north.
double ReferenceNorth(LatLon at) {
  return ReadSettings(setting::NorthReference) == NorthReference::Magnetic ? GetMagneticVariation(at) : 0;
}

/// Radians from true north.
double ParseBearing(std::string_view text, LatLon from) {
  const double typed = ParseLeadingNumber(text);
  return (UsesMils() ? typed * kTwoPi / kMilsPerTurn : ToRadians(typed)) + ReferenceNorth(from);
}

}  // namespace

WaypointProjectionScreen::WaypointProjectionScreen() : TitledDialog(TextId::MenuProjection) {
  Add<KitLabel>(CaptionBeside(kStartArea), TextId::From, kCaptionStyle);
  startName_ = &Add<KitLabel>(kStartArea, KitText(),
                              TextStyle{.font = FontId::BArial15, .align = Align::Centre, .multiline = true});
  startName_->SetFrame(Frame::Thin);
  startName_->SetFocusable(true);
  AddLegFields();
  AddLocation(PositionDisplay::Primary, TextId::Primary, kPrimaryArea);
  AddLocation(PositionDisplay::Secondary, TextId::Secondary, kSecondaryArea);
  Add<KitTextButton>(kSaveButton, TextId::Save, [this] { Save(); });

  if (const std::optional<FixRecord> fix = GetCurrentFix()) {
    SetStart(TextId::Position, GroundBelow(*fix));
  } else {
    SetStart({}, PendingWaypoint::AtDefaultPosition().position);
  }
}

void WaypointProjectionScreen::AddLegFields() {
  const auto add = [this](TextId caption, Rect area) {
    Add<KitLabel>(CaptionBeside(area), caption, kCaptionStyle);
    SipTextField* const field = &Add<SipTextField>(area, EntryField{});
    field->onEditEnd = [this, field](bool kept) {
      if (!kept) return;
      if (field->HasChanged()) TakeLeg(*field);
      if (field->HasFocus()) MoveFocus(1);
    };
    return field;
  };
  distance_ = add(TextId::Distance, kDistanceArea);
  bearing_ = add(TextId::Bearing, kBearingArea);
}

void WaypointProjectionScreen::AddLocation(PositionDisplay display, TextId caption, Rect area) {
  Add<KitLabel>(CaptionAbove(area), std::string(Text(caption)).append(" ").append(Text(TextId::CoordSystem)),
                kCaptionStyle);
  LocationInput* const input = &Add<LocationInput>(area, LatLon{}, display);
  input->onEntered = [this, input, display] {
    const GeodeticPosition shown = ToDisplayDatum(result_, display);
    if (input->Position() == shown.latLon) return;
    result_.latLon = FromDisplayDatum({input->Position(), shown.height}, display).latLon;
    const RouteLeg leg = ComputeDistanceBearing(start_.latLon, result_.latLon);
    distanceMetres_ = leg.length;
    if (leg.length > 0) trueBearing_ = leg.initialCourse;
    UpdateTexts();
  };
  locations_[static_cast<std::size_t>(display)] = input;
}

void WaypointProjectionScreen::SetStart(KitText name, const GeodeticPosition& start) {
  startName_->SetText(std::move(name));
  start_ = result_ = start;
  distanceMetres_ = 0;
  trueBearing_ = ReferenceNorth(start.latLon);
  UpdateTexts();
}

void WaypointProjectionScreen::TakeLeg(const SipTextField& edited) {
  if (&edited == distance_) {
    distanceMetres_ = ParseDistance(distance_->GetText());
  } else {
    trueBearing_ = ParseBearing(bearing_->GetText(), start_.latLon);
  }
  result_.latLon = distanceMetres_ > 0 ? ProjectPosition(start_.latLon, distanceMetres_, trueBearing_) : start_.latLon;
  UpdateTexts();
}

void WaypointProjectionScreen::UpdateTexts() {
  distance_->SetText({FormatProjectionDistance(start_.latLon, result_.latLon), std::string(kDistanceMask)});
  bearing_->SetText({FormatHeadingPrecise(static_cast<float>(trueBearing_), GetMagneticVariation(start_.latLon)),
                     std::string(UsesMils() ? kMilsMask : kDegreesMask)});
  for (const PositionDisplay display : {PositionDisplay::Primary, PositionDisplay::Secondary}) {
    locations_[static_cast<std::size_t>(display)]->ShowPosition(ToDisplayDatum(result_, display).latLon);
  }
}

void WaypointProjectionScreen::Save() {
  PendingWaypoint named;
  if (!named.PrepareNewSlot(kNameBase)) return;
  Destroy();
  WaypointScreen::AtPoint(TextId::Mark, kMessage, named.name, named.icon, result_);
}

/// The list of waypoints also leads to the choice of other units, formats and datums.
void WaypointProjectionScreen::OnFocusGained() {
  if (!distance_->IsEditing() && !bearing_->IsEditing()) UpdateTexts();
}

bool WaypointProjectionScreen::OnKey(Key key) {
  if (key != Key::Enter || !startName_->HasFocus()) return TitledDialog::OnKey(key);
  PickWaypoint(*this, TextId::MenuProjection, WaypointFinder::Purpose::ProjectionStart, [this](RoutePointRef point) {
    const std::optional<WaypointRecord> waypoint = GetWaypoint(point.slot);
    if (!waypoint) return;
    SetStart(GetWaypointDisplayName(point.slot), {waypoint->position, waypoint->altitude});
    distance_->TakeFocus();
  });
  return true;
}

}  // namespace plotvista
