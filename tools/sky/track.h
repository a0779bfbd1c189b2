#pragma once

#include <functional>
#include <vector>

#include "tools/sky/earth.h"

namespace plotvista::sky {

/// Where an antenna is, by the seconds since the simulation's start (which may be a little below 0).
using Track = std::function<Ecef(double seconds)>;

Track StandAt(Ecef position);

/// Round and round a level circle, clockwise from its northern point; metres and m/s.
Track CircleAround(Ecef centre, double radius, double speed);

struct Waypoint {
  Ecef position;
  double pause = 0;  ///< seconds spent standing there
  double speed = 0;  ///< m/s on the way there; 0 for the track's own
};

/// From point to point in straight lines at `speed` m/s, with corners and stops rounded over two seconds as a walker
/// rounds them. At the last point it stays, or with `loop` goes on to the first and starts again.
/// `points` is not empty and `speed` is above 0.
Track WalkAlong(const std::vector<Waypoint>& points, double speed, bool loop = false);

}  // namespace plotvista::sky
