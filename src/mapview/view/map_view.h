#pragma once

#include <memory>
#include <vector>

#include "core/store/map_link.h"
#include "mapview/overlays/waypoint_overlay.h"
#include "mapview/view/cursor_info.h"
#include "mapview/view/map_viewport.h"
#include "mapview/view/position_view.h"
#include "mapview/world/redraw_requests.h"

namespace plotvista {

/// The one map that every map screen shows. It either follows the unit or has a cursor that the user moves.
/// `Exists()` says whether there is a map. Each operation leaves the picture and `Info()` up to date. Main thread only:
/// other threads call `RequestMapRedraw`.
class MapView : public Singleton<MapView> {
 public:
  /// What a screen that borrows the map puts back when it closes.
  struct State {
    std::optional<LatLon> cursor;
    std::optional<LatLon> reference;
    int zoomLevel = 0;
  };

  /// What such a screen has on the map meanwhile.
  struct ScreenLines {
    std::vector<LatLon> path;
    std::optional<int> route;  ///< Drawn in place of what is being navigated, with north up.
  };

  /// Follows the unit, at the zoom level of the settings. Nothing is drawn yet. `MapPlugins` outlive it.
  explicit MapView(std::unique_ptr<MapWorld> world);

  MapWorld& World() { return *world_; }
  const MapViewport& Viewport() const { return viewport_; }
  const PositionView& Unit() const { return unit_; }

  /// Takes in the newest fix and the settings, and serves the requests. Due at each refresh of a map screen.
  void Update();
  /// Tries again what could not be read of the maps.
  void ReadMapsAgain();
  /// Draws the map with the unit's marker, the north arrow and the cursor. Pending requests are served first.
  void Draw(Painter& screen);
  /// Says that the map is going to take a while, in place of the scale bar, until the next drawing.
  void ShowLoadingText() const;

  bool CursorActive() const { return cursor_.has_value(); }
  /// Of the cursor if there is one, else of the unit.
  LatLon GetActiveViewPosition() const { return cursor_ ? cursor_->position : unit_.Position().latLon; }
  /// The same on the screen.
  Point ActivePixel() const;

  /// Takes the cursor away.
  void FollowPosition();
  /// Centres the map on a position and puts the cursor there.
  void EnterCursorView(LatLon position);
  /// Puts the cursor on a pixel of the screen, or as near to it as it may go.
  void SetMapCursorPixel(Point screen);
  /// A cursor starts from the unit. At the edge of the window the map moves instead, but not on towards a pole.
  void MoveCursor(Point pixels);

  int GetZoomLevel() const { return world_->GetZoomLevel(); }
  /// These centre the map on the active position, and stop at the first and the last level. The level is stored, but
  /// not while a screen borrows the map.
  void SetZoomLevel(int level);
  void ApplyZoomStep(Zoom direction) { SetZoomLevel(GetZoomLevel() + (direction == Zoom::In ? -1 : 1)); }

  /// From where the cursor's bearing and distance are measured. Nothing means the unit, wherever it goes.
  void SetReferencePosition(std::optional<LatLon> position) { reference_ = position; }
  LatLon GetReferencePosition() const { return reference_.value_or(unit_.Position().latLon); }

  void SetScreenLines(ScreenLines lines);

  const CursorInfo& Info() const { return info_; }

  /// For a screen that borrows the map: each is to be followed by a `RestoreView`.
  State SaveView();
  /// Also removes the screen's lines.
  void RestoreView(const State& state);

 private:
  struct Cursor {
    LatLon position;
    Point pixel;
  };

  /// Turns what the stores report into requests.
  class StoreLink final : public MapLink {
   public:
    explicit StoreLink(MapView& view) : view_(view) {}
    void RequestMapRedraw(Flags<MapChange> changes) override;
    void UpdateWaypointIcon(int, const WaypointRecord&, bool) override { view_.requests_.Add(MapRequest::OverlayPass); }
    void EraseCursorLine() override { view_.requests_.Add(MapRequest::OverlayPass); }
    bool CursorViewActive() const override { return view_.CursorActive(); }

   private:
    MapView& view_;
  };

  MapOrientation Orientation() const;
  void AddOverlays();
  void StepToZoomLevel(int level);
  void CentreOnActivePosition();
  void UpdateCursorView(Point screen);
  void RedrawMapStep();

  std::unique_ptr<MapWorld> world_;
  MapViewport viewport_;
  PositionView unit_;
  std::optional<Cursor> cursor_;
  std::optional<LatLon> reference_;
  int borrowers_ = 0;
  ScreenLines lines_;
  WaypointIcons icons_;
  CursorInfo info_;
  RedrawRequestWord requests_;
  StoreLink link_{*this};
};

inline MapView& TheMapView() { return MapView::Instance(); }

/// At start-up, once the containers are open: loads their map set and the waypoint icons that the settings name.
Result<std::unique_ptr<MapView>> OpenMapView();

/// For a unit without stored settings, before the map view is opened.
void SetInitialMapZoom();

}  // namespace plotvista
