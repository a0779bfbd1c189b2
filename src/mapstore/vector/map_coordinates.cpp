#include "mapstore/vector/map_coordinates.h"

#include <cmath>
#include <limits>

namespace plotvista {
namespace {

std::int32_t RoundToUnit(double units) {
  using Limits = std::numeric_limits<std::int32_t>;
  // Unlike std::clamp, fmax also replaces a NaN.
  return static_cast<std::int32_t>(std::fmin(std::fmax(std::round(units), Limits::min()), Limits::max()));
}

}  // namespace

UnitPoint UnitFrame::ToUnits(MapPoint point) const {
  return {RoundToUnit((point.x - origin.x) / scale.x), RoundToUnit((point.y - origin.y) / scale.y)};
}

}  // namespace plotvista
