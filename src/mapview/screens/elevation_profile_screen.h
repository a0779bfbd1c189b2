#pragma once

#include <span>

#include "mapview/profile/elevation_profile.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

// Each opens an `ElevationProfileScreen`, or does nothing when there is no such line. Only a road needs a map.

/// The object is `CursorInfo::profileObject`, or another line of the map.
void ShowRoadProfile(const MapObject& road);
/// Routes count from 0.
void ShowRouteProfile(int route);
void ShowPathProfile(std::span<const LatLon> path);
void ShowTrackProfile();

/// The graph of the heights along a line. The zoom keys change the length of the stretch shown, Left and Right move it.
class ElevationProfileScreen : public PopupWindow {
 public:
  /// The line has at least one point.
  explicit ElevationProfileScreen(ProfileLine line);

  const ElevationProfile& Profile() const { return profile_; }

  void Draw(Painter& painter) override;
  bool OnKey(Key key) override;

 private:
  /// The unit, or the map's cursor, on the line.
  struct Marker {
    ElevationProfile::Sample place;
    const Surface* picture = nullptr;
  };

  std::optional<Marker> PlaceMarker() const;
  int ColumnOf(double distance) const;
  int RowOf(float elevation) const;

  void DrawGrid(Painter& painter) const;
  void DrawTerrain(Painter& painter) const;
  void DrawCentreCursor(Painter& painter) const;
  void DrawMarker(Painter& painter) const;
  void DrawPointMarks(Painter& painter) const;
  void DrawScale(Painter& painter) const;
  void DrawPanel(Painter& painter) const;

  ElevationProfile profile_;
  const std::optional<Marker> marker_ = PlaceMarker();
  /// Kept, as every message redraws the screen and a long line has more tiles than the relief caches.
  std::vector<ElevationProfile::Sample> terrain_ = profile_.VisibleTerrain();
};

}  // namespace plotvista
