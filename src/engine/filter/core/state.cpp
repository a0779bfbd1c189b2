#include "engine/filter/core/state.h"

#include "engine/common/numeric/double_vector.h"

namespace plotvista::engine {

KfpVector Scaled(KfpVector v, double factor) {
  for (double& element : v) element *= factor;
  return v;
}

KfpMatrix Scaled(KfpMatrix m, double factor) {
  for (KfpVector& row : m) row = Scaled(row, factor);
  return m;
}

KfpVector Product(const KfpMatrix& m, const KfpVector& v) {
  return {Dot(m[0], v), Dot(m[1], v), Dot(m[2], v), Dot(m[3], v)};
}

void Add(KfpMatrix& target, const KfpMatrix& m) {
  for (int row = 0; row < kKfpStates; ++row) AddScaled(target[row], 1, m[row]);
}

KfpMatrix TransformCovariance(const KfpMatrix& transform, const KfpMatrix& covariance) {
  KfpMatrix result{};
  for (int i = 0; i < kKfpStates; ++i) {
    const KfpVector row = Product(covariance, transform[i]);
    for (int j = 0; j <= i; ++j) result[i][j] = result[j][i] = Dot(row, transform[j]);
  }
  return result;
}

}  // namespace plotvista::engine
