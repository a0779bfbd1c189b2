#include "search/screens/object_info_screen.h"

#include "core/coords/position_text.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "kit/controls.h"
#include "mapview/relief/elevations.h"
#include "mapview/screens/elevation_profile_screen.h"
#include "mapview/world/layer_styles.h"
#include "navscreens/mapviews/map_object_view.h"
#include "navscreens/waypoints/bearing_distance_panel.h"
#include "navscreens/waypoints/waypoint_actions.h"
#include "navscreens/waypoints/waypoint_screen.h"
#include "search/picked_place.h"
#include "search/waypoint_search.h"
#include "shell/screens.h"

namespace plotvista {
namespace {

constexpr Rect kName{6, 24, 233, 65};
constexpr Rect kDescription{6, 66, 233, 85};
constexpr Rect kPosition{6, 96, 233, 139};
constexpr Rect kWay{0, 150, 239, 205};
constexpr Rect kButtons{30, 212, 209, 316};

/// In the primary display's format and datum, whose shift depends on the height.
PositionLines FormatForDisplay(const SearchHit& hit) {
  const std::optional<WaypointRecord> waypoint = hit.slot ? GetWaypoint(*hit.slot) : std::nullopt;
  const GeodeticPosition place =
      waypoint ? GeodeticPosition{waypoint->position, waypoint->altitude} : PlaceOnTerrain(hit.position);
  return FormatPosition(ToDisplayDatum(place).latLon, ReadCoordinateSystem(PositionDisplay::Primary))
      .value_or(PositionLines{});
}

std::optional<MapObject> RoadToProfile(const SearchHit& hit) {
  if (!hit.layer || !HasReliefLayer()) return std::nullopt;
  const MapSet& set = MapWorld::Instance().Set();
  if (!IsProfiledLayer(set, set.layers[*hit.layer])) return std::nullopt;
  return MapObject{.name = hit.name, .layer = *hit.layer, .kind = GeometryKind::Line, .address = hit.address};
}

}  // namespace

ObjectInfoScreen::ObjectInfoScreen(SearchHit hit)
    : TitledDialog(hit.slot ? TextId::UserWaypoint : TextId::DetailInfo),
      hit_(std::move(hit)),
      way_(Add<BearingDistancePanel>(kWay)) {
  way_.ShowTarget(hit_.position);
  AddTexts();
  AddButtons();
}

void ObjectInfoScreen::ForWaypoint(int slot) {
  if (std::optional<SearchHit> hit = DescribeWaypoint(slot)) TheDesktop().Add<ObjectInfoScreen>(std::move(*hit));
}

void ObjectInfoScreen::AddTexts() {
  const auto addText = [this](Rect area, KitText text, FontId font, bool multiline = false) {
    Add<KitLabel>(area, std::move(text), TextStyle{.font = font, .align = Align::Centre, .multiline = multiline});
  };
  addText(
      kName, [this] { return hit_.name; }, FontId::BArial16, true);
  addText(
      kDescription, [this] { return hit_.description; }, theme::kBodyFont);
  for (const int line : {0, 1}) {
    addText(
        kPosition.Row(line, 2), [this, line] { return FormatForDisplay(hit_)[line]; }, FontId::BArial15);
  }
}

void ObjectInfoScreen::AddButtons() {
  const std::optional<MapObject> road = RoadToProfile(hit_);
  const auto area = [&](int row) { return road ? kButtons.Row(row, 4).Inset(0, 1) : kButtons.Row(row, 3).Inset(0, 3); };
  Add<KitTextButton>(area(0), TextId::Goto, [this] { GoTo(); });
  Add<KitTextButton>(area(1), TextId::ViewOnMap, [this] { ViewOnMap(); }).SetEnabled(MapView::Exists());
  if (hit_.slot) {
    Add<KitTextButton>(area(2), TextId::EditWpt, [this] { WaypointSaveScreen::Open(*hit_.slot); });
  } else {
    Add<KitTextButton>(area(2), TextId::Mark, [this] { SaveAsWaypoint(); });
  }
  if (road) Add<KitTextButton>(area(3), TextId::Profile, [road] { ShowRoadProfile(*road); });
}

/// The button has said what is going to happen, so only the replacing of a go-to is asked about.
void ObjectInfoScreen::GoTo() {
  if (hit_.slot) {
    StartGoto(*this, *hit_.slot, GotoQuestion::Skip);
  } else {
    StartGoto(*this, hit_.name, hit_.position, GotoQuestion::Skip);
  }
}

/// A main road is drawn from so far off that it cannot be told from the others: come in to where it is labelled.
void ObjectInfoScreen::ViewOnMap() const {
  MapObjectView::Open(hit_.name, hit_.position, hit_.layer);
  if (!hit_.layer) return;
  MapView& view = TheMapView();
  const LevelRange named = view.World().Set().layers[*hit_.layer].levels[ReadSettings(setting::MapDetail)].lineLabels;
  if (named.to > 0 && named.to < view.GetZoomLevel()) view.SetZoomLevel(named.to);
}

/// A waypoint's name is short, so the whole of the object's becomes its message.
void ObjectInfoScreen::SaveAsWaypoint() const {
  WaypointScreen::AtPoint(TextId::Mark, hit_.name, hit_.name, 0, PlaceOnTerrain(hit_.position));
}

bool ObjectInfoScreen::OnKey(Key key) {
  if (key != Key::Menu) return TitledDialog::OnKey(key);
  OpenContextMenu(ScreenKind::ObjectDetail);
  return true;
}

void ObjectInfoScreen::OnFocusGained() {
  if (!hit_.slot) return;
  std::optional<SearchHit> present = DescribeWaypoint(*hit_.slot);
  if (!present) return Destroy();
  hit_ = std::move(*present);
  way_.ShowTarget(hit_.position);
}

}  // namespace plotvista
