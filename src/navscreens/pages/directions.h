#pragma once

#include <optional>

#include "core/geodesy/sun_moon.h"
#include "core/store/fix_record.h"

namespace plotvista {

/// What the compass rose, the heading tape and the road view point at. Degrees clockwise from true north.
struct Directions {
  struct Destination {
    double bearing = 0;
    int symbol = 0;  ///< of the waypoint
  };

  double course = 0;  ///< over ground; 0 while it is unknown
  double north = 0;   ///< the north of the scales: the variation when the settings choose magnetic north

  // None of these without a fix.
  std::optional<Destination> destination;
  std::optional<double> sun;  ///< while it is above the horizon
  std::optional<double> moon;

  /// How far to the right of the course a direction lies: -180 to 180.
  double OffCourse(double direction) const;
};

/// Reads the directions from the stores. It keeps the sun and the moon until they may have moved by a degree.
class DirectionReader {
 public:
  Directions Read();

 private:
  struct Sky {
    LatLon observer;
    WeekTime time;
    SunMoonPositions bodies;
  };

  const SunMoonPositions& SunAndMoonFrom(LatLon observer);

  std::optional<Sky> sky_;
};

}  // namespace plotvista
