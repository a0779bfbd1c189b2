#pragma once

#include <array>
#include <cmath>
#include <cstdint>
#include <limits>
#include <optional>

#include "base/bounded_text.h"
#include "core/geodesy/position.h"
#include "platform/time/week_time.h"

namespace plotvista {

enum class FixMode : std::uint32_t { Manual = 0, NoPosition = 1, TwoD = 2, ThreeD = 3 };

/// One position fix, on WGS84.
struct FixRecord {
  LatLon position;
  float height = 0;  ///< Metres above the ellipsoid
  Ecef ecef;
  WeekTime time;  ///< GPS
  float pdop = 0;
  float hdop = 0;
  float vdop = 0;
  float horizontalError = 0;  ///< As the solution states it, in metres
  float verticalError = 0;
  int satellitesUsed = 0;
  std::array<std::uint8_t, 16> satellites{};  ///< The numbers of those used
  FixMode mode = FixMode::Manual;
  bool differential = false;  ///< A DGPS, float or fixed solution
  bool sbas = false;

  /// In three dimensions, in metres: what the pages call EPE.
  float EstimatedError() const { return std::hypot(horizontalError, verticalError); }
  bool IsMeasured() const { return mode == FixMode::TwoD || mode == FixMode::ThreeD; }
  bool operator==(const FixRecord&) const = default;
};

/// Metres per second. A slower receiver may as well stand still, as the hand that holds it sways.
inline constexpr float kSlowestMotion = 0.2F;

/// Metres per second.
struct VelocityRecord {
  double north = 0;
  double east = 0;
  double down = 0;
  float speed = 0;  ///< Over ground
  /// Over ground: radians clockwise from true north. While it stands, that of the last motion, if there was one.
  std::optional<float> course;
};

/// Metres, seconds and metres per second. The odometers are saved; the rest starts from zero in each run.
struct TripStatistics {
  double odometer = 0;
  double tripOdometer = 0;
  double distance = 0;
  double movingTime = 0;
  float maxSpeed = 0;
  int timerSeconds = 0;
  std::optional<WeekTime> stopwatchStart;  ///< GPS time; nothing while it is stopped
  double stopwatchAccumulated = 0;         ///< Before that start
};

enum class TargetKind { Route, GoTo, TrackBack };

/// Where a fix stands on the way to the target. Metres, seconds, metres per second, and radians from true north.
struct NavigationData {
  LatLon position;
  WeekTime time;

  TargetKind targetKind = TargetKind::GoTo;
  int route = -1;  ///< -1 unless a route is followed
  int leg = 0;     ///< Counted in the direction of travel
  LatLon from;
  LatLon target;
  BoundedText<8> targetName;
  int targetSymbol = 0;
  float desiredTrack = 0;  ///< The leg's course at its start

  float distance = 0;
  float nearest = std::numeric_limits<float>::infinity();  ///< That the unit has come to the target on this leg
  float bearing = 0;
  float crossTrack = 0;      ///< Never negative
  bool leftOfTrack = false;  ///< Looking along the leg
  float bearingError = 0;    ///< Between bearing and course over ground, 0 to pi
  bool turnLeft = false;
  float vmg = 0;  ///< Towards the target; 0 when moving away

  /// These three are 0 when too slow or too near to tell.
  float speedAlongLeg = 0;
  float timeToGo = 0;
  float eta = 0;  ///< GPS seconds of week

  bool arrived = false;  ///< The line that ends the last leg has been crossed
  bool within500Feet = false;
  bool within200Feet = false;
  bool nearLeg = false;  ///< Within about 10 nautical miles of it
};

}  // namespace plotvista
