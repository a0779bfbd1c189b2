#pragma once

namespace plotvista {

/// Turns the track into the first free route, oldest point first, through at most 31 new waypoints that keep its shape
/// (T01P01, T01P02 ...). Returns their number; 0, with nothing created, when there is no track to speak of, no free
/// route or no room for the waypoints. They lie on the ground, `antennaHeight` metres below the track.
int CreateBacktrackRoute(double antennaHeight = 0);

}  // namespace plotvista
