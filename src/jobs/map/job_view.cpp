#include "jobs/map/job_view.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <ranges>
#include <set>
#include <span>
#include <tuple>
#include <utility>

#include "base/text.h"
#include "mapstore/vector/map_metric.h"
#include "mapview/art/map_art.h"
#include "mapview/geometry/grid_projection.h"
#include "mapview/overlays/overlay_geometry.h"
#include "platform/threads/locks.h"

namespace plotvista {
namespace {

constexpr UnitFrame kVertexFrame{.scale = {kDegreesPerVertexUnit, kDegreesPerVertexUnit}};
constexpr double kTurn = 36e6;  ///< Once round the earth, in vertex units.

constexpr int kGridSymbol = 22;  ///< The last of the symbols.
constexpr int kWidestLine = 16;

/// Pixels for one degree.
constexpr double kLabelsAboveScale = 50;
/// Features of several parts do not count towards it.
constexpr int kCrowd = 17;
constexpr int kLabelAbovePoint = 17;
constexpr Point kLabelBesideVertex{2, -8};

// In pixels from the cursor: a point is harder to hit than a line.
constexpr double kReach = 4;
constexpr double kReachOfPoints = 6;

bool IsShown(const ActiveJob& job, const FeatureIndexEntry& feature) {
  return feature.geometry && (*job.isFeatureTypeVisible)[feature.typeIndex];
}

/// Not brought back from beyond the date line, so that neighbouring pixels stay neighbours.
JobVertex ScreenToVertex(const MapWorld& world, Point pixel) {
  const UnitPoint units = kVertexFrame.ToUnits(world.View().ScreenToWorld(pixel));
  return {units.x, units.y};
}

/// The same place within half a turn of `x`, beyond the date line if need be.
JobVertex Beside(int x, JobVertex vertex) {
  return {x + static_cast<int>(std::remainder(static_cast<double>(vertex.x) - x, kTurn)), vertex.y};
}

/// In one piece, also when it crosses the date line.
std::vector<JobVertex> OutlineBeside(int x, const FeatureGeometry::Part& part) {
  std::vector<JobVertex> outline = part.vertices;
  if (!outline.empty()) x = Beside(x, outline.front()).x;
  for (JobVertex& vertex : outline) vertex = Beside(x, vertex);
  return outline;
}

/// From vertices to the pixels of one view.
struct VertexProjection : GridProjection {
  explicit VertexProjection(const MapWorld& world)
      : GridProjection(world.View(), kVertexFrame), centre(ScreenToVertex(world, kMapImageCentre).x) {}

  Point PixelOf(JobVertex vertex) const {
    const auto [x, y] = Beside(centre, vertex);
    return FixedToScreen({x, y});
  }

  int centre;
};

bool IsGeometryVisible(const FeatureGeometry& geometry, const VertexProjection& projection) {
  const auto [min, max] = geometry.Box();
  const double width = static_cast<double>(max.x) - min.x;
  if (width < 0) return false;
  if (width > kTurn / 2) return true;  // It crosses the date line, and the box says no more.
  const int west = Beside(projection.centre, min).x;
  const UnitBox box{{west, min.y}, {west + static_cast<int>(width), max.y}};
  return projection.FixedRectToScreenBox(box).Overlaps(kMapImageRect);
}

// A library comes from outside: what it says beyond our tables is drawn in the default way.

Colour ColourOf(const FeatureType& type) {
  return kPalette[type.colour >= 0 && type.colour < std::ssize(kPalette) ? type.colour : FeatureTypeRecord().colour];
}

int LineWidthOf(const FeatureType& type) {
  return type.lineWidth >= 1 && type.lineWidth <= kWidestLine ? type.lineWidth : FeatureTypeRecord().lineWidth;
}

void DrawFeatureGeometry(MapPainter& painter, const FeatureGeometry& geometry, const FeatureType& type,
                         const VertexProjection& projection) {
  for (const FeatureGeometry::Part& part : geometry.Parts()) {
    std::vector<Point> pixels;
    for (const auto [x, y] : OutlineBeside(projection.centre, part)) {
      const Point pixel = projection.FixedToScreen({x, y});
      if (pixels.empty() || pixel != pixels.back()) pixels.push_back(pixel);
    }
    painter.DrawCasedPolyline(pixels, {LineWidthOf(type), ColourOf(type), ColourOf(type)});
  }
}

struct FeatureLabel {
  int typeIndex = 0;
  FeatureShape shape{};
  Point anchor;
};

void AddLabels(const FeatureIndexEntry& feature, const VertexProjection& projection,
               std::vector<FeatureLabel>& labels) {
  for (const FeatureGeometry::Part& part : feature.geometry->Parts()) {
    if (part.vertices.empty()) continue;
    const Point anchor = projection.PixelOf(part.vertices.front());
    if (IsInMapArea(anchor)) labels.push_back({feature.typeIndex, feature.geometry->GetKind(), anchor});
  }
}

void DrawLabel(MapPainter& painter, const FeatureLabel& label, const FeatureType& type) {
  if (type.shape == FeatureShape::Grid) return;
  const std::string_view name = TrimRight(type.name);
  const MapTextStyle style{type.labelFont == 0 ? map_font::LargeLabel : map_font::Label, ColourOf(type),
                           TextBacking::Halo};
  const Point offset = label.shape == FeatureShape::Point ? Point{-TextWidth(name, style.font) / 2, -kLabelAbovePoint}
                                                          : kLabelBesideVertex;
  painter.DrawText(label.anchor + offset, name, style);
}

/// Thousands of features can lie on one pixel. Of equal labels there only the last is drawn, which covers the others.
void DrawLabels(MapPainter& painter, std::span<const FeatureLabel> labels, const JobContainer& job) {
  std::set<std::tuple<int, FeatureShape, int, int>> places;
  std::vector<FeatureLabel> topmost;
  for (const FeatureLabel& label : labels | std::views::reverse) {
    const auto& [typeIndex, shape, anchor] = label;
    if (places.emplace(typeIndex, shape, anchor.x, anchor.y).second) topmost.push_back(label);
  }
  for (const FeatureLabel& label : topmost | std::views::reverse) DrawLabel(painter, label, job.types[label.typeIndex]);
}

/// In pixels. The vertices are not rounded to whole ones, or neighbours would often be equally near.
double DistanceSquared(const MapWorld& world, Point pixel, const FeatureGeometry& geometry) {
  const MapPoint at = ToExact(pixel);
  double nearest = std::numeric_limits<double>::infinity();
  for (const FeatureGeometry::Part& part : geometry.Parts()) {
    std::optional<MapPoint> last;
    for (const auto [x, y] : OutlineBeside(ScreenToVertex(world, pixel).x, part)) {
      const MapPoint next = world.View().WorldToScreenExact(kVertexFrame.ToMap(UnitPoint{x, y}));
      nearest = std::min(nearest, WeightedDistanceSquared(at, NearestOnSegment(at, last.value_or(next), next, 1), 1));
      last = next;
    }
  }
  return nearest;
}

}  // namespace

int FeatureIcon(const FeatureType& type, bool updated) {
  const int symbol = type.shape == FeatureShape::Grid ? kGridSymbol : type.symbol;
  return kFirstJobSymbol + (symbol >= 0 && symbol <= kGridSymbol ? 2 * symbol : 0) + (updated ? 1 : 0);
}

void JobView::DrawFeatures(MapPainter& painter, const MapWorld& world, WaypointIcons& icons, const ActiveJob& job) {
  const Lock lock = LockGlobalData();
  const VertexProjection projection(world);
  std::vector<const FeatureIndexEntry*> drawn;
  for (const FeatureIndexEntry& feature : job.container.features.Entries()) {
    if (!IsShown(job, feature) || !IsGeometryVisible(*feature.geometry, projection)) continue;
    const FeatureType& type = job.container.TypeOf(feature);
    if (feature.geometry->GetKind() == FeatureShape::Point) {
      const Point pixel = projection.PixelOf(feature.geometry->LastPart().vertices.front());
      if (!IsInMapArea(pixel)) continue;
      icons.DrawWaypointIcon(painter, pixel, FeatureIcon(type, feature.updated));
    } else {
      DrawFeatureGeometry(painter, *feature.geometry, type, projection);
    }
    drawn.push_back(&feature);
  }

  // Turning the map or moving it north changes the scale a little; a step of the zoom, by far more.
  constexpr double kSameScale = 0.01;
  const double scale = world.View().DeterminantScale();
  const bool steady = std::abs(scale - std::exchange(lastScale_, scale)) <= kSameScale * scale;
  const auto isOnePart = [](const FeatureIndexEntry* feature) { return feature->geometry->Parts().size() == 1; };
  if (scale <= kLabelsAboveScale || (!steady && std::ranges::count_if(drawn, isOnePart) >= kCrowd)) return;
  std::vector<FeatureLabel> labels;
  for (const FeatureIndexEntry* feature : drawn) AddLabels(*feature, projection, labels);
  DrawLabels(painter, labels, job.container);
}

void SelectFeatureAt(ActiveJob& job, const MapWorld& world, Point pixel) {
  const Lock lock = LockGlobalData();
  const VertexProjection projection(world);
  std::optional<FeatureId> point, line;
  double toPoint = kReachOfPoints * kReachOfPoints, toLine = kReach * kReach;
  for (const FeatureIndexEntry& feature : job.container.features.Entries()) {
    if (!IsShown(job, feature) || !IsGeometryVisible(*feature.geometry, projection)) continue;
    const double distance = DistanceSquared(world, pixel, *feature.geometry);
    if (feature.geometry->GetKind() != FeatureShape::Point) {
      if (distance > toLine) continue;
      toLine = distance;
      line = feature.id;
    } else if (distance < toPoint) {
      toPoint = distance;
      point = feature.id;
    }
  }
  job.selectedFeature = point ? point : line;
}

}  // namespace plotvista
