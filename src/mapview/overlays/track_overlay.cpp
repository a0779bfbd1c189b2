#include "mapview/overlays/track_overlay.h"

#include <cmath>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "mapview/overlays/overlay_geometry.h"

namespace plotvista {
namespace {

/// Nothing across a pause, or within one pixel.
std::optional<Segment> TrackSegment(const MapWorld& world, const TrackPoint& from, LatLon to, WeekTime toTime) {
  if (std::abs(toTime - from.time) >= kTrackGapSeconds) return std::nullopt;
  const Segment segment = ProjectLeg(world, from.Position(), to);
  return segment.from == segment.to ? std::nullopt : std::optional(segment);
}

}  // namespace

void DrawTrackHistory(MapPainter& painter, const MapWorld& world) {
  if (!ReadSettings(setting::ShowTrackLines)) return;
  const std::vector<TrackPoint> points = GetTrackPoints();
  for (std::size_t i = 1; i < points.size(); ++i) {
    const std::optional<Segment> segment = TrackSegment(world, points[i - 1], points[i].Position(), points[i].time);
    if (segment) painter.DrawLine(*segment, kTrackColour);
  }
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (!fix || points.empty() || ReadSettings(setting::TrackMode) == TrackMode::Off) return;
  if (const auto unrecorded = TrackSegment(world, points.back(), fix->position, fix->time))
    painter.InvertLine(*unrecorded);
}

}  // namespace plotvista
