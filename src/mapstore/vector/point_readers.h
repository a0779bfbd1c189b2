#pragma once

#include <cstdint>
#include <optional>

#include "mapstore/vector/feature_reader.h"

// The kinds of feature whose whole geometry is the record's box.

namespace plotvista {

/// A feature that stands at the least corner of its box.
class PositionFeatureReader : public FeatureReader {
 public:
  UnitPoint Position() const { return Box().min; }
  MapPoint GetPosition() const { return Frame().ToMap(Position()); }

  /// On the rectangle's border a point counts as crossing it.
  RectOverlap IntersectsRect(const MapRect& rect) const override;
  PointOnFeature NearestPoint(MapPoint, NearestMode) const override { return {GetPosition()}; }

 protected:
  using FeatureReader::FeatureReader;
};

class PointFeatureReader final : public PositionFeatureReader {
 public:
  static constexpr GeometryKind kKind = GeometryKind::Point;

  PointFeatureReader() : PositionFeatureReader(kKind) {}

 private:
  bool Parse(ByteReader& payload, const MapDbHeader&) override;
};

/// A point of interest.
class PoiFeatureReader final : public PositionFeatureReader {
 public:
  static constexpr GeometryKind kKind = GeometryKind::Poi;

  PoiFeatureReader() : PositionFeatureReader(kKind) {}

  /// Both count from 1; 0xFF when the record has none.
  std::uint8_t Category() const { return category_; }
  std::uint8_t Subcategory() const { return Subtype(); }

 private:
  bool Parse(ByteReader& payload, const MapDbHeader&) override;

  std::uint8_t category_ = kNoClass;
};

/// A box in which the name of another object is written.
class BoxFeatureReader final : public FeatureReader {
 public:
  static constexpr GeometryKind kKind = GeometryKind::Box;

  BoxFeatureReader() : FeatureReader(kKind) {}

  /// The object whose name is meant.
  std::optional<std::uint32_t> ObjectNumber() const { return objectNumber_; }
  /// Its low byte says where in the box the name goes.
  std::uint16_t Placement() const { return placement_; }

  RectOverlap IntersectsRect(const MapRect& rect) const override;
  bool ContainsPoint(MapPoint point) const override { return GetBoxExtent().Contains(point); }
  double DistanceSquared(MapPoint point) const override;

 private:
  bool Parse(ByteReader& payload, const MapDbHeader&) override;

  std::optional<std::uint32_t> objectNumber_;
  std::uint16_t placement_ = 0;
};

}  // namespace plotvista
