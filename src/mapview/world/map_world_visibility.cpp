#include <algorithm>
#include <ranges>

#include "core/store/settings.h"
#include "mapview/world/map_world.h"

namespace plotvista {
namespace {

/// By the map-detail setting: up to this level the features carry their own labels, and the layers of ready-placed
/// texts are hidden.
constexpr std::array<int, kMapDetailSteps> kDetailMapLevelLimits = {11, 10, 10, 10, 10};

std::size_t ReadDetailStep() { return std::clamp<int>(ReadSettings(setting::MapDetail), 0, kMapDetailSteps - 1); }

void ShowForLevel(LayerRecord& layer, const LayerLevels& levels, int level, int detailMapLimit) {
  layer.enabled = true;
  layer.visible = levels.shown.Contains(level) && (layer.mapIndex == 0 || level <= detailMapLimit);
  if (!layer.visible) return;
  layer.labelsShown = levels.labels.Contains(level);
  layer.lineLabelsShown = layer.kind == GeometryKind::Line && levels.lineLabels.Contains(level);
}

}  // namespace

void MapWorld::ComputeDetailLevelLimits() {
  if (set_.maps.size() < 2) return;
  layerLevelLimits_ = {};
  for (const LayerRecord& layer : set_.layers) {
    if (layer.mapIndex == 0 || layer.isSymbolLayer || layer.kind == GeometryKind::Poi) continue;
    for (std::size_t step = 0; step < kMapDetailSteps; ++step) {
      layerLevelLimits_[step] = std::max(layerLevelLimits_[step], layer.levels[step].shown.to);
    }
  }
}

void MapWorld::UpdateLayerVisibility() {
  const std::size_t step = ReadDetailStep();
  const int level = SyncZoomLevelToScale();
  const bool detailOn = level <= kDetailMapLevelLimits[step];

  for (MapInfo& map : set_.maps | std::views::drop(1))
    map.startScale = ScaleLevels::GetZoomLevelScale(layerLevelLimits_[step]);
  set_.layerControls.SelectForView(set_.maps, view_.ScreenRectToWorldBox(kMapImageRect), level, baseMapOnly_);

  for (std::size_t number = 0; number < set_.layers.size(); ++number) {
    LayerRecord& layer = set_.layers[number];
    if (layer.kind == GeometryKind::Box && detailOn) {
      layer.visible = false;
    } else {
      ShowForLevel(layer, layer.levels[step], level, layerLevelLimits_[step]);
    }
    set_.databases->SetDisplayFlag(number, layer.visible);
  }
  set_.layerControls.ApplySelection(set_.maps, set_.layers, *set_.databases);
  if (!detailOn) set_.search.RefreshEnabledCodes(set_.layers);
}

bool MapWorld::PassesLevelFilter(const FeatureReader& feature) const {
  const std::optional<FeatureAttributes>& range = feature.Attributes();
  return !range || LevelRange{range->minLevel, range->maxLevel}.Contains(GetZoomLevel());
}

void MapWorld::UpdateMapGroupVisibility(const MapRect& rect) {
  for (MapInfo& map : set_.maps) map.UpdateVisibility(rect, GetZoomLevel());
  baseMapOnly_ = std::ranges::none_of(set_.maps | std::views::drop(1), &MapInfo::LayersAreDrawn);
}

}  // namespace plotvista
