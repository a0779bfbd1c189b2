#include "mapview/relief/tile_geometry.h"

#include <algorithm>

namespace plotvista {
namespace {

double Cross(TilePoint a, TilePoint b) {
  return static_cast<double>(a.x) * static_cast<double>(b.y) - static_cast<double>(a.y) * static_cast<double>(b.x);
}

}  // namespace

bool TileParallelogram::HasArea() const { return Cross(across, down) != 0; }

GridRect TileParallelogram::ParallelogramBox() const {
  const auto [left, right] = std::minmax({std::int64_t{0}, across.x, down.x, across.x + down.x});
  const auto [top, bottom] = std::minmax({std::int64_t{0}, across.y, down.y, across.y + down.y});
  return {FloorDivide(origin.x + left, kTileUnitsPerSample), FloorDivide(origin.y + top, kTileUnitsPerSample),
          CeilTileUnit(origin.x + right), CeilTileUnit(origin.y + bottom)};
}

TileTransform::TileTransform(const TileParallelogram& view, int width, int height)
    : view_(view), width_(width), height_(height) {}

ScreenOffset TileTransform::ApplyVector(TilePoint vector) const {
  const double area = Cross(view_.across, view_.down);
  return {width_ * Cross(vector, view_.down) / area, height_ * Cross(view_.across, vector) / area};
}

}  // namespace plotvista
