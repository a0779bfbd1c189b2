#include "tests/support/map_view/test_map_view.h"

#include <stdexcept>

#include "core/store/settings.h"

namespace plotvista::test {

Members CrossroadsMap() {
  return ImportDetailMap(R"({"type": "FeatureCollection", "features": [
    {"type": "Feature", "properties": {"highway": "residential", "name": "High St"},
     "geometry": {"type": "LineString", "coordinates": [[9.89, 49.2], [9.91, 49.2]]}},
    {"type": "Feature", "properties": {"highway": "residential", "name": "Mill Lane"},
     "geometry": {"type": "LineString", "coordinates": [[9.9, 49.1935], [9.9, 49.2065]]}},
    {"type": "Feature", "properties": {"tourism": "museum", "name": "Old Granary Hall"},
     "geometry": {"type": "Point", "coordinates": [9.901, 49.2]}},
    {"type": "Feature", "properties": {"natural": "peak"}, "geometry": {"type": "Point", "coordinates": [9.8, 49.135]}},
    {"type": "Feature", "properties": {"natural": "peak"}, "geometry": {"type": "Point", "coordinates": [10, 49.265]}}
  ]})");
}

MapView& MapScreenTest::OpenMap(int zoomLevel, LatLon position, const Members& detailMap) {
  MountContainer(SmallestBaseMap());
  MountContainer(detailMap, ContainerSlot::Detail);
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
  WriteSettings(setting::NorthReference, NorthReference::True);
  WriteSettings(setting::MapDataFieldsShown, true);
  WriteSettings(setting::ZoomLevel, zoomLevel);
  DeliverFix(position);
  Result<std::unique_ptr<MapView>> opened = OpenMapView();
  if (!opened) throw std::runtime_error(opened.Error().message);
  view = std::move(*opened);
  return *view;
}

bool MapScreenTest::ShowsSymbol(const Surface& symbol, Point centre) {
  Surface withSymbol = screen.Picture();
  MapPainter(Painter(withSymbol)).DrawSymbolBitmap(symbol, centre);
  return withSymbol == screen.Picture();
}

bool MapScreenTest::ShowsColourNear(Colour colour, Point centre, int radius) {
  const Surface& picture = screen.Picture();
  const Rect area = Rect::At(centre, 1, 1).Inset(-radius).Intersection(kScreenRect);
  for (int y = area.top; y <= area.bottom; ++y) {
    for (int x = area.left; x <= area.right; ++x) {
      if (picture.At({x, y}) == colour) return true;
    }
  }
  return false;
}

}  // namespace plotvista::test
