#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "mapstore/config/layer_record.h"
#include "mapstore/profile/profile_file.h"

namespace plotvista {

inline constexpr std::string_view kMainConfigMember = "lay_info.ini";
inline constexpr std::size_t kMostNotices = 9;
inline constexpr std::size_t kLongestNotice = 23;

/// The profiles of one map while its set loads, and the map's place in the set.
struct MapConfig {
  std::string name;
  ProfileFile profile;
  ProfileFile poiProfile;  ///< Empty unless there are layers of points of interest.
  std::size_t mapIndex = 0;
  IndexRange layers;     ///< Numbered through the whole set.
  IndexRange poiLayers;  ///< The last of `layers`.
  int poiIndex = -1;     ///< The search table of the points of interest.

  /// The layers that `profile` itself describes.
  IndexRange OwnLayers() const { return {layers.first, layers.count - poiLayers.count}; }

  /// The notices of the owners of the map's data.
  std::vector<std::string> ReadNotices() const;
  /// The layers, numbered through the set, of a value that holds a count and layer numbers of this map. Numbers that
  /// the map does not have are left out.
  std::vector<std::size_t> ReadLayerList(std::string_view section, std::string_view key) const;
};

/// The main map, then the maps that "add_maps.cfg" lists.
using MapConfigSet = std::vector<MapConfig>;

/// Fails when a map's profile cannot be read or has no layers.
Result<MapConfigSet> OpenMapConfigSet(std::string_view mainName);

}  // namespace plotvista
