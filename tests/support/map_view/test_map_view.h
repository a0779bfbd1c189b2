#pragma once

#include "mapstore/map_store.h"
#include "mapview/view/map_plugins.h"
#include "mapview/view/map_view.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {

/// Where "High St", from west to east, crosses "Mill Lane" on `CrossroadsMap`. Both reach 700 m from it.
inline constexpr LatLon kCrossroads = {ToRadians(49.2), ToRadians(9.9)};
/// The museum "Old Granary Hall", on High St, 73 m east of it.
inline constexpr LatLon kMuseum = {ToRadians(49.2), ToRadians(9.901)};

/// A detail map with only these three, within a border of unnamed points 7 km away.
Members CrossroadsMap();

/// The fixture for screens that show the map. The desktop starts empty, and no page is registered.
class MapScreenTest : public testing::Test, public TestShell {
 public:
  /// With the smallest base map and a detail map, in metric units, centred on a fix at `position`.
  MapView& OpenMap(int zoomLevel = 4, LatLon position = kCrossroads, const Members& detailMap = CrossroadsMap());

  /// Whether the screen has every opaque pixel of a symbol drawn at `centre`.
  bool ShowsSymbol(const Surface& symbol, Point centre);
  /// Whether it has a pixel of that colour at most `radius` pixels from `centre`.
  bool ShowsColourNear(Colour colour, Point centre, int radius = 2);
  /// The pixel of the screen that shows a position.
  static Point PixelOf(LatLon position) { return TheMapView().Viewport().ToScreen(position).value(); }

  MapStore mapStore;
  MapPlugins plugins;
  std::unique_ptr<MapView> view;
  TestScreen screen{Time()};
};

}  // namespace plotvista::test
