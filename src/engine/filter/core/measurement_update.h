#pragma once

#include <optional>
#include <span>

#include "base/bounded_vector.h"
#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/satellites.h"
#include "engine/filter/core/state.h"

namespace plotvista::engine {

inline constexpr int kMaxKfpMeasurements = 16;

/// A code range, or the change of a carrier range over one epoch.
struct KfpMeasurement {
  SvNumber number;
  KfpVector design{};     ///< The unit vector from the satellite to the receiver, and 1 for the clock.
  double innovation = 0;  ///< Observed minus computed, m; after the update, the post-fit residual.
  double variance = 0;
};

using KfpMeasurementSet = BoundedVector<KfpMeasurement, kMaxKfpMeasurements>;

/// Takes a change of the state out of the innovations.
void SubtractStateChange(KfpMeasurementSet& set, const KfpVector& change);

struct CommonOffset {
  double mean = 0;
  double variance = 0;
};

/// Takes out of the innovations what they share: the receiver's clock, however far that has jumped. Those 1000 m or
/// more from the mean do not count towards it. The set is not empty.
CommonOffset EstimateCommonOffset(KfpMeasurementSet& set);

/// The 99 % quantile of the chi-square distribution; 0 below one degree of freedom, and constant from ten.
double ChiSquareThreshold(int degreesOfFreedom);

/// The Kalman update of `covariance`, guarded by a chi-square test: while that fails the worst measurement leaves the
/// set, up to three of them, and after that all do. Returns the correction to add to the state, which is already taken
/// out of the innovations; nothing when the innovations' covariance is singular. The set is not empty.
std::optional<KfpVector> GuardedUpdate(KfpMeasurementSet& set, KfpMatrix& covariance, EngineLog log);
/// The update of `covariance` alone, by what has passed that test. False as above.
bool ReduceCovariance(KfpMeasurementSet& set, KfpMatrix& covariance);

}  // namespace plotvista::engine
