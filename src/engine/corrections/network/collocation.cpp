#include "engine/corrections/network/collocation.h"

#include <cassert>
#include <cmath>

#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {

CovarianceModel CovarianceModel::From(const ExtraParams& extra) {
  CovarianceModel model;
  model.nugget *= extra.ValueOr(Extra::NetworkNuggetFactor, 1);
  if (extra.IsSet(Extra::NetworkLongitudeScale)) {
    model.longitudeScale = ToRadians(extra[Extra::NetworkLongitudeScale]);
    if (extra.IsSet(Extra::NetworkLatitudeScale)) model.latitudeScale = ToRadians(extra[Extra::NetworkLatitudeScale]);
  }
  return model;
}

double CovarianceModel::Between(const Llh& a, const Llh& b) const {
  const double r =
      std::hypot(WrapToPi(a.longitude - b.longitude) / longitudeScale, (a.latitude - b.latitude) / latitudeScale);
  return (1 + r) * std::exp(-r);
}

std::optional<double> Interpolate(std::span<const CollocationPoint> points, const Llh& place,
                                  const CovarianceModel& covariance) {
  const int count = static_cast<int>(points.size());
  assert(count <= kMaxCollocationPoints);
  if (count < 2) return std::nullopt;

  Arena<PackedSymMatrix::StorageFor(kMaxCollocationPoints) + 2 * kMaxCollocationPoints> arena;
  PackedSymMatrix weights(arena, count);
  weights.Assign(count, [&](int i, int j) {
    return i == j ? 1 + covariance.nugget : covariance.Between(points[i].position, points[j].position);
  });
  if (!weights.Invert()) return std::nullopt;

  DoubleVector values(arena, count);
  for (int i = 0; i < count; ++i) values[i] = points[i].value;
  double result = 0;
  for (int i = 0; i < count; ++i) result += covariance.Between(place, points[i].position) * weights.RowDot(i, values);
  return result;
}

}  // namespace plotvista::engine
