#include "tools/sky/atmosphere.h"

#include <algorithm>

#include "base/angles.h"

namespace plotvista::sky {
namespace {

double Cubic(const std::array<double, 4>& terms, double x) {
  return terms[0] + x * (terms[1] + x * (terms[2] + x * terms[3]));
}

}  // namespace

double IonosphereDelay(const Klobuchar& model, const Geodetic& place, LookAngles direction, Instant time) {
  // Angles are semicircles, as in the standard.
  const double elevation = direction.elevation / kPi;
  const double earthAngle = 0.0137 / (elevation + 0.11) - 0.022;
  const double latitude = std::clamp(place.latitude / kPi + earthAngle * std::cos(direction.azimuth), -0.416, 0.416);
  const double longitude = place.longitude / kPi + earthAngle * std::sin(direction.azimuth) / std::cos(latitude * kPi);
  const double magneticLatitude = latitude + 0.064 * std::cos((longitude - 1.617) * kPi);
  const double localTime = std::fmod(43200 * longitude + SecondsOfWeek(time) + kSecondsPerWeek, kSecondsPerDay);

  const double amplitude = std::max(0.0, Cubic(model.alpha, magneticLatitude));
  const double period = std::max(72000.0, Cubic(model.beta, magneticLatitude));
  const double x = kTwoPi * (localTime - 50400) / period;
  // The standard cuts the series off at |x| = 1.57, just above zero. Going on to zero spares the carrier a step.
  const double daytime = std::abs(x) < 2 ? std::max(0.0, 1 - x * x / 2 + x * x * x * x / 24) : 0;
  const double obliquity = 1 + 16 * std::pow(0.53 - elevation, 3);
  return kSpeedOfLight * obliquity * (5e-9 + amplitude * daytime);
}

double TroposphereDelay(const Geodetic& place, double elevation) {
  const double height = std::clamp(place.height, -500.0, 11000.0);
  const double pressure = 1013.25 * std::pow(1 - 2.25577e-5 * height, 5.25588);  // hPa
  const double celsius = 15 - 0.0065 * height;
  const double vapour = 0.5 * 6.112 * std::exp(17.62 * celsius / (243.12 + celsius));  // hPa, by Magnus
  const double dry = 0.0022768 * pressure / (1 - 0.00266 * std::cos(2 * place.latitude) - 2.8e-7 * height);
  const double wet = 0.002277 * (1255 / (celsius + 273.15) + 0.05) * vapour;
  return (dry + wet) * 1.001 / std::sqrt(0.002001 + std::pow(std::sin(elevation), 2));
}

}  // namespace plotvista::sky
