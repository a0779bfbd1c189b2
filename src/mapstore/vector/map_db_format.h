#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <string_view>

#include "base/bytes.h"
#include "mapstore/vector/map_coordinates.h"

// The vocabulary of a map database, shared by its reader and its writer. A map database holds one layer in two
// container members: the data (".lay") and the index of its quadtree cells (".clt"). docs/map-formats.md has the
// layout.

namespace plotvista {

enum class GeometryKind : std::uint8_t { Point = 11, Area = 12, Line = 13, Box = 15, Poi = 16 };

/// Quadtree cells are numbered from 1, the root.
using CellNumber = std::uint32_t;

/// Names one feature of a map set.
struct FeatureAddress {
  std::uint16_t mapId = 0;
  CellNumber cell = 0;
  std::uint16_t slot = 0;  ///< From 1.

  auto operator<=>(const FeatureAddress&) const = default;
};

struct MapDbHeader {
  static constexpr std::size_t kStoredSize = 88;
  static constexpr std::string_view kMagic = "KVPT";
  /// The first version whose lines and areas may have vertices wider than 8-bit deltas, and the newest.
  static constexpr std::uint32_t kWideDeltasVersion = 1;

  std::uint32_t version = 0;
  std::uint16_t mapId = 0;  ///< Unique within a map set.
  GeometryKind kind{};      ///< As stored: may be none of the named kinds.
  MapRect boundingBox;      ///< Queries are clipped to it.
  UnitFrame frame;
  UnitBox extent;  ///< The root cell.
  int levels = 0;  ///< Below the root.
  std::uint32_t contentCount = 0;
  std::uint32_t largestBlock = 0;  ///< Bytes.
  CellNumber firstCell = 0;        ///< The range of the cells that have a block.
  CellNumber lastCell = 0;
};

/// Reads either layout. Nothing when the magic, version, scales or quadtree are unusable. A cell range that the
/// quadtree does not have is replaced by all of its cells.
std::optional<MapDbHeader> DecodeMapDbHeader(ByteSpan bytes);

namespace map_record {

/// A record's length field counts itself and the box as if that took 16 bytes.
inline constexpr std::size_t kLengthBias = 18;
inline constexpr std::size_t kMaxLength = 65533;

/// How a coordinate of a record's box, or the first vertex of a line or ring, is stored: whole, or as an unsigned
/// offset.
enum class FieldCode : std::uint8_t { Whole = 0, Word = 1, Byte = 2, Omitted = 3 };
inline constexpr int kFieldCodeBits = 2;

/// A line's count word: the point count below, the start code above.
inline constexpr int kLineCountBits = 13;
/// Line start codes from here on are no `FieldCode`: the line runs between opposite corners of its box.
inline constexpr int kFirstCornerCode = 4;
inline constexpr int kCornerCodes = 4;

struct LineEnds {
  UnitPoint first;
  UnitPoint last;
};

constexpr LineEnds CornersFor(const UnitBox& box, int startCode) {
  const UnitPoint bottomLeft{box.min.x, box.max.y};
  const UnitPoint topRight{box.max.x, box.min.y};
  const LineEnds ends[kCornerCodes] = {
      {box.min, box.max}, {box.max, box.min}, {bottomLeft, topRight}, {topRight, bottomLeft}};
  return ends[startCode - kFirstCornerCode];
}

/// An area's ring word: the ring count or a ring's start below, that ring's `FieldCode` above.
inline constexpr int kRingWordBits = 14;

/// A type byte is the top byte of the feature id, unless it is `kExtensionBase` plus some of the flags below.
inline constexpr int kIdTypeShift = 24;
inline constexpr int kExtensionBase = 0xF7;
enum class Extension : std::uint8_t { Id = 1, Attributes = 2, Text = 4 };
constexpr bool IsExtendedType(int type) { return type > kExtensionBase && type < 0xFF; }

inline constexpr std::size_t kMaxTextLength = 80;
inline constexpr std::uint32_t kNoId = 0xFFFFFFFF;

}  // namespace map_record
}  // namespace plotvista
