#include "core/geodesy/projections/utm.h"

#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

/// Degrees; the north and east edges are not part of the zone.
struct WidenedZone {
  int zone, south, north, west, east;
};

constexpr WidenedZone kWidenedZones[] = {
    {32, 56, 64, 3, 12}, {31, 72, 91, 0, 9}, {33, 72, 91, 9, 21}, {35, 72, 91, 21, 33}, {37, 72, 91, 33, 42},
};

/// A whole degree can come back from radians a hair short, which must not put it into the zone before.
int WholeDegrees(double radians) { return static_cast<int>(std::floor(ToDegrees(radians) + 1e-12)); }

}  // namespace

int UtmZoneOf(LatLon position) {
  const int latitude = WholeDegrees(position.latitude);
  const int longitude = WholeDegrees(WrapToPi(position.longitude));
  for (const WidenedZone& z : kWidenedZones) {
    if (latitude >= z.south && latitude < z.north && longitude >= z.west && longitude < z.east) return z.zone;
  }
  return (longitude + 180) / 6 % kUtmZoneCount + 1;
}

double UtmCentralMeridian(int zone) { return ToRadians(6 * zone - 183); }

TransverseMercator UtmProjection(int zone) { return {{0, UtmCentralMeridian(zone)}, 0.9996}; }

}  // namespace plotvista
