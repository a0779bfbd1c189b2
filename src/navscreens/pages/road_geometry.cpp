#include "navscreens/pages/road_geometry.h"

#include <cmath>

#include "base/angles.h"
#include "core/navigate/navigation.h"
#include "core/navigate/track_back.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr double kHalfWidth = 344;                      // Metres
constexpr RouteLeg kStraightRoad{.length = 6437.376F};  // Four miles to the north

// Pixels
constexpr double kHorizon = 80;
constexpr double kCutOffBehind = 344;

struct Way {
  std::vector<RouteLeg> legs;
  int current = 0;  ///< index into `legs`
};

/// How the unit sees the start of the current leg, and which course at that start is straight ahead.
struct Camera {
  RoadPoint legStart{0, 1000};
  double ahead = 0;
};

Way ReadWay(const std::optional<NavigationData>& navigation) {
  const Lock lock = LockGlobalData();
  Way way;
  if (const std::optional<int> route = GetActiveRoute()) {
    for (int index = 0; const auto leg = GetRoutePoint(*route, index); ++index) way.legs.push_back(leg->leg);
    way.current = navigation ? navigation->leg : GetRouteCurrentPoint(*route).value_or(0);
  } else if (const std::optional<int> point = GetTrackBackPoint()) {
    const int first = navigation ? navigation->leg : *point;
    for (int index = first; index < first + kMaxRouteLegs; ++index) {
      if (const auto leg = ComputeTrackBackLeg(index)) way.legs.push_back(*leg);
    }
  } else if (const auto goTo = GetGoToLeg()) {
    way.legs.push_back(goTo->leg);
  }
  return way.current < std::ssize(way.legs) ? way : Way{{kStraightRoad}};
}

Camera PlaceCamera(const NavigationData& navigation, double course) {
  const RouteLeg toStart = ComputeDistanceBearing(navigation.position, navigation.from);
  // North at the leg's start is not north here. Without this, a long leg would seem to pass far to one side.
  const double convergence = toStart.reverseCourse + kPi - toStart.initialCourse;
  return {PolarToPlane(toStart.length, toStart.initialCourse - course), course + convergence};
}

/// Moves the end that lies beyond the cut-off onto it.
void CutEdge(RoadPoint& a, RoadPoint& b) {
  if ((a.y - kCutOffBehind) * (b.y - kCutOffBehind) >= 0) return;
  const RoadPoint crossing{std::lerp(a.x, b.x, (kCutOffBehind - a.y) / (b.y - a.y)), kCutOffBehind};
  (a.y > kCutOffBehind ? a : b) = crossing;
}

/// What lies `y` behind the unit keeps its size; what lies ahead shrinks towards the horizon.
double PerspectiveAt(double y) { return y < 0 ? kHorizon / (kHorizon - y) : 1; }

/// Half the way round the earth at a metre to the pixel is still within the painter's range.
Point ToPixel(RoadPoint point) {
  return {static_cast<int>(std::lround(point.x)), static_cast<int>(std::lround(point.y))};
}

}  // namespace

RoadPoint PolarToPlane(double metres, double angle) { return {metres * std::sin(angle), -metres * std::cos(angle)}; }

std::vector<RoadSegment> BuildLegs(const std::optional<NavigationData>& navigation,
                                   const std::optional<VelocityRecord>& velocity) {
  const Way way = ReadWay(navigation);
  const Camera camera = navigation && velocity ? PlaceCamera(*navigation, velocity->course.value_or(0)) : Camera{};
  const auto along = [&](const RouteLeg& leg) { return PolarToPlane(leg.length, leg.initialCourse - camera.ahead); };

  RoadPoint start = camera.legStart;
  for (int passed = 0; passed < way.current; ++passed) start = start - along(way.legs[passed]);

  std::vector<RoadSegment> road;
  for (const RouteLeg& leg : way.legs) {
    const RoadPoint end = start + along(leg);
    const RoadPoint right = PolarToPlane(kHalfWidth, leg.initialCourse - camera.ahead + kHalfPi);
    road.push_back({start - right, end - right, start + right, end + right});
    start = end;
  }
  return road;
}

std::optional<RoadQuad<Point>> ProjectQuad(const RoadSegment& segment, double metresPerPixel) {
  const double scale = 1 / metresPerPixel;
  RoadSegment quad{segment.startLeft * scale, segment.endLeft * scale, segment.startRight * scale,
                   segment.endRight * scale};
  CutEdge(quad.startLeft, quad.endLeft);
  CutEdge(quad.startRight, quad.endRight);
  CutEdge(quad.startLeft, quad.startRight);
  CutEdge(quad.endLeft, quad.endRight);

  const double startY = (quad.startLeft.y + quad.startRight.y) / 2;
  const double endY = (quad.endLeft.y + quad.endRight.y) / 2;
  if (startY > kCutOffBehind && endY > kCutOffBehind) return std::nullopt;
  const double atStart = PerspectiveAt(startY);
  const double atEnd = PerspectiveAt(endY);
  return RoadQuad<Point>{ToPixel(quad.startLeft * atStart), ToPixel(quad.endLeft * atEnd),
                         ToPixel(quad.startRight * atStart), ToPixel(quad.endRight * atEnd)};
}

std::optional<Point> ProjectPointAhead(RoadPoint point, double metresPerPixel) {
  if (point.y >= 0) return std::nullopt;
  const RoadPoint scaled = point * (1 / metresPerPixel);
  return ToPixel(scaled * PerspectiveAt(scaled.y));
}

}  // namespace plotvista
