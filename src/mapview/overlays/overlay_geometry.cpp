#include "mapview/overlays/overlay_geometry.h"

namespace plotvista {

Segment ProjectLeg(const MapWorld& world, LatLon from, LatLon to) {
  const double halfSpan = WrapToPi(to.longitude - from.longitude) / 2;
  const double centre = world.ViewCentre().longitude;
  const double middle = centre + WrapToPi(from.longitude + halfSpan - centre);
  return {world.View().WorldToScreen(ToMapPoint({from.latitude, middle - halfSpan})),
          world.View().WorldToScreen(ToMapPoint({to.latitude, middle + halfSpan}))};
}

}  // namespace plotvista
