#pragma once

#include <cstddef>
#include <optional>
#include <vector>

#include "mapstore/config/map_config.h"
#include "mapstore/vector/map_coordinates.h"

namespace plotvista {

/// Layers that belong to one region and range of zoom levels, such as one sheet of a set of charts.
struct LayerControlEntry {
  MapRect box;
  IndexRange layers;  ///< Numbered through the whole set.
  LevelRange levels;
};

/// The sheets of one map, of which one at most is shown. Most maps have none.
struct LayerControl {
  struct Match {
    std::size_t entry = 0;
    bool exact = false;  ///< Otherwise the view is closer than the entry is meant for.
  };

  std::vector<LayerControlEntry> entries;
  /// An entry then needs to hold only the view's centre, not all of the view.
  bool byViewCentre = false;
  std::optional<std::size_t> currentEntry;

  std::optional<Match> Select(const MapRect& view, int level) const;
};

/// Reads up to the first entry that is missing or names layers that the map does not have.
LayerControl ReadLayerControl(const MapConfig& map);

}  // namespace plotvista
