#pragma once

#include <cstdint>

#include "mapstore/elevation/relief_level.h"

namespace plotvista {

/// An area in tile units: what a screen rectangle covers when the map is turned.
struct TileParallelogram {
  TilePoint origin;
  TilePoint across;  ///< The edge along the screen's x.
  TilePoint down;

  bool HasArea() const;
  /// The whole samples that enclose it.
  GridRect ParallelogramBox() const;
};

/// Screen pixels, with their fractions.
struct ScreenOffset {
  double x = 0;
  double y = 0;
};

/// From a relief level's tile units to the screen.
class TileTransform {
 public:
  /// `view` is what a screen of `width` by `height` pixels shows; it must have an area.
  TileTransform(const TileParallelogram& view, int width, int height);

  const TileParallelogram& View() const { return view_; }
  int Width() const { return width_; }
  int Height() const { return height_; }

  ScreenOffset Apply(TilePoint point) const { return ApplyVector(point - view_.origin); }
  ScreenOffset ApplyVector(TilePoint vector) const;

 private:
  TileParallelogram view_;
  int width_;
  int height_;
};

/// The quotient rounded toward minus infinity; `divisor` is positive.
constexpr std::int64_t FloorDivide(std::int64_t value, std::int64_t divisor) {
  return value / divisor - (value % divisor < 0);
}

/// Tile units as whole samples, rounded up.
constexpr std::int64_t CeilTileUnit(std::int64_t value) { return -FloorDivide(-value, kTileUnitsPerSample); }

}  // namespace plotvista
