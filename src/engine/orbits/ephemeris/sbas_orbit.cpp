#include "engine/orbits/ephemeris/sbas_orbit.h"

#include <cmath>

#include "engine/orbits/ephemeris/time_of_day.h"

namespace plotvista::engine {
namespace {

constexpr int kLatestT0 = 86384;
constexpr Vector3 kPositionLimit{42949673.0, 42949673.0, 6710886.4};
constexpr Vector3 kVelocityLimit{40.96, 40.96, 524.288};
constexpr Vector3 kAccelerationLimit{0.0064, 0.0064, 0.032};
constexpr double kClockOffsetLimit = 9.537e-7;
constexpr double kClockDriftLimit = 1.1642e-10;

bool IsWithin(const Vector3& v, const Vector3& limit) {
  return std::abs(v.x) <= limit.x && std::abs(v.y) <= limit.y && std::abs(v.z) <= limit.z;
}

}  // namespace

bool IsValidSbasEphemeris(const SbasEphemeris& ephemeris) {
  return ephemeris.t0 >= 0 && ephemeris.t0 <= kLatestT0 && IsWithin(ephemeris.position, kPositionLimit) &&
         IsWithin(ephemeris.velocity, kVelocityLimit) && IsWithin(ephemeris.acceleration, kAccelerationLimit) &&
         std::abs(ephemeris.aGf0) <= kClockOffsetLimit && std::abs(ephemeris.aGf1) <= kClockDriftLimit;
}

GpsTime SbasEphemerisRefTime(const SbasEphemeris& ephemeris) {
  return ResolveDay({ephemeris.week, static_cast<double>(ephemeris.timeOfWeek)}, ephemeris.t0);
}

SatelliteState ComputeSbasSatellite(const SbasEphemeris& ephemeris, double secondsOfWeek) {
  const double sinceT0 = FoldIntoHalfDay(std::fmod(secondsOfWeek, kSecondsPerDay) - ephemeris.t0);
  const double clock = ephemeris.aGf1 * sinceT0 + ephemeris.aGf0;
  const double span = sinceT0 - clock;
  return {.position = ephemeris.position + ephemeris.velocity * span + ephemeris.acceleration * (0.5 * span * span),
          .velocity = ephemeris.velocity + ephemeris.acceleration * span,
          .clockOffset = clock,
          .issue = ephemeris.issue,
          .quality = ephemeris.quality};
}

}  // namespace plotvista::engine
