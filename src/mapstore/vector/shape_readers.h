#pragma once

#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

#include "mapstore/vector/feature_reader.h"

// The kinds of feature that are made of vertices.

namespace plotvista {

class LineFeatureReader final : public FeatureReader {
 public:
  static constexpr GeometryKind kKind = GeometryKind::Line;

  LineFeatureReader() : FeatureReader(kKind) {}

  /// At least one.
  std::span<const UnitPoint> Points() const { return points_; }

  RectOverlap IntersectsRect(const MapRect& rect) const override;
  bool IntersectsBox(const UnitBox& box) const override;
  PointOnFeature NearestPoint(MapPoint point, NearestMode mode) const override;

 private:
  bool Parse(ByteReader& payload, const MapDbHeader& header) override;

  std::vector<UnitPoint> points_;
};

struct AreaRing {
  /// Closed: the last point repeats the first.
  std::span<const UnitPoint> points;
  /// For the edge from each point to the next, so one fewer. 0 marks a cut through a larger area, which is not
  /// outlined.
  std::span<const std::uint8_t> edgeVisible;
};

/// What lies inside an odd number of the rings belongs to the area, so later rings are holes or islands.
class AreaFeatureReader final : public FeatureReader {
 public:
  static constexpr GeometryKind kKind = GeometryKind::Area;

  AreaFeatureReader() : FeatureReader(kKind) {}

  /// At least one.
  std::span<const AreaRing> Rings() const { return rings_; }
  /// The vertices it takes to join all rings into one polygon: one for each edge, and two for each further ring.
  std::size_t TotalPoints() const { return points_.size() + rings_.size() - 2; }

  RectOverlap IntersectsRect(const MapRect& rect) const override;
  bool IntersectsBox(const UnitBox& box) const override;
  bool ContainsPoint(MapPoint point) const override;
  /// The index counts through the points of all rings.
  PointOnFeature NearestPoint(MapPoint point, NearestMode mode) const override;

 private:
  bool Parse(ByteReader& payload, const MapDbHeader& header) override;
  bool ReadRings(ByteReader& payload, const MapDbHeader& header);
  bool ReadEdgeFlags(ByteReader& payload);
  /// The coordinates are file units, and need not be whole.
  bool Encloses(double x, double y) const;

  std::vector<UnitPoint> points_;
  std::vector<std::uint8_t> edgeFlags_;
  std::vector<AreaRing> rings_;  ///< Views of the two above.
};

}  // namespace plotvista
