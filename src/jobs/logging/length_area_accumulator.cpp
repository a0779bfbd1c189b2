#include "jobs/logging/length_area_accumulator.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "core/geodesy/great_circle.h"

namespace plotvista {
namespace {

struct Step {
  Step(LatLon from, LatLon to)
      : meanLatitude((from.latitude + to.latitude) / 2),
        north(to.latitude - from.latitude),
        east(WrapToPi(to.longitude - from.longitude)) {}

  double Metres() const { return std::hypot(std::cos(meanLatitude) * east, north) * kMeanEarthRadius; }
  double AreaToEquator() const { return east * meanLatitude; }

  double meanLatitude;
  double north;
  double east;
};

}  // namespace

void LengthAreaAccumulator::Add(LatLon position) {
  beforeLast_ = walk_;
  if (!walk_.first) {
    walk_ = {
        .first = position, .last = position, .lowestLatitude = position.latitude, .highestLatitude = position.latitude};
    return;
  }
  const Step step(walk_.last, position);
  walk_.last = position;
  walk_.length += step.Metres();
  walk_.areaSum += step.AreaToEquator();
  walk_.lowestLatitude = std::min(walk_.lowestLatitude, position.latitude);
  walk_.highestLatitude = std::max(walk_.highestLatitude, position.latitude);
  walk_.area = (walk_.areaSum + Step(position, *walk_.first).AreaToEquator()) *
               std::cos((walk_.highestLatitude + walk_.lowestLatitude) / 2) * kMeanEarthRadius * kMeanEarthRadius;
}

void LengthAreaAccumulator::Close() {
  if (walk_.first) Add(*walk_.first);
}

void LengthAreaAccumulator::SetFigures(double length, double area) {
  lengthCorrection_ = length - walk_.length;
  areaCorrection_ = area - walk_.area;
}

}  // namespace plotvista
