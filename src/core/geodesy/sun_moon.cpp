#include "core/geodesy/sun_moon.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "base/gps_calendar.h"

// All angles here are degrees, as the almanacs give their series; `days` count from 2000-01-01 12:00.

namespace plotvista {
namespace {

constexpr double kDaysFromGpsEpochToJ2000 = 7300.5;
constexpr double kCosObliquity = 0.91775;
constexpr double kSinObliquity = 0.39715;
constexpr double kLunarParallax = 0.95;

double Sin(double degrees) { return std::sin(ToRadians(degrees)); }
double Cos(double degrees) { return std::cos(ToRadians(degrees)); }
double Asin(double sine) { return ToDegrees(std::asin(std::clamp(sine, -1.0, 1.0))); }

struct Equatorial {
  double rightAscension;
  double declination;
};

struct Horizontal {
  double azimuth;
  double altitude;
};

Equatorial EclipticToEquatorial(double longitude, double latitude) {
  const double y = Cos(latitude) * Sin(longitude);
  return {ToDegrees(std::atan2(kCosObliquity * y - kSinObliquity * Sin(latitude), Cos(latitude) * Cos(longitude))),
          Asin(kCosObliquity * Sin(latitude) + kSinObliquity * y)};
}

double SunMeanLongitude(double days) { return 280.46 + 0.98565 * days; }
double SunMeanAnomaly(double days) { return 357.5 + 0.9856 * days; }

Equatorial ComputeSunPosition(double days) {
  return EclipticToEquatorial(SunMeanLongitude(days) + 1.91 * Sin(SunMeanAnomaly(days)), 0);
}

Equatorial ComputeMoonPosition(double days) {
  const double meanLongitude = 218.32 + 13.1764 * days;
  const double anomaly = 134.96 + 13.06499 * days;
  const double fromNode = 93.27 + 13.22935 * days;
  const double twiceElongation = 235.7 + 24.3815 * days;
  const double longitude = meanLongitude + (6.29 - 1.27 * Cos(twiceElongation) + 0.43 * Cos(anomaly)) * Sin(anomaly) +
                           (0.66 + 1.27 * Cos(anomaly)) * Sin(twiceElongation) - 0.19 * Sin(SunMeanAnomaly(days)) -
                           0.23 * Sin(fromNode) * Cos(fromNode);
  const double latitude = (0.56 * Sin(anomaly) + 0.17 * Sin(twiceElongation)) * Cos(fromNode) +
                          (5.13 - 0.17 * Cos(twiceElongation)) * Sin(fromNode);
  return EclipticToEquatorial(longitude, latitude);
}

Horizontal EquatorialToHorizontal(Equatorial body, double siderealAngle, double latitude) {
  const double hourAngle = siderealAngle - body.rightAscension;
  const double towardsMeridian = Cos(hourAngle) * Cos(body.declination);
  const double north = Sin(body.declination) * Cos(latitude) - Sin(latitude) * towardsMeridian;
  const double east = -Sin(hourAngle) * Cos(body.declination);
  return {ToDegrees(WrapToTwoPi(std::atan2(east, north))),
          Asin(Cos(latitude) * towardsMeridian + Sin(body.declination) * Sin(latitude))};
}

double ApplyRefraction(double altitude) {
  constexpr double kSettingAltitude = -50.0 / 60;
  if (altitude < kSettingAltitude) return altitude;
  return altitude + 1.0 / 60 / std::tan(ToRadians(altitude + 8.6 / (altitude + 4.42)));
}

SkyPosition AsSeen(Horizontal body) {
  return {static_cast<int>(std::lround(body.azimuth)), static_cast<int>(ApplyRefraction(body.altitude))};
}

}  // namespace

SunMoonPositions ComputeSunMoonPositions(LatLon observer, int week, double secondsOfWeek) {
  const double days = 7.0 * week + secondsOfWeek / kSecondsPerDay - kDaysFromGpsEpochToJ2000;
  const double siderealAngle = 360 * std::fmod(days, 1) + SunMeanLongitude(days) + ToDegrees(observer.longitude);
  const double latitude = ToDegrees(observer.latitude);

  const Horizontal sun = EquatorialToHorizontal(ComputeSunPosition(days), siderealAngle, latitude);
  Horizontal moon = EquatorialToHorizontal(ComputeMoonPosition(days), siderealAngle, latitude);
  moon.altitude -= kLunarParallax * Cos(moon.altitude);
  return {AsSeen(sun), AsSeen(moon)};
}

}  // namespace plotvista
