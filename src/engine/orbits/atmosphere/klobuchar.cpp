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
  const double time = std::fmod(kSecondsPerDay / 2 * longitudeInSemicircles + secondsOfWeek, kSecondsPerDay);
  return time < 0 ? time + kSecondsPerDay : time;
}

double Cubic(const std::array<double, 4>& c, double x) { return ((c[3] * x + c[2]) * x + c[1]) * x + c[0]; }

/// The daily rise of the delay above its value at night, in seconds.
struct DayTerm {
  double amplitude;
  double period;
};

DayTerm DayTermAt(const KlobucharCoefficients& coefficients, PiercePoint point) {
  return {std::max(Cubic(coefficients.alpha, point.geomagneticLatitude), 0.0),
          std::max(Cubic(coefficients.beta, point.geomagneticLatitude), kShortestPeriod)};
}

}  // namespace

void KlobucharParams::Update(const KlobucharCoefficients& received) {
  if (received != coefficients) ++changeCount;
  coefficients = received;
}

double KlobucharDelay(const KlobucharParams& parameters, double secondsOfWeek, double latitude, double longitude,
                      double elevation, double azimuth) {
  if (!parameters.IsValid()) return 0;
  const PiercePoint point = FindPiercePoint(latitude, longitude, elevation, azimuth);
  const auto [amplitude, period] = DayTermAt(parameters.coefficients, point);
  const double localTime = std::max(LocalTime(secondsOfWeek, point.longitude), kEarliestLocalTime);
  const double x = kBellWidthsPerPeriod * std::abs(localTime - kPeakLocalTime) / period;
  return (amplitude * std::exp(-0.5 * x * x * x) + kNightDelay) * kSpeedOfLight;
}

PublishedKlobuchar PublishedKlobucharDelay(const KlobucharCoefficients& coefficients, double secondsOfWeek,
                                           double latitude, double longitude, double elevation, double azimuth) {
  constexpr double kEndOfDay = 1.57;
  const PiercePoint point = FindPiercePoint(latitude, longitude, elevation, azimuth);
  const auto [amplitude, period] = DayTermAt(coefficients, point);
  const double x = kTwoPi * (LocalTime(secondsOfWeek, point.longitude) - kPeakLocalTime) / period;
  const double cosine = std::abs(x) < kEndOfDay ? 1 - Square(x) / 2 + Square(Square(x)) / 24 : 0;
  return {(amplitude * cosine + kNightDelay) * kSpeedOfLight, point.geomagneticLatitude * kPi};
}

double KlobucharObliquity(double elevation) {
  const double belowZenith = 0.53 - elevation / kPi;
  return 1 + 16 * belowZenith * belowZenith * belowZenith;
}

}  // namespace plotvista::engine
