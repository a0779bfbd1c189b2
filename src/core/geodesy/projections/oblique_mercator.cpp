#include <cmath>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

namespace plotvista {
namespace {

/// The constants of Snyder's equations 9-11 to 9-24.
struct Aposphere {
  double A, B, D, E;
  double originLongitude = 0;  ///< Where the central line crosses the aposphere's equator
  double gamma = 0;            ///< The line's azimuth there
  double alpha = 0;            ///< Its azimuth at the centre
};

double HalfDifference(double x) { return (x - 1 / x) / 2; }
double HalfSum(double x) { return (x + 1 / x) / 2; }

void LayLineThrough(Aposphere& s, const ObliqueMercator::TwoPoints& line, const Ellipsoid& ellipsoid) {
  const double H = std::pow(ComputeConformalT(line.first.latitude, ellipsoid), s.B);
  const double L = std::pow(ComputeConformalT(line.second.latitude, ellipsoid), s.B);
  const double J = (s.E * s.E - L * H) / (s.E * s.E + L * H);
  const double P = (L - H) / (L + H);
  const double halfSpan = WrapToPi(line.first.longitude - line.second.longitude) / 2;
  s.originLongitude = line.first.longitude - halfSpan - std::atan(J * std::tan(s.B * halfSpan) / P) / s.B;
  s.gamma = std::atan(std::sin(s.B * WrapToPi(line.first.longitude - s.originLongitude)) / HalfDifference(s.E / H));
  s.alpha = std::asin(s.D * std::sin(s.gamma));  // No number when the line never reaches the centre's latitude
}

Aposphere AposphereOf(const ObliqueMercator& projection, const Ellipsoid& ellipsoid) {
  const double latitude = projection.centre.latitude;
  const double e2 = ellipsoid.EccentricitySquared();
  const double w = 1 - e2 * Squared(std::sin(latitude));
  const double B = std::sqrt(1 + e2 * std::pow(std::cos(latitude), 4) / (1 - e2));
  const double A = ellipsoid.semiMajorAxis * projection.scale * B * std::sqrt(1 - e2) / w;
  const double D = std::fmax(1, B * std::sqrt((1 - e2) / w) / std::cos(latitude));
  const double F = D + std::copysign(std::sqrt(D * D - 1), latitude);

  Aposphere s{A, B, D, F * std::pow(ComputeConformalT(latitude, ellipsoid), B)};
  if (projection.centralLine) {
    LayLineThrough(s, *projection.centralLine, ellipsoid);
  } else {
    s.alpha = projection.azimuth;
    s.gamma = std::asin(std::sin(s.alpha) / D);
    s.originLongitude = projection.centre.longitude - ClampedAsin(HalfDifference(F) * std::tan(s.gamma)) / B;
  }
  return s;
}

}  // namespace

GridPoint ObliqueMercator::Forward(LatLon position, const Ellipsoid& ellipsoid) const {
  constexpr double kAtPole = kHalfPi - 1e-7;
  const Aposphere s = AposphereOf(*this, ellipsoid);
  double along = position.latitude;
  double acrossSine = std::copysign(1, position.latitude) * std::sin(s.gamma);
  if (std::abs(position.latitude) <= kAtPole) {
    const double Q = s.E / std::pow(ComputeConformalT(position.latitude, ellipsoid), s.B);
    const double S = HalfDifference(Q);
    const double eastward = s.B * WrapToPi(position.longitude - s.originLongitude);
    const double V = std::sin(eastward);
    along = std::atan2(S * std::cos(s.gamma) + V * std::sin(s.gamma), std::cos(eastward));
    acrossSine = (S * std::sin(s.gamma) - V * std::cos(s.gamma)) / HalfSum(Q);
  }
  const double u = s.A / s.B * along;
  const double v = -s.A / s.B * std::atanh(acrossSine);
  return {v * std::cos(s.alpha) + u * std::sin(s.alpha), u * std::cos(s.alpha) - v * std::sin(s.alpha)};
}

LatLon ObliqueMercator::Inverse(GridPoint point, const Ellipsoid& ellipsoid) const {
  const Aposphere s = AposphereOf(*this, ellipsoid);
  const double v = point.easting * std::cos(s.alpha) - point.northing * std::sin(s.alpha);
  const double u = point.northing * std::cos(s.alpha) + point.easting * std::sin(s.alpha);
  const double Q = std::exp(-s.B * v / s.A);
  const double S = HalfDifference(Q);
  const double along = s.B * u / s.A;
  const double V = std::sin(along);
  const double U = (V * std::cos(s.gamma) + S * std::sin(s.gamma)) / HalfSum(Q);
  if (std::abs(U) >= 1) return {std::copysign(kHalfPi, U), s.originLongitude};
  const double t = std::pow(s.E / std::sqrt((1 + U) / (1 - U)), 1 / s.B);
  return {LatitudeFromConformalT(t, ellipsoid),
          s.originLongitude - std::atan2(S * std::cos(s.gamma) - V * std::sin(s.gamma), std::cos(along)) / s.B};
}

}  // namespace plotvista
