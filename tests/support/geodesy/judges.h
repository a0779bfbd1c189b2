#pragma once

#include <string>
#include <vector>

#include "base/angles.h"
#include "core/geodesy/ellipsoid.h"
#include "tests/support/core/test_core.h"

// PROJ and GeographicLib, run as programs, and what their callers share.

namespace plotvista::test {

using Rows = std::vector<std::vector<double>>;

/// Every crossing of `count` parallels and `count` meridians, corners included.
std::vector<LatLon> Lattice(LatLon southWest, LatLon northEast, int count = 5);

/// On the WGS84 ellipsoid, for points close together.
double MetresApart(LatLon a, LatLon b);

/// The judge's output line for each row of input. `command` is split at its blanks.
std::vector<std::string> AskForLines(const std::string& command, const Rows& input);
Rows AskForNumbers(const std::string& command, const Rows& input);

/// "+a=... +f=..."
std::string ProjEllipsoid(const Ellipsoid& ellipsoid);

/// The easting and northing of each position by PROJ.
Rows ProjectWithProj(const std::string& definition, const Ellipsoid& ellipsoid, const std::vector<LatLon>& positions);

}  // namespace plotvista::test
