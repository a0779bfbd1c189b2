#include "core/navigate/track_simplify.h"

#include <algorithm>
#include <span>

#include "core/store/route_store.h"

namespace plotvista {
namespace {

using Points = std::vector<TrackPoint>;

constexpr double kDetailOfLength = 0.002;
constexpr std::size_t kRoutePoints = kMaxRoutePoints;
/// From this many points on, the cheap search for bends runs before the costly one by tolerance.
constexpr std::size_t kManyPoints = 100;
constexpr std::size_t kMostAfterFirstThinning = 1000;
/// With fewer than this a route is worth a second try with a tighter tolerance.
constexpr std::size_t kFewPoints = 26;

double SegmentDistanceSquared(MercatorPoint point, MercatorPoint start, MercatorPoint end) {
  const MercatorStep along = MercatorStep::Between(start, end);
  const MercatorStep fromStart = MercatorStep::Between(start, point);
  const MercatorStep fromEnd = MercatorStep::Between(end, point);
  if (along.Dot(fromStart) <= 0) return fromStart.LengthSquared();
  if (along.Dot(fromEnd) >= 0) return fromEnd.LengthSquared();
  const double cross = along.Cross(fromStart);
  return cross * cross / along.LengthSquared();
}

/// Whether a point strays from the straight line between the first and the last.
bool SegmentExceedsTolerance(std::span<const TrackPoint> points, double tolerance) {
  return std::ranges::any_of(points, [&](const TrackPoint& point) {
    return SegmentDistanceSquared(point.mercator, points.front().mercator, points.back().mercator) >
           tolerance * tolerance;
  });
}

/// Stretches each leg for as long as it stays within the tolerance.
Points SimplifyTrackSlots(const Points& points, double tolerance) {
  Points kept{points.front()};
  std::size_t anchor = 0;
  for (std::size_t end = 2; end < points.size(); ++end) {
    if (SegmentExceedsTolerance(std::span(points).subspan(anchor, end - anchor + 1), tolerance)) {
      anchor = end - 1;
      kept.push_back(points[anchor]);
    }
  }
  kept.push_back(points.back());
  return kept;
}

Points SimplifyToRoute(const Points& points, double detail) {
  for (double tolerance = (1 + 0.007 * static_cast<double>(points.size())) * detail;; tolerance *= 1.5) {
    Points result = SimplifyTrackSlots(points, tolerance);
    if (result.size() < kFewPoints) {
      Points finer = SimplifyTrackSlots(points, 0.75 * tolerance);
      if (finer.size() <= kRoutePoints) return finer;
    }
    if (result.size() <= kRoutePoints) return result;
  }
}

Points ThinTrackByBends(const Points& points, const BendLimits& limits) {
  constexpr double kShortestStep = 10 * kMercatorUnitsPerMetre;
  Points kept{points.front()};
  MercatorPoint examined = points.front().mercator;
  BendDetector bends;
  for (const TrackPoint& point : std::span(points).subspan(1, points.size() - 2)) {
    const MercatorStep step = MercatorStep::Between(examined, point.mercator);
    if (step.LengthSquared() <= kShortestStep * kShortestStep) continue;
    examined = point.mercator;
    const double reachSquared = MercatorStep::Between(kept.back().mercator, point.mercator).LengthSquared();
    if (bends.Detect(step, reachSquared, limits)) kept.push_back(point);
  }
  kept.push_back(points.back());
  return kept;
}

BendLimits Loosen(const BendLimits& limits) {
  return {.reach = 2 * limits.reach, .lateral = 3.4 * limits.lateral, .turn = 1.7 * limits.turn};
}

Points ThinToFew(const Points& points, double detail) {
  BendLimits limits{.reach = detail * detail, .lateral = detail * detail / 8, .turn = 0.04};
  Points thinned = ThinTrackByBends(points, limits);
  while (thinned.size() > kMostAfterFirstThinning) {
    limits = Loosen(limits);
    thinned = ThinTrackByBends(points, limits);
  }
  for (; thinned.size() >= kManyPoints; limits = Loosen(limits)) thinned = ThinTrackByBends(thinned, limits);
  return thinned;
}

}  // namespace

std::vector<TrackPoint> SimplifyTrack(std::vector<TrackPoint> points, float length) {
  // Limits that start from zero would never grow.
  const double detail = std::max(1.0F, length) * kMercatorUnitsPerMetre * kDetailOfLength;
  std::ranges::reverse(points);  // Both searches start from the newest point.
  if (points.size() >= kManyPoints) points = ThinToFew(points, detail);
  if (points.size() > kRoutePoints) points = SimplifyToRoute(points, detail);
  std::ranges::reverse(points);
  return points;
}

}  // namespace plotvista
