#pragma once

#include "core/geodesy/projections/projection.h"

namespace plotvista {

inline constexpr int kUtmZoneCount = 60;

/// 1 to 60, with the wider zones of south-west Norway and of Svalbard.
int UtmZoneOf(LatLon position);

/// Radians.
double UtmCentralMeridian(int zone);

TransverseMercator UtmProjection(int zone);

}  // namespace plotvista
