#include "mapview/render/map_frames.h"

#include <array>
#include <span>
#include <vector>

#include "mapview/gfx/map_colours.h"

namespace plotvista {
namespace {

constexpr CasedPen kOutlinePen = {1, colour::Black};
constexpr CasedPen kSheetPen = {2, colour::Yellow};

std::vector<Point> ClosedRingOnScreen(const ViewTransform& view, std::span<const MapPoint> corners) {
  std::vector<Point> ring;
  for (const MapPoint corner : corners) ring.push_back(view.WorldToScreen(corner));
  ring.push_back(ring.front());
  return ring;
}

}  // namespace

void DrawMapBackground(MapPainter& painter, const ViewTransform& view, const MapInfo& map, bool marine) {
  if (map.drawState != MapDrawing::Drawn || !map.outlineIsBox) return;
  RingList box;
  box.Add(ClosedRingOnScreen(view, map.outline));
  painter.FillPolygon(box, marine ? SlotColour(map.backgroundColour) : colour::White);
}

void DrawMapOutline(MapPainter& painter, const ViewTransform& view, const MapInfo& map) {
  if (map.drawState != MapDrawing::Drawn && map.drawState != MapDrawing::OutlineOnly) return;
  painter.DrawCasedPolyline(ClosedRingOnScreen(view, map.outline), kOutlinePen);
}

void DrawLayerControlFrame(MapPainter& painter, const ViewTransform& view, const MapInfo& map) {
  if (!map.layerControl.currentEntry) return;
  const auto& [min, max] = map.layerControl.entries[*map.layerControl.currentEntry].box;
  const std::array<MapPoint, 4> corners = {min, {max.x, min.y}, max, {min.x, max.y}};
  painter.DrawCasedPolyline(ClosedRingOnScreen(view, corners), kSheetPen);
}

}  // namespace plotvista
