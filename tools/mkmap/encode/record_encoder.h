#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "base/result.h"
#include "mapstore/vector/feature_reader.h"

namespace plotvista::mkmap {

struct Vertex {
  UnitPoint point;
  /// For areas: whether the edge from here to the next vertex is outlined. Not so where a larger area was cut.
  bool edgeVisible = true;

  bool operator==(const Vertex&) const = default;
};

/// A feature to be written, in file units.
struct MapFeature {
  /// A point has one part of one vertex, a box one of two corners, a line one part; an area has a part for each ring,
  /// closed or not. Repeated vertices are dropped. A line may keep 8191, an area 16383 with the closing ones.
  std::vector<std::vector<Vertex>> parts;
  /// Of its name record, with a top byte below 0xF8; for a box, of the object that it names.
  std::optional<std::uint32_t> id;
  std::uint8_t subtype = 0;     ///< The subcategory of a point of interest.
  std::uint8_t category = 0;    ///< Points of interest only.
  std::uint16_t placement = 0;  ///< Boxes only.
  /// Points, lines and areas only.
  std::optional<FeatureAttributes> attributes;
  std::string text;

  bool operator==(const MapFeature&) const = default;
};

/// A record that is ready for whichever cell it goes to.
struct EncodedRecord {
  UnitBox box;
  Bytes payload;
};

/// Uses the shortest coding of format version 1 that fits.
Result<EncodedRecord> EncodeRecord(GeometryKind kind, const MapFeature& feature);

/// Writes the length, the box relative to `cellCorner`, which it must not lie before, and the payload.
void WriteRecord(ByteWriter& out, const EncodedRecord& record, UnitPoint cellCorner);

}  // namespace plotvista::mkmap
