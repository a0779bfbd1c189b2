#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <ranges>
#include <string>

#include "mapstore/config/draw_styles.h"
#include "mapstore/config/scale_levels.h"
#include "mapstore/vector/map_db_format.h"

namespace plotvista {

/// The steps of the map-detail setting; 0 shows the most.
inline constexpr std::size_t kMapDetailSteps = 5;
inline constexpr std::size_t kLongestLayerName = 29;

/// Consecutive layers, search groups or positions in the draw order.
struct IndexRange {
  std::size_t first = 0;
  std::size_t count = 0;

  constexpr std::size_t End() const { return first + count; }
  constexpr bool Contains(std::size_t index) const { return first <= index && index < End(); }
  constexpr auto Indexes() const { return std::views::iota(first, End()); }
  /// Whether a number from a configuration, which counts from `first`, names one of them.
  constexpr bool HasOffset(int offset) const { return offset >= 0 && static_cast<std::size_t>(offset) < count; }
  bool operator==(const IndexRange&) const = default;
};

struct LayerLevels {
  LevelRange shown;
  LevelRange labels;      ///< At a point, the centre of an area or the midpoints of a line.
  LevelRange lineLabels;  ///< Along a line.

  bool operator==(const LayerLevels&) const = default;
};

/// One layer of the map set. Its number is its place in the set's layers, and its index in the `MapDatabaseSet`.
struct LayerRecord {
  std::string name;
  std::string dataMember;
  std::string indexMember;
  std::size_t blockCacheSize = 0;
  std::size_t mapIndex = 0;  ///< 0 is the base map.
  std::uint16_t mapId = 0;   ///< From its database, as is the kind.
  GeometryKind kind{};

  // These three are -1 for none.
  int searchGroup = -1;
  int searchTable = -1;
  int databaseNumber = -1;

  bool isSymbolLayer = false;
  bool labelsMayRepeat = false;
  std::array<LayerLevels, kMapDetailSteps> levels;

  /// For points of interest the style is the number of their `PoiIconTable`.
  DrawStyle current;
  DrawStyle normal;
  DrawStyle alternate;  ///< For marine use.

  // The first two start as the configuration's display flag; the map view keeps all four in step with the zoom.
  bool enabled = false;
  bool visible = false;
  bool labelsShown = false;
  bool lineLabelsShown = false;
};

}  // namespace plotvista
