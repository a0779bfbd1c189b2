#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapstore/config/map_config.h"
#include "mapstore/config/search_lists.h"

namespace plotvista {

/// The words that may stand around a street's own name, such as "North" and "Avenue".
struct StreetWordLists {
  std::vector<std::string> prefixes;
  std::vector<std::string> suffixes;
  std::vector<std::string> types;
};

/// Layers of one map that share a search table. The map view knows roads, water and parks by their group's name.
struct SearchGroup {
  struct Member {
    std::size_t layer = 0;  ///< Numbered through the whole set.
    std::uint16_t mapId = 0;
    int type = 0;
  };

  std::string name;
  std::vector<Member> members;
  std::size_t mapIndex = 0;
  int searchTable = -1;  ///< -1 for none, as for the next.
  int databaseNumber = -1;
  bool hasAddressInfo = false;
  bool properlySorted = false;
  bool newFieldLogic = false;
  StringList extraFields;
  StreetWordLists words;

  /// The map id and the number of the layer that a name record's `layerPosition` stands for.
  std::optional<std::uint16_t> TableForType(std::size_t position) const;
  std::optional<std::size_t> LayerForType(std::size_t position) const;

  /// From "name count layer [( type )] ...", with layers counted within `mapLayers`. Nothing unless all are different,
  /// have no group yet and share their search table.
  static std::optional<SearchGroup> ParseDefinition(std::string_view text, IndexRange mapLayers,
                                                    std::span<const LayerRecord> layers);
};

/// Appends the map's groups and enters them in its layers: those it defines, one for its points of interest, and one
/// for each layer left over. A bad definition ends the reading, and the remaining layers stay without a group.
IndexRange ReadSearchGroups(const MapConfig& map, std::span<LayerRecord> layers, std::vector<SearchGroup>& groups);

/// What the main map says about searching the set.
struct CityGroups {
  std::vector<int> searchedGroups;
  int cityGroup = 0;  ///< Need not exist.
  StateNameTable stateNames;
};

CityGroups ReadCityGroups(const ProfileFile& mainProfile);

}  // namespace plotvista
