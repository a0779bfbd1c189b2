#pragma once

#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// A position on the WGS-84 ellipsoid.
struct Llh {
  double latitude = 0;   ///< rad
  double longitude = 0;  ///< rad, within [-pi, pi]
  double height = 0;     ///< m above the ellipsoid
};

/// By iteration: within 0.1 mm from the ground up to the satellites. Near the earth's centre, where latitude has no
/// meaning, the result is finite and no more.
Llh EcefToLlh(const Vector3& ecef);
Vector3 LlhToEcef(const Llh& position);
/// Between half and twice the earth's radius from its centre: not the zeros that a receiver sends for "no position".
bool IsNearEarth(const Vector3& ecef);

/// The rotation from north, east, up to ECEF: its columns are those three directions.
Matrix3 ComputeRotation(double latitude, double longitude);

/// A point with its horizon.
struct LocalFrame {
  Vector3 origin;    ///< ECEF
  Llh position;      ///< of `origin`
  Matrix3 rotation;  ///< From north, east, up at `origin` to ECEF.
  bool valid = false;

  void SetOrigin(const Vector3& ecef);
};

struct AzimuthElevation {
  double azimuth = 0;    ///< rad from north through east, within [0, 2 pi)
  double elevation = 0;  ///< rad
};

/// The direction of a satellite. `localAxes` are from `ComputeRotation` at the receiver.
AzimuthElevation computeAzimuthElevation(const Matrix3& localAxes, const Vector3& receiver, const Vector3& satellite);

/// What the earth's turn during the signal's travel adds to the geometric range, m: up to about 40.
double SagnacTerm(const Vector3& satellite, const Vector3& receiver);

}  // namespace plotvista::engine
