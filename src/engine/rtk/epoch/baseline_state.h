#pragma once

#include <optional>

#include "engine/common/settings/configuration.h"
#include "engine/orbits/atmosphere/troposphere.h"
#include "engine/orbits/geodesy/coordinates.h"
#include "engine/rtk/filter/state_space.h"

namespace plotvista::engine {

/// Where the base station is. It survives every reset.
struct BasePosition {
  LocalFrame frame;  ///< Not valid until coordinates have come.
  DryWet zenithDelays;

  /// Returns the old position minus the new one: what a baseline must gain for the rover to stay. 0 the first time.
  Vector3 Update(const Vector3& ecef);
};

/// The point at which an epoch's observations are linearised. It follows the filter's baseline and clock states.
class BaselineState {
 public:
  explicit BaselineState(EngineLog log) : log_(log) {}

  /// Otherwise the next epoch starts the baseline afresh, from the codes.
  bool IsValid() const { return frame.valid; }
  void Invalidate() { frame.valid = false; }
  /// Makes it valid. `base` is ECEF.
  void moveBaselineFrame(const Vector3& base, const BaselineAndClock& estimate);

  /// Whenever the baseline starts afresh, it starts from here if the codes agree. The vector may also be the rover's
  /// ECEF position; the sigmas are along north, east and up.
  void setKnownBaseLine(const KnownBaseline& known);
  void disalbeKnownBaseLine();
  const std::optional<KnownBaseline>& Known() const { return known_; }

  LocalFrame frame = {.rotation = Matrix3::Identity()};  ///< At the rover.
  Vector3 vector;                                        ///< Rover minus base, metres.
  double clockTerm = 0;                                  ///< The rover's clock minus the base's, metres.

 private:
  EngineLog log_;
  std::optional<KnownBaseline> known_;
};

/// The ECEF covariance of independent errors along north, east and up. `localAxes` are from `ComputeRotation` there.
Matrix3 computeBaselineCovariance(const Matrix3& localAxes, const Vector3& sigmas);

}  // namespace plotvista::engine
