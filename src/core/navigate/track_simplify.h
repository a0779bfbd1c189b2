#pragma once

#include <vector>

#include "core/store/track_log.h"

namespace plotvista {

/// At most `kMaxRoutePoints` of `points` that keep the shape of the track, both ends among them, in the same order.
/// `length` is that of the whole track in metres; what counts as a detail grows with it.
std::vector<TrackPoint> SimplifyTrack(std::vector<TrackPoint> points, float length);

}  // namespace plotvista
