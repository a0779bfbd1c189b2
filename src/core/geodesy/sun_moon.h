#pragma once

#include "core/geodesy/position.h"

namespace plotvista {

/// Where a body is seen, in whole degrees.
struct SkyPosition {
  int azimuth = 0;   ///< Clockwise from true north, rounded: 0 to 360, both included
  int altitude = 0;  ///< With refraction, cut towards zero; negative below the horizon

  bool operator==(const SkyPosition&) const = default;
};

struct SunMoonPositions {
  SkyPosition sun;
  SkyPosition moon;
};

/// Low-precision series: before the rounding, good to 0.05 degree for the sun and 0.4 degree for the moon.
SunMoonPositions ComputeSunMoonPositions(LatLon observer, int week, double secondsOfWeek);

}  // namespace plotvista
