#pragma once

#include <cassert>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <string_view>

#include "base/bounded_text.h"
#include "base/bytes.h"
#include "mapstore/vector/map_db_format.h"

namespace plotvista {

struct CellRecord;

/// How a feature lies to a rectangle.
enum class RectOverlap { Apart, Crossing, Inside };

/// What is nearest to a point that lies within an area: the point itself, or a point of the outline.
enum class NearestMode { Surface, Outline };

struct PointOnFeature {
  MapPoint point;
  std::size_t index = 0;  ///< Of the vertex at which the nearest segment starts; 0 for kinds without segments.
};

/// Two bytes that a point, line or area may carry: the zoom levels at which it is shown.
struct FeatureAttributes {
  std::uint8_t minLevel = 0;
  std::uint8_t maxLevel = 0;

  bool operator==(const FeatureAttributes&) const = default;
};

/// One decoded feature, and the geometric questions asked of it. There is a subclass for each geometry kind. A reader
/// holds its own copy of everything, so no purge affects it, and it reuses its memory from one record to the next.
class FeatureReader {
 public:
  virtual ~FeatureReader() = default;

  /// Decodes a record of `cell` in the file with that header. After a failure nothing may be asked of the reader.
  bool Open(const MapDbHeader& header, CellNumber cell, const CellRecord& record);

  GeometryKind Kind() const { return kind_; }
  /// The subclass that goes with `Kind()`.
  template <typename Reader>
  const Reader& As() const {
    assert(kind_ == Reader::kKind);
    return static_cast<const Reader&>(*this);
  }

  const FeatureAddress& Address() const { return address_; }
  const UnitFrame& Frame() const { return frame_; }
  const UnitBox& Box() const { return box_; }
  MapRect GetBoxExtent() const { return frame_.ToMap(box_); }

  /// The id of the feature's name record; nothing for a feature without a name, and for every box feature.
  std::optional<std::uint32_t> GetFeatureId() const;
  /// The class byte, which picks a style within the layer. For a point of interest it is the subcategory.
  std::uint8_t Subtype() const { return subtype_; }
  const std::optional<FeatureAttributes>& Attributes() const { return attributes_; }
  /// A text stored in the record itself; usually empty.
  std::string_view Text() const { return text_; }

  virtual RectOverlap IntersectsRect(const MapRect& rect) const = 0;
  /// Whether the feature is "at" the box: a line crosses it, an area holds its centre, another kind's box meets it.
  virtual bool IntersectsBox(const UnitBox& box) const { return box_.Meets(box); }
  /// True for points and lines, which enclose nothing to be outside of.
  virtual bool ContainsPoint(MapPoint) const { return true; }
  /// The centre of the box for kinds without segments.
  virtual PointOnFeature NearestPoint(MapPoint point, NearestMode mode) const;
  /// To the feature's outline, in squared degrees of latitude (see map_metric.h).
  virtual double DistanceSquared(MapPoint point) const;

 protected:
  static constexpr std::uint8_t kNoClass = 0xFF;

  explicit FeatureReader(GeometryKind kind) : kind_(kind) {}

  /// Reads what follows the geometry of a point, line or area whose payload began with `type`.
  void ReadIdOrExtension(ByteReader& in, std::uint8_t type);
  void SetId(std::uint32_t id) { id_ = id; }
  void SetSubtype(std::uint8_t subtype) { subtype_ = subtype; }

 private:
  virtual bool Parse(ByteReader& payload, const MapDbHeader& header) = 0;
  void ReadExtension(ByteReader& in, std::uint8_t type);

  GeometryKind kind_;
  FeatureAddress address_;
  UnitFrame frame_;
  UnitBox box_;
  std::uint32_t id_ = map_record::kNoId;
  std::uint8_t subtype_ = kNoClass;
  std::optional<FeatureAttributes> attributes_;
  BoundedText<map_record::kMaxTextLength> text_;
};

/// Null for a kind that has no reader.
std::unique_ptr<FeatureReader> CreateFeatureReader(GeometryKind kind);

}  // namespace plotvista
