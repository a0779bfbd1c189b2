#include "engine/corrections/sbas/igp_bands.h"

#include <cstdlib>

namespace plotvista::engine {
namespace {

constexpr int kSpacing = 5;
constexpr int kBandWidth = 40;
constexpr int kHighestLatitude = 85;

/// Every 5 degrees up to 55, every 10 at 65 and 75, and four points around each pole.
bool IsGridPoint(GridPoint point) {
  switch (point.latitude) {
    case 85: return point.longitude % 90 == 0;
    case -85: return (point.longitude - 40) % 90 == 0;
  }
  const int fromEquator = std::abs(point.latitude);
  return fromEquator <= 55 || (fromEquator % 10 == 5 && point.longitude % 10 == 0);
}

}  // namespace

// A band's points are numbered column by column from the west, each column from the south.
std::optional<GridPoint> IgpOfBand(int band, int index) {
  const int west = -180 + kBandWidth * band;
  for (int longitude = west; longitude < west + kBandWidth; longitude += kSpacing) {
    for (int latitude = -kHighestLatitude; latitude <= kHighestLatitude; latitude += kSpacing) {
      const GridPoint point{latitude, longitude};
      if (IsGridPoint(point) && index-- == 0) return point;
    }
  }
  return std::nullopt;
}

}  // namespace plotvista::engine
