#pragma once

#include "engine/rtk/filter/time_update.h"

namespace plotvista::engine {

/// One step of the filter in time, x <- F x and P <- F P F' + Q. F is the identity but for two things: ionosphere and
/// troposphere fade, and baseline and clock move by their velocities.
struct StateTransition {
  /// Starts with nothing fading and no noise.
  StateTransition(StackAllocator& allocator, int dimension, double seconds);

  /// Makes a state a first-order Gauss-Markov process with this steady variance.
  void SetFading(int state, double factor, double variance);

  double interval;        ///< Seconds.
  DoubleVector diagonal;  ///< Of F.
  PackedSymMatrix noise;  ///< Q
};

/// Fills in all states before the baseline. Their noise grows with `noiseInterval`, not with the real interval.
void buildStateNoise(const RtkFilter& filter, double noiseInterval, const CarrierFlags& flags,
                     StateTransition& transition);
/// Fills in baseline, clock and their velocities.
void buildMotionNoise(const RtkFilter& filter, const Matrix3& localAxes, StateTransition& transition);
void projectStates(FilterStateSpace& space, const StateTransition& transition);

/// The ECEF covariance in cycles^2 of sigmas in metres along the horizon and the vertical.
Matrix3 localCovariance(const Matrix3& localAxes, double horizontalSigma, double verticalSigma);

}  // namespace plotvista::engine
