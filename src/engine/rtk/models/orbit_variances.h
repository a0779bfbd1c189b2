#pragma once

#include "engine/common/records/rtk_epoch.h"
#include "engine/common/settings/extra_params.h"

namespace plotvista::engine {

/// What the error of each satellite's broadcast orbit leaves in its single difference. The resolver adds it to the
/// ambiguities' variances before it searches.
class OrbitVariances {
 public:
  /// The two ends of the baseline, ECEF, and its length in metres.
  struct Stations {
    Vector3 base;
    Vector3 rover;
    double length = 0;
  };

  /// For the satellites with an L1 code. The error of those in `tracked` is projected from along-track, radial and
  /// cross-track sigmas, once their direction of flight is known; that of the others is a share of the length.
  void computeOrbitVariances(const RoverEpoch& rover, const Stations& stations, SvSet tracked,
                             const ExtraParams& extra);

  /// L1 cycles^2.
  const SvArray<double>& Values() const { return values_; }

 private:
  SvSet prevSatPositionSet_;
  SvArray<Vector3> prevSatPosition_;
  SvArray<double> values_;
};

}  // namespace plotvista::engine
