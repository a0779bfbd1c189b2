#include "mapview/geometry/affine.h"

#include <cmath>

namespace plotvista {
namespace {

std::optional<Affine> CalibrateTwoPoints(const ControlPoint& first, const ControlPoint& second) {
  const MapPoint world = second.world - first.world;
  const MapPoint pixels = ToExact(second.pixel) - ToExact(first.pixel);
  if (first.pixel == second.pixel || std::max(std::abs(world.x), std::abs(world.y)) <= kDegenerate) return std::nullopt;
  const double square = world.x * world.x + world.y * world.y;
  const double along = (world.x * pixels.x + world.y * pixels.y) / square;
  const double across = (world.x * pixels.y - world.y * pixels.x) / square;
  return Affine{along, -across, across, along}.Through(first.world, ToExact(first.pixel));
}

/// The matrix m that solves m x `world` = `pixels`.
std::optional<Affine> Solve(const Affine& world, const Affine& pixels) {
  const std::optional<Affine> inverse = world.Inverted();
  if (!inverse) return std::nullopt;
  const MapPoint left = pixels({inverse->a, inverse->c});
  const MapPoint right = pixels({inverse->b, inverse->d});
  return Affine{left.x, right.x, left.y, right.y};
}

Affine FromColumns(MapPoint left, MapPoint right) { return {left.x, right.x, left.y, right.y}; }

std::optional<Affine> CalibrateThreePoints(std::span<const ControlPoint> points) {
  const MapPoint world = points[0].world;
  const MapPoint pixel = ToExact(points[0].pixel);
  const auto matrix = Solve(FromColumns(points[1].world - world, points[2].world - world),
                            FromColumns(ToExact(points[1].pixel) - pixel, ToExact(points[2].pixel) - pixel));
  return matrix ? std::optional(matrix->Through(world, pixel)) : std::nullopt;
}

void AddOuterProduct(Affine& sum, MapPoint column, MapPoint row) {
  sum.a += column.x * row.x;
  sum.b += column.x * row.y;
  sum.c += column.y * row.x;
  sum.d += column.y * row.y;
}

std::optional<Affine> FitLeastSquares(std::span<const ControlPoint> points) {
  const double share = 1.0 / static_cast<double>(points.size());
  MapPoint meanWorld;
  MapPoint meanPixel;
  for (const ControlPoint& point : points) {
    meanWorld = meanWorld + point.world * share;
    meanPixel = meanPixel + ToExact(point.pixel) * share;
  }
  Affine worldMoments;
  Affine crossMoments;
  for (const ControlPoint& point : points) {
    const MapPoint world = point.world - meanWorld;
    AddOuterProduct(worldMoments, world, world);
    AddOuterProduct(crossMoments, ToExact(point.pixel) - meanPixel, world);
  }
  const auto matrix = Solve(worldMoments, crossMoments);
  return matrix ? std::optional(matrix->Through(meanWorld, meanPixel)) : std::nullopt;
}

}  // namespace

std::optional<Affine> Affine::Inverted() const {
  const double determinant = Determinant();
  if (!std::isfinite(determinant) || std::abs(determinant) <= kDegenerate) return std::nullopt;
  return Affine{d / determinant, -b / determinant, -c / determinant, a / determinant}.Through({tx, ty}, {});
}

Affine Affine::Through(MapPoint from, MapPoint to) const {
  return {a, b, c, d, to.x - a * from.x - b * from.y, to.y - c * from.x - d * from.y};
}

std::optional<Affine> FitControlPoints(std::span<const ControlPoint> points) {
  if (points.empty()) return std::nullopt;
  if (points.size() == 1) return Affine{1, 0, 0, 1}.Through(points[0].world, ToExact(points[0].pixel));
  if (points.size() == 2) return CalibrateTwoPoints(points[0], points[1]);
  return points.size() == 3 ? CalibrateThreePoints(points) : FitLeastSquares(points);
}

MapRect MappedBounds(const Affine& mapping, const MapRect& box) {
  return BoundsOf(
      {mapping(box.min), mapping(box.max), mapping({box.max.x, box.min.y}), mapping({box.min.x, box.max.y})});
}

}  // namespace plotvista
