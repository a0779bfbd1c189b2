#include "mapview/relief/contour_tracer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

namespace plotvista {
namespace {

/// Contours run this fraction of an interval below their height, so that a plain at exactly that height is outlined.
constexpr double kContourDrop = 1.0 / 200;
/// Tile units by which the edges of two views of one scale and direction can differ through rounding.
constexpr std::int64_t kRoundingSlack = 2;
/// Levels are counted in an int. Only a damaged multiplier or interval gives more.
constexpr double kHighestLevel = 1e9;

struct Node {
  ScreenOffset place;
  double level = 0;
};

bool SameEdge(TilePoint a, TilePoint b) { return std::max(std::abs(a.x - b.x), std::abs(a.y - b.y)) <= kRoundingSlack; }

ScreenOffset Crossing(const Node& from, const Node& to, double level) {
  const double t = (level - from.level) / (to.level - from.level);
  return {std::lerp(from.place.x, to.place.x, t), std::lerp(from.place.y, to.place.y, t)};
}

bool TraceTriangle(std::array<Node, 3> corners, const ContourSink& sink) {
  std::ranges::sort(corners, {}, &Node::level);
  const auto& [low, middle, high] = corners;
  if (low.level == high.level) return true;
  for (int level = static_cast<int>(std::ceil(low.level)); level <= high.level; ++level) {
    const bool touchesOnlyACorner = (level == low.level || level == high.level) && level != middle.level;
    if (touchesOnlyACorner) continue;
    const bool lowerPart = level <= middle.level && middle.level != low.level;
    const ScreenOffset from = lowerPart ? Crossing(low, middle, level) : Crossing(middle, high, level);
    if (!sink({from, Crossing(low, high, level), level})) return false;
  }
  return true;
}

/// The corners in order around the cell.
using Cell = std::array<Node, 4>;

Node MeanOf(const Cell& corners) {
  Node mean;
  for (const Node& corner : corners) {
    mean.place.x += corner.place.x / corners.size();
    mean.place.y += corner.place.y / corners.size();
    mean.level += corner.level / corners.size();
  }
  return mean;
}

bool TraceCell(const Cell& corners, const Node& centre, const ContourSink& sink) {
  for (std::size_t i = 0; i < corners.size(); ++i) {
    if (!TraceTriangle({centre, corners[i], corners[(i + 1) % corners.size()]}, sink)) return false;
  }
  return true;
}

}  // namespace

ContourTracer::ContourTracer(ElevationTileStore& store) : level_(store.Level()), mesh_(store) {
  SetInterval(kDefaultContourInterval);
}

double ContourTracer::SetInterval(double metres) {
  interval_ = metres;
  const double lowest = level_.LowestSample() * level_.VerticalMultiplier();
  const double indexInterval = kLevelsPerIndexContour * metres;
  base_ = (std::trunc(lowest / indexInterval) - (lowest < 0 ? 1 : 0)) * indexInterval;
  return base_;
}

void ContourTracer::PrepareView(const TileTransform& view) {
  const bool onlyPanned = view_ && view.Width() == lattice_.Width() && view.Height() == lattice_.Height() &&
                          SameEdge(view.View().across, lattice_.View().across) &&
                          SameEdge(view.View().down, lattice_.View().down);
  view_ = view;
  if (onlyPanned) return;
  lattice_ = view;
  mesh_.LayOut(SamplesUnder(VisibleNodes()));
}

void ContourTracer::Trace(const ContourSink& sink) {
  const GridRect nodes = VisibleNodes();
  mesh_.Cover(SamplesUnder(nodes));
  const auto sample = [this](double column, double row) -> std::optional<Node> {
    const TilePoint point = NodeAt(column, row);
    const std::optional<double> level = LevelAt(point);
    return level ? std::optional(Node{view_->Apply(point), *level}) : std::nullopt;
  };

  std::vector<std::optional<Node>> above, below;
  for (std::int64_t row = nodes.y0; row <= nodes.y1; ++row, above.swap(below)) {
    below.clear();
    for (std::int64_t column = nodes.x0; column <= nodes.x1; ++column) below.push_back(sample(column, row));

    for (int i = 1; i < std::ssize(above); ++i) {
      if (!above[i - 1] || !above[i] || !below[i] || !below[i - 1]) continue;
      const Cell corners{*above[i - 1], *above[i], *below[i], *below[i - 1]};
      const std::optional<Node> centre =
          level_.Settings().sampleCellCentres ? sample(nodes.x0 + i - 0.5, row - 0.5) : MeanOf(corners);
      if (centre && !TraceCell(corners, *centre, sink)) return;
    }
  }
}

std::optional<double> ContourTracer::ElevationAtPoint(TilePoint point) {
  const ScreenOffset position = ToLattice(point);
  const double column = std::floor(position.x), row = std::floor(position.y);
  const auto i = static_cast<std::int64_t>(column), j = static_cast<std::int64_t>(row);
  mesh_.Cover(SamplesUnder({i, j, i + 1, j + 1}));

  const auto along = [&](double atRow) -> std::optional<double> {
    const std::optional<double> left = LevelAt(NodeAt(column, atRow)), right = LevelAt(NodeAt(column + 1, atRow));
    return left && right ? std::optional(std::lerp(*left, *right, position.x - column)) : std::nullopt;
  };
  const std::optional<double> top = along(row), bottom = along(row + 1);
  if (!top || !bottom) return std::nullopt;
  return base_ + (std::lerp(*top, *bottom, position.y - row) - kContourDrop) * interval_;
}

ScreenOffset ContourTracer::ToLattice(TilePoint point) const {
  const ScreenOffset pixels = lattice_.Apply(point);
  const int spacing = level_.Settings().nodeSpacing;
  return {pixels.x / spacing, pixels.y / spacing};
}

TilePoint ContourTracer::NodeAt(double column, double row) const {
  const auto& [anchor, across, down] = lattice_.View();
  const int spacing = level_.Settings().nodeSpacing;
  const double u = column * spacing / lattice_.Width(), v = row * spacing / lattice_.Height();
  return anchor + TilePoint{std::llround(u * across.x + v * down.x), std::llround(u * across.y + v * down.y)};
}

GridRect ContourTracer::VisibleNodes() const {
  const auto& [origin, across, down] = view_->View();
  const ScreenOffset first = ToLattice(origin), last = ToLattice(origin + across + down);
  return {std::llround(std::floor(first.x)), std::llround(std::floor(first.y)), std::llround(std::ceil(last.x)),
          std::llround(std::ceil(last.y))};
}

GridRect ContourTracer::SamplesUnder(const GridRect& nodes) const {
  const TilePoint origin = NodeAt(nodes.x0, nodes.y0);
  return TileParallelogram{origin, NodeAt(nodes.x1, nodes.y0) - origin, NodeAt(nodes.x0, nodes.y1) - origin}
      .ParallelogramBox();
}

std::optional<double> ContourTracer::LevelAt(TilePoint point) const {
  const std::optional<std::int64_t> height = mesh_.HeightAt(point);
  if (!height) return std::nullopt;
  const double metres = static_cast<double>(*height) * level_.VerticalMultiplier() / kTileUnitsPerSample;
  const double level = (metres - base_) / interval_ + kContourDrop;
  return std::abs(level) <= kHighestLevel ? std::optional(level) : std::nullopt;
}

}  // namespace plotvista
