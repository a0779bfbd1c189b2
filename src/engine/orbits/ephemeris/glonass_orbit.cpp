#include "engine/orbits/ephemeris/glonass_orbit.h"

#include <algorithm>
#include <cmath>

#include "engine/common/numeric/constants.h"
#include "engine/orbits/ephemeris/time_of_day.h"

namespace plotvista::engine {
namespace {

// The earth of PZ-90.
constexpr Vector3 kEarthRotation{0, 0, 7.292115e-5};     // rad/s
constexpr double kGravitationalConstant = 3.9860044e14;  // m^3/s^2
constexpr double kEquatorialRadius = 6378136.0;
constexpr double kSecondZonalCoefficient = -1.08262575e-3;  // not normalised

constexpr Vector3 kRotationToWgs84{0, 0, 1.9e-6};  // rad
constexpr Vector3 kShiftToWgs84{0, 2.5, 0};

constexpr double kRelativisticFactor = 2.2253e-17;  // 2 / c^2
constexpr int kMoscowOffset = 3 * 3600;

/// In a frame that does not rotate, and coincides with PZ-90 at the reference time.
struct Motion {
  Vector3 position;
  Vector3 velocity;

  Motion operator+(const Motion& other) const { return {position + other.position, velocity + other.velocity}; }
  Motion operator*(double factor) const { return {position * factor, velocity * factor}; }
};

Motion GloOrbitDerivatives(const Motion& motion, const GloEphemeris& ephemeris) {
  const Vector3& r = motion.position;
  const double inverseRadius = 1 / Norm(r);
  const double central = -kGravitationalConstant * Square(inverseRadius) * inverseRadius;
  if (ephemeris.smallClockTerm == GloEphemeris::kUnperturbedMark) return {motion.velocity, central * r};

  const double latitudeTerm = 5 * Square(r.z * inverseRadius);
  const double oblateness = 1.5 * kSecondZonalCoefficient * Square(kEquatorialRadius * inverseRadius);
  const double equatorial = 1 - (1 - latitudeTerm) * oblateness;
  const double polar = 1 - (3 - latitudeTerm) * oblateness;
  return {motion.velocity, central * Vector3{r.x * equatorial, r.y * equatorial, r.z * polar} + ephemeris.acceleration};
}

/// Steps of about three minutes, shorter over long spans.
int StepCount(double span) {
  constexpr double kStepFactor = 2.6591479484725;
  constexpr double kMaxSteps = 1000;
  const double length = std::abs(span);
  return static_cast<int>(std::clamp(length * (2e-7 * length + 0.002) * kStepFactor, 1.0, kMaxSteps));
}

/// The classical Runge-Kutta method.
Motion IntegrateGloOrbit(Motion motion, const GloEphemeris& ephemeris, double span) {
  const int steps = StepCount(span);
  const double step = span / steps;
  for (int i = 0; i < steps; ++i) {
    const Motion k1 = GloOrbitDerivatives(motion, ephemeris);
    const Motion k2 = GloOrbitDerivatives(motion + k1 * (step / 2), ephemeris);
    const Motion k3 = GloOrbitDerivatives(motion + k2 * (step / 2), ephemeris);
    const Motion k4 = GloOrbitDerivatives(motion + k3 * step, ephemeris);
    motion = motion + (k1 + k4) * (step / 6) + (k2 + k3) * (step / 3);
  }
  return motion;
}

/// A vector of the integration's frame along the axes of WGS-84, `elapsed` seconds after the reference time.
Vector3 ToWgs84Axes(const Vector3& v, double elapsed) {
  const double sine = std::sin(kEarthRotation.z * elapsed);
  const double cosine = std::cos(kEarthRotation.z * elapsed);
  const Vector3 pz90{v.x * cosine + v.y * sine, v.y * cosine - v.x * sine, v.z};
  return pz90 + Cross(kRotationToWgs84, pz90);
}

}  // namespace

bool IsValidGloEphemeris(const GloEphemeris& ephemeris) {
  const auto isNear = [](double value, double nominal, double limit) { return std::abs(value - nominal) < limit; };
  const bool times = ephemeris.timeOfWeek >= 0 && ephemeris.timeOfWeek < kSecondsPerWeek &&
                     ephemeris.timeOfFrame >= 0 && ephemeris.timeOfFrame < kSecondsPerDay && ephemeris.tb > 0 &&
                     ephemeris.tb < kSecondsPerDay;
  const bool clock = isNear(GlonassFrequency(Band::L1, ephemeris.channel), 1.55e9, 1.5e8) &&
                     isNear(ephemeris.tauN, 0, 1e-3) && isNear(ephemeris.gammaN, 0, 1e-5) &&
                     isNear(ephemeris.smallClockTerm, 0, 1e-3);
  const bool orbit = isNear(SquaredNorm(ephemeris.position), 6.5e14, 1e13) &&
                     isNear(SquaredNorm(ephemeris.velocity), 1.13e7, 1e7) &&
                     isNear(SquaredNorm(ephemeris.acceleration), 0, 5e-10);
  return ephemeris.health == 0 && times && clock && orbit;
}

GpsTime GloEphemerisRefTime(const GloEphemeris& ephemeris) {
  constexpr double kRoundingAllowance = 0.001;
  const double utc = std::trunc(ephemeris.tb + kRoundingAllowance) - kMoscowOffset;
  const GpsTime message{ephemeris.week, static_cast<double>(ephemeris.timeOfWeek)};
  return ResolveDay(message, utc < 0 ? utc + kSecondsPerDay : utc).Plus(ephemeris.leapSeconds);
}

SatelliteState ComputeGloSatellite(const GloEphemeris& ephemeris, double secondsOfWeek) {
  const double sinceReference = FoldIntoHalfWeek(secondsOfWeek - GloEphemerisRefTime(ephemeris).seconds);
  const double clock = ephemeris.gammaN * sinceReference - ephemeris.tauN;
  const double span = sinceReference - clock;

  const Motion start{ephemeris.position, ephemeris.velocity + Cross(kEarthRotation, ephemeris.position)};
  const Motion end = IntegrateGloOrbit(start, ephemeris, span);
  return {.position = ToWgs84Axes(end.position, span) + kShiftToWgs84,
          .velocity = ToWgs84Axes(end.velocity - Cross(kEarthRotation, end.position), span),
          .clockOffset = clock - kRelativisticFactor * Vec3Dot(end.position, end.velocity),
          .issue = ephemeris.issue};
}

}  // namespace plotvista::engine
