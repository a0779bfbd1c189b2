#pragma once

#include <optional>
#include <span>

#include "mapstore/vector/map_coordinates.h"
#include "platform/display/geometry.h"

namespace plotvista {

/// A determinant, a factor or a distance up to this size counts as zero.
inline constexpr double kDegenerate = 1e-15;

/// Degrees of longitude once round the earth. The date line lies half of that from zero, the poles a quarter.
inline constexpr double kWorldWidth = 360;

/// x' = a x + b y + tx, y' = c x + d y + ty.
struct Affine {
  double a = 0;
  double b = 0;
  double c = 0;
  double d = 0;
  double tx = 0;
  double ty = 0;

  constexpr MapPoint operator()(MapPoint p) const { return {a * p.x + b * p.y + tx, c * p.x + d * p.y + ty}; }
  constexpr double Determinant() const { return a * d - c * b; }

  std::optional<Affine> Inverted() const;
  /// The same scale and rotation, shifted so that `from` goes to `to`.
  Affine Through(MapPoint from, MapPoint to) const;
};

/// A pixel and the world point that it shows.
struct ControlPoint {
  Point pixel;
  MapPoint world;
};

/// The mapping from world to pixels. One point gives a shift, two a similarity, three an exact affine mapping and more
/// the least-squares one. Nothing for points that coincide or, from three on, lie on a line.
std::optional<Affine> FitControlPoints(std::span<const ControlPoint> points);

/// A position with fractions of a pixel.
constexpr MapPoint ToExact(Point pixel) { return {static_cast<double>(pixel.x), static_cast<double>(pixel.y)}; }

/// Rounds half away from zero, and stops at -2147483647 and 2147483646.
constexpr int RoundToPixel(double value) {
  constexpr double kLowest = -2147483647;
  constexpr double kHighest = 2147483646;
  if (value >= 0) return static_cast<int>(std::min(value, kHighest) + 0.5);
  return static_cast<int>(std::max(kLowest, value) - 0.5);  // NaN ends here too, far off the screen.
}
constexpr Point RoundToPixel(MapPoint exact) { return {RoundToPixel(exact.x), RoundToPixel(exact.y)}; }
constexpr Rect RoundToPixels(const MapRect& exact) {
  return {RoundToPixel(exact.min.x), RoundToPixel(exact.min.y), RoundToPixel(exact.max.x), RoundToPixel(exact.max.y)};
}

/// The box around the four corners of `box` after the mapping.
MapRect MappedBounds(const Affine& mapping, const MapRect& box);

}  // namespace plotvista
