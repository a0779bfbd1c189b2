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

void LengthAreaAccumulator::Begin(LatLon position) {
  first_ = last_ = position;
  lowestLatitude_ = highestLatitude_ = position.latitude;
}

void LengthAreaAccumulator::Add(LatLon position) {
  if (!first_) return;
  const Step step(last_, position);
  last_ = position;
  length_ += step.Metres();
  areaSum_ += step.AreaToEquator();
  lowestLatitude_ = std::min(lowestLatitude_, position.latitude);
  highestLatitude_ = std::max(highestLatitude_, position.latitude);
  area_ = (areaSum_ + Step(position, *first_).AreaToEquator()) * std::cos((highestLatitude_ + lowestLatitude_) / 2) *
          kMeanEarthRadius * kMeanEarthRadius;
}

void LengthAreaAccumulator::Close() {
  if (first_) Add(*first_);
  first_.reset();
}

}  // namespace plotvista
