#pragma once

#include "core/geodesy/position.h"

// World models, interpolated bilinearly in tables with a node every 10 degrees.

namespace plotvista {

/// Metres of the geoid above the WGS84 ellipsoid. EGM96 to the metre at the nodes; between them it is 3.4 m off (rms),
/// and up to 25 m. A position within 0.02 degree of the thread's last one gets that one's height again.
float GetGeoidHeight(LatLon position);
/// A height above the ellipsoid, as maps have it.
inline float HeightAboveSea(const GeodeticPosition& place) { return place.height - GetGeoidHeight(place.latLon); }

/// The magnetic declination in a GPS week: radians, east positive. It is the IGRF of 2000.0 carried on at its rate of
/// that time, good to about 1.5 degrees at middle latitudes in 2026. Near a magnetic pole it can pass pi.
float ComputeMagneticVariation(LatLon position, int week);

}  // namespace plotvista
