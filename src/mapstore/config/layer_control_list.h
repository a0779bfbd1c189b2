#pragma once

#include <cstddef>
#include <optional>
#include <span>

#include "mapstore/config/map_info.h"
#include "mapstore/vector/map_database_set.h"

namespace plotvista {

/// Chooses one entry among the layer controls of all maps, and hides the layers of the others.
class LayerControlList {
 public:
  struct Outcome {
    bool changed = false;
    bool fellBack = false;  ///< An entry was chosen that is meant for wider views.
  };

  /// Later maps go first. The main map takes part only while `baseMapOnly`.
  Outcome SelectForView(std::span<const MapInfo> maps, const MapRect& view, int level, bool baseMapOnly);

  /// Only hides: show the layers that the zoom level allows first.
  void ApplySelection(std::span<MapInfo> maps, std::span<LayerRecord> layers, MapDatabaseSet& databases) const;

 private:
  struct Selection {
    std::size_t map = 0;
    std::size_t entry = 0;

    bool operator==(const Selection&) const = default;
  };

  std::optional<Selection> selection_;
};

}  // namespace plotvista
