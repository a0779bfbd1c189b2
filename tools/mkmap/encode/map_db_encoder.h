#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <vector>

#include "base/bytes.h"
#include "base/result.h"
#include "mapstore/vector/map_db_format.h"
#include "tools/mkmap/encode/record_encoder.h"

namespace plotvista::mkmap {

/// Degrees for one file unit. Finer units would lose accuracy in the map view's fixed-point projection at wide zooms.
inline constexpr double kBaseMapUnit = 1e-4;
inline constexpr double kDetailMapUnit = 1e-5;

struct MapDbSpec {
  /// Cell numbers then stay below 2^31, as the name records need.
  static constexpr int kMaxLevels = 14;

  std::uint16_t mapId = 0;  ///< Unique over the base and the detail map; never 0xFFFF.
  GeometryKind kind = GeometryKind::Line;
  double unit = kDetailMapUnit;
  /// Quadtree levels; by default as many as make the cells small where the features are dense.
  std::optional<int> levels;

  /// Turns map coordinates into the vertices of a `MapFeature`.
  UnitFrame Frame() const { return {.scale = {unit, unit}}; }
};

struct EncodedMapDb {
  Bytes data;                             ///< The ".lay" member.
  Bytes index;                            ///< The ".clt" member.
  std::vector<FeatureAddress> addresses;  ///< Of each feature, in the order given.
};

/// One layer, which may be empty. A failure names the feature by its position, from 1.
Result<EncodedMapDb> EncodeMapDatabase(const MapDbSpec& spec, std::span<const MapFeature> features);

}  // namespace plotvista::mkmap
