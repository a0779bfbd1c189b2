#include "mapview/relief/elevation_mesh.h"

#include <algorithm>
#include <cmath>

#include "mapview/relief/tile_geometry.h"

namespace plotvista {
namespace {

constexpr std::int64_t kNodesPerKilobyte = 1024 / sizeof(std::int16_t);
/// Nodes beyond those that the view needs: one to close the last cell, and room to scroll.
constexpr std::int64_t kSpareNodes = 4;

std::int64_t Wrap(std::int64_t value, std::int64_t size) { return value - FloorDivide(value, size) * size; }

/// How far a window must move to take in a stretch that is no longer than it is.
std::int64_t ShiftToInclude(std::int64_t first, std::int64_t last, std::int64_t wantedFirst, std::int64_t wantedLast) {
  return wantedFirst < first ? wantedFirst - first : std::max<std::int64_t>(wantedLast - last, 0);
}

GridRect NodesAround(const GridRect& samples, std::int64_t step) {
  return {FloorDivide(samples.x0, step), FloorDivide(samples.y0, step), FloorDivide(samples.x1, step) + 1,
          FloorDivide(samples.y1, step) + 1};
}

/// The last node that lies in the same tile as `node`.
std::int64_t LastNodeOfTile(std::int64_t node, std::int64_t step) {
  return FloorDivide((FloorDivide(node * step, kTileSize) + 1) * kTileSize - 1, step);
}

}  // namespace

ElevationMesh::ElevationMesh(ElevationTileStore& store)
    : store_(store), capacity_(std::max(store.Level().Settings().meshKilobytes, 1) * kNodesPerKilobyte) {}

void ElevationMesh::LayOut(const GridRect& view) {
  const std::int64_t width = view.x1 - view.x0 + 1, height = view.y1 - view.y0 + 1;
  const auto nodesAlong = [this](std::int64_t samples) { return samples / step_ + kSpareNodes; };
  step_ = std::max<std::int64_t>(std::llround(std::sqrt(1.0 * width * height / capacity_)), 1);
  while (nodesAlong(width) * nodesAlong(height) > capacity_) step_ += 1 + step_ / 64;

  window_ = NodesAround(view, step_);
  window_ = {window_.x0 - 1, window_.y0 - 1, window_.x0 + nodesAlong(width) - 2, window_.y0 + nodesAlong(height) - 2};
  heights_.resize(Columns() * Rows());
  Fill(window_);
}

void ElevationMesh::Cover(const GridRect& view) {
  const GridRect wanted = NodesAround(view, step_);
  if (heights_.empty() || wanted.x1 - wanted.x0 >= Columns() || wanted.y1 - wanted.y0 >= Rows()) return LayOut(view);

  const GridRect old = window_;
  const std::int64_t dx = ShiftToInclude(old.x0, old.x1, wanted.x0, wanted.x1);
  const std::int64_t dy = ShiftToInclude(old.y0, old.y1, wanted.y0, wanted.y1);
  window_ = {old.x0 + dx, old.y0 + dy, old.x1 + dx, old.y1 + dy};
  if (!RectsOverlap(old, window_)) return Fill(window_);

  // The strips above, below, left and right of what stays; at least two of them are empty.
  const std::int64_t top = std::max(old.y0, window_.y0), bottom = std::min(old.y1, window_.y1);
  Fill({window_.x0, window_.y0, window_.x1, top - 1});
  Fill({window_.x0, bottom + 1, window_.x1, window_.y1});
  Fill({window_.x0, top, old.x0 - 1, bottom});
  Fill({old.x1 + 1, top, window_.x1, bottom});
}

std::optional<std::int64_t> ElevationMesh::HeightAt(TilePoint point) const {
  const std::int64_t cellSize = step_ * kTileUnitsPerSample;
  const std::int64_t i = FloorDivide(point.x, cellSize), j = FloorDivide(point.y, cellSize);
  if (!window_.Contains(i, j) || !window_.Contains(i + 1, j + 1)) return std::nullopt;
  return InterpolateCell({heights_[IndexOf(i, j)], heights_[IndexOf(i + 1, j)], heights_[IndexOf(i, j + 1)],
                          heights_[IndexOf(i + 1, j + 1)]},
                         {(point.x - i * cellSize) / step_, (point.y - j * cellSize) / step_});
}

std::size_t ElevationMesh::IndexOf(std::int64_t column, std::int64_t row) const {
  return Wrap(row, Rows()) * Columns() + Wrap(column, Columns());
}

void ElevationMesh::Fill(const GridRect& nodes) {
  GridRect part;
  for (part.y0 = nodes.y0; part.y0 <= nodes.y1; part.y0 = part.y1 + 1) {
    part.y1 = std::min(LastNodeOfTile(part.y0, step_), nodes.y1);
    for (part.x0 = nodes.x0; part.x0 <= nodes.x1; part.x0 = part.x1 + 1) {
      part.x1 = std::min(LastNodeOfTile(part.x0, step_), nodes.x1);
      FillFromOneTile(part);
    }
  }
}

void ElevationMesh::FillFromOneTile(const GridRect& nodes) {
  // Asking the store for tiles outside the data would only push useful ones out of its cache.
  const bool onData =
      store_.Level().ReliefLevelMeetsView({nodes.x0 * step_, nodes.y0 * step_, nodes.x1 * step_, nodes.y1 * step_});
  for (std::int64_t row = nodes.y0; row <= nodes.y1; ++row) {
    for (std::int64_t column = nodes.x0; column <= nodes.x1; ++column) {
      heights_[IndexOf(column, row)] = onData ? store_.SampleAt(column * step_, row * step_) : kMissingElevation;
    }
  }
}

}  // namespace plotvista
