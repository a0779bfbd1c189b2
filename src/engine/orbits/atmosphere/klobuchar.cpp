#include "engine/orbits/atmosphere/klobuchar.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/gps_calendar.h"
#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

constexpr double kHighestLatitude = 0.416;  // semicircles
constexpr double kNightDelay = 5e-9;        // s
constexpr double kShortestPeriod = 72000;
constexpr double kEarliestLocalTime = 4 * 3600;
constexpr double kPeakLocalTime = 14 * 3600;
constexpr double kBellWidthsPerPeriod = 7;

/// In semicircles.
struct PiercePoint {
  double geomagneticLatitude;
  double longitude;
};

PiercePoint FindPiercePoint(double latitude, double longitude, double elevation, double azimuth) {
  const double earthAngle = 0.0137 / (elevation / kPi + 0.11) - 0.022;
  const double pointLatitude =
      std::clamp(latitude / kPi + earthAngle * std::cos(azimuth), -kHighestLatitude, kHighestLatitude);
  const double pointLongitude = longitude / kPi + earthAngle * std::sin(azimuth) / std::cos(pointLatitude * kPi);
  return {pointLatitude + 0.064 * std::cos((pointLongitude - 1.617) * kPi), pointLongitude};
}

double LocalTime(double secondsOfWeek, double longitudeInSemicircles) {
  double time = std::fmod(kSecondsPerDay / 2 * longitudeInSemicircles + secondsOfWeek, kSecondsPerDay);
  if (time < 0) time += kSecondsPerDay;
  return std::max(time, kEarliestLocalTime);
}

double Cubic(const std::array<double, 4>& c, double x) { return ((c[3] * x + c[2]) * x + c[1]) * x + c[0]; }

}  // namespace

void KlobucharParams::Update(const KlobucharCoefficients& received) {
  if (received != coefficients) ++changeCount;
  coefficients = received;
}

double KlobucharDelay(const KlobucharParams& parameters, double secondsOfWeek, double latitude, double longitude,
                      double elevation, double azimuth) {
  if (!parameters.IsValid()) return 0;
  const PiercePoint point = FindPiercePoint(latitude, longitude, elevation, azimuth);
  const double amplitude = std::max(Cubic(parameters.coefficients.alpha, point.geomagneticLatitude), 0.0);
  const double period = std::max(Cubic(parameters.coefficients.beta, point.geomagneticLatitude), kShortestPeriod);
  const double x = kBellWidthsPerPeriod * std::abs(LocalTime(secondsOfWeek, point.longitude) - kPeakLocalTime) / period;
  return (amplitude * std::exp(-0.5 * x * x * x) + kNightDelay) * kSpeedOfLight;
}

}  // namespace plotvista::engine
