#pragma once

#include <cstdint>
#include <functional>
#include <optional>

#include "mapview/relief/elevation_mesh.h"
#include "mapview/relief/tile_geometry.h"

namespace plotvista {

/// Metres.
inline constexpr double kDefaultContourInterval = 100;
inline constexpr int kLevelsPerIndexContour = 5;

struct ContourSegment {
  ScreenOffset from;
  ScreenOffset to;
  int level = 0;  ///< Intervals above the base that `SetInterval` gave.
};

/// Takes each segment; returning false ends the trace.
using ContourSink = std::function<bool(const ContourSegment&)>;

/// Traces contours on a lattice of nodes a few pixels apart, each cell split into four triangles around its centre. The
/// lattice stays fixed to the ground while the view pans, so that the lines do not crawl.
class ContourTracer {
 public:
  explicit ContourTracer(ElevationTileStore& store);

  /// Returns the elevation of level 0 in metres: a multiple of five intervals, below all of the terrain.
  double SetInterval(double metres);

  /// For each new view. A change of scale or direction lays lattice and mesh out afresh.
  void PrepareView(const TileTransform& view);

  /// These need a view.
  void Trace(const ContourSink& sink);
  /// Metres, as the traced contours have it.
  std::optional<double> ElevationAtPoint(TilePoint point);

 private:
  /// The lattice position of a point, in node steps from the anchor.
  ScreenOffset ToLattice(TilePoint point) const;
  TilePoint NodeAt(double column, double row) const;
  GridRect VisibleNodes() const;
  GridRect SamplesUnder(const GridRect& nodes) const;
  /// In contour levels.
  std::optional<double> LevelAt(TilePoint point) const;

  const ReliefLevel& level_;
  ElevationMesh mesh_;
  double interval_ = 0;  ///< Metres.
  double base_ = 0;
  std::optional<TileTransform> view_;
  TileTransform lattice_{{}, 1, 1};  ///< The view from which the lattice was laid out; its origin is the anchor.
};

}  // namespace plotvista
