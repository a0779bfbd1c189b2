#include "engine/corrections/sbas/iono_shell.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "engine/common/numeric/constants.h"

namespace plotvista::engine {
namespace {

/// The earth's radius over the shell's.
constexpr double kRadiusRatio = 0.9479796561811985;
constexpr double kPolarLatitude = ToRadians(70);
constexpr double kVarianceWithoutModel = 100;

double BoundedAsin(double sine) { return std::asin(std::clamp(sine, -1.0, 1.0)); }

/// DO-229's bound on the broadcast model's error, in metres.
double BroadcastErrorBound(double geomagneticDegrees) {
  const double fromEquator = std::abs(geomagneticDegrees);
  if (fromEquator < 20) return 9;
  return fromEquator < 55 ? 4.5 : 6;
}

}  // namespace

PiercePoint SbasPiercePoint(const Llh& receiver, AzimuthElevation direction) {
  const double earthAngle = kHalfPi - direction.elevation - std::asin(kRadiusRatio * std::cos(direction.elevation));
  const double northward = std::cos(direction.azimuth);
  const double latitude = BoundedAsin(std::sin(receiver.latitude) * std::cos(earthAngle) +
                                      std::cos(receiver.latitude) * std::sin(earthAngle) * northward);
  const double eastward = BoundedAsin(std::sin(earthAngle) * std::sin(direction.azimuth) / std::cos(latitude));

  const double fromEquator = std::abs(receiver.latitude);
  const double poleward = receiver.latitude > 0 ? northward : -northward;
  const bool beyondPole =
      fromEquator > kPolarLatitude && std::tan(earthAngle) * poleward > std::tan(kHalfPi - fromEquator);
  return {ToDegrees(latitude), ToDegrees(receiver.longitude + (beyondPole ? kPi - eastward : eastward))};
}

double SbasObliquity(double elevation) { return 1 / std::sqrt(1 - Square(kRadiusRatio * std::cos(elevation))); }

VerticalDelay SbasKlobucharVertical(const KlobucharCoefficients& coefficients, GridPoint point, double secondsOfDay) {
  if (coefficients == KlobucharCoefficients{}) return {0, kVarianceWithoutModel};
  constexpr double kSigmasPerBound = 5;
  const PublishedKlobuchar model = PublishedKlobucharDelay(coefficients, secondsOfDay, ToRadians(point.latitude),
                                                           ToRadians(point.longitude), kHalfPi, 0);
  const double obliquity = KlobucharObliquity(kHalfPi);
  const double bound = std::max(model.delay, BroadcastErrorBound(ToDegrees(model.geomagneticLatitude)));
  return {obliquity * model.delay, Square(obliquity * bound / kSigmasPerBound)};
}

}  // namespace plotvista::engine
