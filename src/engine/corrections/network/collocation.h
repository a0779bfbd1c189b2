#pragma once

#include <optional>
#include <span>

#include "base/angles.h"
#include "engine/common/settings/extra_params.h"
#include "engine/orbits/geodesy/coordinates.h"

// Least-squares collocation: predicts a smooth field at one place from its values at others.

namespace plotvista::engine {

inline constexpr int kMaxCollocationPoints = 33;

/// A second-order Markov covariance, (1 + r) exp(-r), over distances in latitude and longitude.
struct CovarianceModel {
  double nugget = 1.0 / (300 * 300);  ///< A value's own noise, as a part of the field's variance.
  double latitudeScale = ToRadians(30);
  double longitudeScale = ToRadians(30);

  static CovarianceModel From(const ExtraParams& extra);

  double Between(const Llh& a, const Llh& b) const;
};

struct CollocationPoint {
  Llh position;
  double value = 0;
};

/// Nothing for fewer than two points, and when their covariance is singular.
std::optional<double> Interpolate(std::span<const CollocationPoint> points, const Llh& place,
                                  const CovarianceModel& covariance);

}  // namespace plotvista::engine
