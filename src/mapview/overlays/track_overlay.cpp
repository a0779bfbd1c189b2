#include "mapview/overlays/track_overlay.h"

#include <cmath>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/track_log.h"
#include "mapview/overlays/overlay_geometry.h"

namespace plotvista {
namespace {

constexpr double kGapSeconds = 4 * 3600;

void DrawTrackSegment(MapPainter& painter, const MapWorld& world, const TrackPoint& from, LatLon to, WeekTime toTime) {
  if (std::abs(toTime - from.time) >= kGapSeconds) return;
  const Segment segment = ProjectLeg(world, from.Position(), to);
  if (segment.from != segment.to) painter.DrawLine(segment, kTrackColour);
}

}  // namespace

void DrawTrackHistory(MapPainter& painter, const MapWorld& world) {
  if (!ReadSettings(setting::ShowTrackLines)) return;
  const std::vector<TrackPoint> points = GetTrackPoints();
  for (std::size_t i = 1; i < points.size(); ++i) {
    DrawTrackSegment(painter, world, points[i - 1], points[i].Position(), points[i].time);
  }
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (fix && !points.empty() && ReadSettings(setting::TrackMode) != TrackMode::Off) {
    DrawTrackSegment(painter, world, points.back(), fix->position, fix->time);
  }
}

}  // namespace plotvista
