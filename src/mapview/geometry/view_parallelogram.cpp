#include "mapview/geometry/view_parallelogram.h"

#include <cmath>

namespace plotvista {

double ViewParallelogram::TopLength() const { return std::hypot(topRight.x - topLeft.x, topRight.y - topLeft.y); }

double ViewParallelogram::LeftLength() const { return std::hypot(bottomLeft.x - topLeft.x, bottomLeft.y - topLeft.y); }

ViewParallelogram ViewParallelogram::CentredOn(MapPoint centre) const {
  const MapPoint shift = centre - Centre();
  return {topLeft + shift, topRight + shift, bottomLeft + shift};
}

ViewParallelogram ViewParallelogram::ScaleParallelogram(double factor) const {
  const auto scale = [factor, centre = Centre()](MapPoint point) { return (point - centre) * factor + centre; };
  return {scale(topLeft), scale(topRight), scale(bottomLeft)};
}

ViewParallelogram ViewParallelogram::MatchParallelogramAspect(const ViewParallelogram& reference) const {
  const double widening = reference.TopLength() * LeftLength() / (reference.LeftLength() * TopLength());
  ViewParallelogram result = *this;
  if (widening > 1) {
    result.topRight = topLeft + (topRight - topLeft) * widening;
  } else {
    result.bottomLeft = topLeft + (bottomLeft - topLeft) * (1 / widening);
  }
  return result.CentredOn(Centre());
}

}  // namespace plotvista
