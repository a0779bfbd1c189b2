#include <array>
#include <cmath>
#include <complex>

#include "base/angles.h"
#include "core/geodesy/projections/latitudes.h"
#include "core/geodesy/projections/projection.h"

// Krüger's series in the third flattening n, to its fourth power, with the coefficients of C. F. F. Karney, "Transverse
// Mercator with an accuracy of a few nanometers" (2011). A point of the plane is northing + i easting.

namespace plotvista {
namespace {

using PlanePoint = std::complex<double>;
/// The factors of sin 2x, sin 4x, sin 6x and sin 8x.
using SineSeries = std::array<double, 4>;

PlanePoint Evaluate(const SineSeries& series, PlanePoint x) {
  PlanePoint sum;
  for (std::size_t k = 0; k < series.size(); ++k) sum += series[k] * std::sin(2.0 * (k + 1) * x);
  return sum;
}

double ThirdFlattening(const Ellipsoid& ellipsoid) { return ellipsoid.flattening / (2 - ellipsoid.flattening); }

/// Of a circle that is as long as a meridian.
double RectifyingRadius(const Ellipsoid& ellipsoid) {
  const double n = ThirdFlattening(ellipsoid), n2 = n * n;
  return ellipsoid.semiMajorAxis / (1 + n) * (1 + n2 / 4 + n2 * n2 / 64);
}

PlanePoint FromSphere(PlanePoint point, const Ellipsoid& ellipsoid) {
  const double n = ThirdFlattening(ellipsoid), n2 = n * n, n3 = n2 * n, n4 = n3 * n;
  const SineSeries alpha{n / 2 - 2 * n2 / 3 + 5 * n3 / 16 + 41 * n4 / 180, 13 * n2 / 48 - 3 * n3 / 5 + 557 * n4 / 1440,
                         61 * n3 / 240 - 103 * n4 / 140, 49561 * n4 / 161280};
  return point + Evaluate(alpha, point);
}

PlanePoint ToSphere(PlanePoint point, const Ellipsoid& ellipsoid) {
  const double n = ThirdFlattening(ellipsoid), n2 = n * n, n3 = n2 * n, n4 = n3 * n;
  const SineSeries beta{n / 2 - 2 * n2 / 3 + 37 * n3 / 96 - n4 / 360, n2 / 48 + n3 / 15 - 437 * n4 / 1440,
                        17 * n3 / 480 - 37 * n4 / 840, 4397 * n4 / 161280};
  return point - Evaluate(beta, point);
}

}  // namespace

GridPoint TransverseMercator::Forward(LatLon position, const Ellipsoid& ellipsoid) const {
  const double eastward = WrapToPi(position.longitude - origin.longitude);
  // On the far side of the earth the projection folds back, and can land inside a grid's window.
  if (std::abs(eastward) > kHalfPi) return {NAN, NAN};

  const double chi = ConformalLatitude(position.latitude, ellipsoid);
  const PlanePoint onSphere{std::atan2(std::sin(chi), std::cos(chi) * std::cos(eastward)),
                            std::atanh(std::cos(chi) * std::sin(eastward))};
  const PlanePoint start = FromSphere(ConformalLatitude(origin.latitude, ellipsoid), ellipsoid);
  const PlanePoint way = scale * RectifyingRadius(ellipsoid) * (FromSphere(onSphere, ellipsoid) - start);
  return {way.imag(), way.real()};
}

LatLon TransverseMercator::Inverse(GridPoint point, const Ellipsoid& ellipsoid) const {
  const PlanePoint start = FromSphere(ConformalLatitude(origin.latitude, ellipsoid), ellipsoid);
  const PlanePoint way = PlanePoint(point.northing, point.easting) / (scale * RectifyingRadius(ellipsoid));
  const PlanePoint onSphere = ToSphere(start + way, ellipsoid);
  if (std::abs(onSphere.real()) > kHalfPi) return {NAN, NAN};  // Beyond a pole.
  const double chi = std::asin(std::sin(onSphere.real()) / std::cosh(onSphere.imag()));
  const double eastward = std::atan2(std::sinh(onSphere.imag()), std::cos(onSphere.real()));
  return {LatitudeFromConformal(chi, ellipsoid), origin.longitude + eastward};
}

}  // namespace plotvista
