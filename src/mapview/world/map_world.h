#pragma once

#include <array>
#include <memory>
#include <string_view>

#include "base/angles.h"
#include "base/result.h"
#include "base/singleton.h"
#include "core/geodesy/position.h"
#include "mapstore/config/map_set.h"
#include "mapview/geometry/view_transform.h"
#include "mapview/world/map_relief.h"

namespace plotvista {

constexpr MapPoint ToMapPoint(LatLon position) {
  return {ToDegrees(position.longitude), -ToDegrees(position.latitude)};
}
/// A longitude up to a turn beyond the date line comes back within [-180, 180) degrees.
LatLon ToPosition(MapPoint world);

enum class Zoom { In, Out };

/// The loaded map set and the view of it that the map image shows. `Exists()` says whether there is a map: a set that
/// fails to load leaves no world. Main thread only, except that any thread may read the maps' names and versions.
class MapWorld : public Singleton<MapWorld> {
 public:
  /// `view` is valid. See `CreateMapWorld`.
  MapWorld(MapSet set, const ViewTransform& view);

  MapSet& Set() { return set_; }
  const MapSet& Set() const { return set_; }
  const ViewTransform& View() const { return view_; }

  /// The world keeps it prepared for the view.
  void SetRelief(std::unique_ptr<MapRelief> relief);
  /// Null for a set without terrain.
  MapRelief* Relief() const { return relief_.get(); }
  bool ReliefShadingActive() const { return relief_ && relief_->IsShown(); }

  LatLon ScreenToGeographic(Point pixel) const { return ToPosition(view_.ScreenToWorld(pixel)); }
  /// Near the date line, a position on its other side lies beside the view's centre and not a world away.
  Point GeographicToScreen(LatLon position) const;

  bool HasRoutableDetailMap() const;
  /// Strictly within the box of a routable detail map.
  bool PositionInsideMapBounds(LatLon position) const;

  // Moving the view. None of these draws.

  /// The set's own first view, at the nearest zoom level.
  void ShowInitialView();
  /// Keeps the scale and the rotation.
  void SetViewCentre(LatLon position);
  /// What was last given to `SetViewCentre`, and its pixel at that time.
  LatLon ViewCentre() const { return viewCentre_; }
  Point GetViewCentrePixel() const { return viewCentrePixel_; }
  /// Centres the box and zooms, by a power of 1.1, until it just fits with a margin.
  void ShowWorldBoxAround(const MapRect& box);
  /// Fills the image with the rectangle, for an upright view. False, with no change, when it is a point.
  bool ShowWorldRect(const MapRect& rect);
  /// Turns the picture further clockwise.
  void RotateViewAbout(double degrees, Point pixel = kMapImageCentre);

  /// From 1, the closest, to `ScaleLevels::kLastLevel`.
  int GetZoomLevel() const { return levels_.CurrentLevel(); }
  /// Makes the level the one nearest to the view's scale, and gives it.
  int SyncZoomLevelToScale();
  /// Brings `anchor` to the centre, also when there is no further level, and updates the layers' visibility.
  void ZoomOneLevel(Zoom direction, LatLon anchor);

  // What is shown.

  /// Shows and hides the layers and their labels by the view's scale and the map-detail setting. Due after a change of
  /// either, before the next drawing.
  void UpdateLayerVisibility();
  /// Decides which maps are drawn for a view of `rect`. The renderer calls it.
  void UpdateMapGroupVisibility(const MapRect& rect);
  /// False for a feature that has zoom levels of its own, and is not meant for the present one.
  bool PassesLevelFilter(const FeatureReader& feature) const;
  /// No detail map took part in the last drawing.
  bool BaseMapOnly() const { return baseMapOnly_; }
  /// The widest zoom level at which detail maps are drawn, by the map-detail setting.
  const std::array<int, kMapDetailSteps>& GetLayerLevelLimits() const { return layerLevelLimits_; }

 private:
  void ShowParallelogram(const ViewParallelogram& shape);
  /// `factor` times the view's scale, or the nearest allowed, as a factor again.
  double AllowedScaleFactor(double factor) const;
  /// About the middle of the image, which then shows `centre`.
  void ScaleToLevel(int level, MapPoint centre);
  void FinishViewChange();
  void RefreshReliefView();

  void ComputeDetailLevelLimits();

  MapSet set_;
  ViewTransform view_;
  ScaleLevels levels_;
  LatLon viewCentre_;
  Point viewCentrePixel_ = kMapImageCentre;
  std::array<int, kMapDetailSteps> layerLevelLimits_ = {9, 8, 7, 7, 7};
  bool baseMapOnly_ = true;
  std::unique_ptr<MapRelief> relief_;
};

/// Loads the set of the open containers, applies the settings to it and shows its initial view. A detail map that
/// keeps the set from loading is closed and left out, so that the user can still reach the setup and choose another.
Result<std::unique_ptr<MapWorld>> CreateMapWorld(std::string_view mainConfig = kMainConfigMember);

}  // namespace plotvista
