#pragma once

#include "core/geodesy/ellipsoid.h"

// The functions of latitude that the projections share. Equation numbers are Snyder's.

namespace plotvista {

/// Metres along the meridian from the equator (3-21), and how fast that grows with the latitude (18-17).
double MeridianArc(double latitude, const Ellipsoid& ellipsoid);
double MeridianArcRate(double latitude, const Ellipsoid& ellipsoid);

/// Snyder's t (15-9): 0 at the north pole, 1 on the equator.
double ComputeConformalT(double latitude, const Ellipsoid& ellipsoid);
double LatitudeFromConformalT(double t, const Ellipsoid& ellipsoid);

/// Snyder's m (14-15): the parallel's radius in units of the semi-major axis.
double ComputeParallelFactor(double latitude, const Ellipsoid& ellipsoid);

/// Snyder's chi (3-1) and its inverse (3-5).
double ConformalLatitude(double latitude, const Ellipsoid& ellipsoid);
double LatitudeFromConformal(double chi, const Ellipsoid& ellipsoid);

/// The arc sine of a value that rounding may have carried just past 1.
double ClampedAsin(double sine);

constexpr double Squared(double value) { return value * value; }

}  // namespace plotvista
