#pragma once

#include <optional>

#include "core/geodesy/position.h"

namespace plotvista {

/// Metres.
struct LocalOffset {
  double east = 0;
  double north = 0;
  double up = 0;
};

/// Rotates a difference of two ECEF positions into the horizon at `place`.
LocalOffset EcefDeltaToLocal(const Ecef& delta, LatLon place);

/// Metres.
struct StakeoutOffset {
  double east = 0;
  double north = 0;
  std::optional<double> up;  ///< From the foot of the antenna pole to the waypoint's height, if that is known
};

/// The way from the current fix to the waypoint being navigated to, on the ellipsoid and at the height of the fix: the
/// sphere of navigation would be millimetres off in each metre. Nothing without a destination or a current position.
std::optional<StakeoutOffset> ComputeStakeoutOffset();
/// The horizontal length of that way.
std::optional<double> ComputeStakeoutDistance();

}  // namespace plotvista
