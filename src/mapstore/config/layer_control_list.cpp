#include "mapstore/config/layer_control_list.h"

#include <utility>

namespace plotvista {

LayerControlList::Outcome LayerControlList::SelectForView(std::span<const MapInfo> maps, const MapRect& view, int level,
                                                          bool baseMapOnly) {
  std::optional<Selection> chosen;
  bool exact = false;
  const std::size_t firstMap = baseMapOnly ? 0 : 1;
  for (std::size_t map = maps.size(); map-- > firstMap && !exact;) {
    if (!maps[map].IsActiveAtLevel(level)) continue;
    const auto match = maps[map].layerControl.Select(view, level);
    if (!match) continue;
    exact = match->exact;
    if (exact || !chosen) chosen = {map, match->entry};
  }
  return {.changed = std::exchange(selection_, chosen) != chosen, .fellBack = chosen && !exact};
}

void LayerControlList::ApplySelection(std::span<MapInfo> maps, std::span<LayerRecord> layers,
                                      MapDatabaseSet& databases) const {
  for (std::size_t map = 0; map < maps.size(); ++map) {
    LayerControl& control = maps[map].layerControl;
    control.currentEntry.reset();
    if (selection_ && selection_->map == map) control.currentEntry = selection_->entry;
    const IndexRange kept = control.currentEntry ? control.entries[*control.currentEntry].layers : IndexRange();
    for (const LayerControlEntry& entry : control.entries) {
      for (const std::size_t layer : entry.layers.Indexes()) {
        if (kept.Contains(layer)) continue;
        layers[layer].visible = false;
        databases.SetDisplayFlag(layer, false);
      }
    }
  }
}

}  // namespace plotvista
