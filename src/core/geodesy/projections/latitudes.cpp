#include "core/geodesy/projections/latitudes.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

/// The factors of x, sin 2x, sin 4x, sin 6x and sin 8x.
using SineSeries = std::array<double, 5>;

double Evaluate(const SineSeries& series, double x) {
  double sum = series[0] * x;
  for (std::size_t k = 1; k < series.size(); ++k) sum += series[k] * std::sin(2 * k * x);
  return sum;
}

SineSeries MeridianSeries(const Ellipsoid& ellipsoid) {
  const double e2 = ellipsoid.EccentricitySquared(), e4 = e2 * e2, e6 = e4 * e2;
  return {1 - e2 / 4 - 3 * e4 / 64 - 5 * e6 / 256, -(3 * e2 / 8 + 3 * e4 / 32 + 45 * e6 / 1024),
          15 * e4 / 256 + 45 * e6 / 1024, -35 * e6 / 3072, 0};
}

}  // namespace

double MeridianArc(double latitude, const Ellipsoid& ellipsoid) {
  return ellipsoid.semiMajorAxis * Evaluate(MeridianSeries(ellipsoid), latitude);
}

double MeridianArcRate(double latitude, const Ellipsoid& ellipsoid) {
  const SineSeries series = MeridianSeries(ellipsoid);
  double rate = series[0];
  for (std::size_t k = 1; k < series.size(); ++k) rate += 2 * k * series[k] * std::cos(2 * k * latitude);
  return ellipsoid.semiMajorAxis * rate;
}

double ComputeConformalT(double latitude, const Ellipsoid& ellipsoid) {
  const double e = std::sqrt(ellipsoid.EccentricitySquared());
  const double eSine = e * std::sin(latitude);
  return std::tan(kPi / 4 - latitude / 2) * std::pow((1 + eSine) / (1 - eSine), e / 2);
}

double LatitudeFromConformalT(double t, const Ellipsoid& ellipsoid) {
  return LatitudeFromConformal(kHalfPi - 2 * std::atan(t), ellipsoid);
}

double ComputeParallelFactor(double latitude, const Ellipsoid& ellipsoid) {
  return std::cos(latitude) * ellipsoid.PrimeVerticalRadius(latitude) / ellipsoid.semiMajorAxis;
}

double ConformalLatitude(double latitude, const Ellipsoid& ellipsoid) {
  return kHalfPi - 2 * std::atan(ComputeConformalT(latitude, ellipsoid));
}

double LatitudeFromConformal(double chi, const Ellipsoid& ellipsoid) {
  const double e2 = ellipsoid.EccentricitySquared(), e4 = e2 * e2, e6 = e4 * e2, e8 = e6 * e2;
  return Evaluate({1, e2 / 2 + 5 * e4 / 24 + e6 / 12 + 13 * e8 / 360, 7 * e4 / 48 + 29 * e6 / 240 + 811 * e8 / 11520,
                   7 * e6 / 120 + 81 * e8 / 1120, 4279 * e8 / 161280},
                  chi);
}

double ClampedAsin(double sine) { return std::asin(std::clamp(sine, -1.0, 1.0)); }

}  // namespace plotvista
