#include "mapstore/vector/map_metric.h"

#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

/// A coordinate difference below this counts as none: about 0.1 m.
constexpr double kNegligible = 1e-6;

MapPoint Interpolate(MapPoint from, MapPoint to, double fraction) {
  return {std::lerp(from.x, to.x, fraction), std::lerp(from.y, to.y, fraction)};
}

double SegmentLength(MapPoint from, MapPoint to) {
  return std::sqrt(WeightedDistanceSquared(from, to, MetricLatitudeWeight(from.y)));
}

/// The stretch of a segment, as fractions of its length, that is left after cutting it on each axis.
struct Stretch {
  double enter = 0;
  double leave = 1;

  /// False when nothing is left.
  bool CutTo(double from, double to, double low, double high) {
    const double delta = to - from;
    if (std::abs(delta) < kNegligible) return low <= from && from <= high;
    const auto [first, last] = std::minmax({(low - from) / delta, (high - from) / delta});
    enter = std::max(enter, first);
    leave = std::min(leave, last);
    return enter <= leave;
  }
};

}  // namespace

double MetricLatitudeWeight(double y) {
  const double cosine = std::cos(ToRadians(std::round(y)));
  return cosine * cosine;
}

MapPoint NearestOnSegment(MapPoint point, MapPoint a, MapPoint b, double weight) {
  const double lengthSquared = WeightedDistanceSquared(a, b, weight);
  if (lengthSquared < kNegligible * kNegligible) return a;
  const double along = weight * (point.x - a.x) * (b.x - a.x) + (point.y - a.y) * (b.y - a.y);
  return Interpolate(a, b, std::clamp(along / lengthSquared, 0.0, 1.0));
}

bool SegmentMeetsRect(MapPoint a, MapPoint b, const MapRect& rect) {
  Stretch inside;
  return inside.CutTo(a.x, b.x, rect.min.x, rect.max.x) && inside.CutTo(a.y, b.y, rect.min.y, rect.max.y);
}

std::optional<double> PolylineLength(std::span<const MapPoint> points, std::span<MapPoint> resampled) {
  if (points.size() < 2 || resampled.size() < 2) return std::nullopt;
  double total = 0;
  for (std::size_t i = 1; i < points.size(); ++i) total += SegmentLength(points[i - 1], points[i]);

  const double step = total / static_cast<double>(resampled.size() - 1);
  std::ranges::fill(resampled, points.back());
  resampled.front() = points.front();
  std::size_t next = 1;
  double walked = 0;
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double length = SegmentLength(points[i - 1], points[i]);
    // The comparison is strict, so that a segment without length takes no point.
    for (; next + 1 < resampled.size() && step * next < walked + length; ++next) {
      resampled[next] = Interpolate(points[i - 1], points[i], (step * next - walked) / length);
    }
    walked += length;
  }
  return total;
}

}  // namespace plotvista
