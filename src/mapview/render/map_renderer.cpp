#include "mapview/render/map_renderer.h"

#include <span>
#include <utility>

#include "core/store/settings.h"
#include "mapview/render/layer_painter.h"
#include "mapview/render/map_frames.h"

namespace plotvista {
namespace {

/// How much of the base map is drawn where a detail map is.
enum class BaseMapUnderDetail { Symbols, Whole };

/// One drawing of the map. All maps draw their ordinary layers before any draws its symbols, and so on.
class MapRenderer {
 public:
  MapRenderer(MapWorld& world, MapCanvas& canvas, Rect rect, BaseMapUnderDetail baseMap)
      : world_(world),
        set_(world.Set()),
        canvas_(canvas),
        painter_(canvas.Paint()),
        rect_(rect),
        worldRect_(world.View().ScreenRectToWorldBox(rect)),
        baseMap_(baseMap),
        labels_(rect) {}

  void Draw() {
    world_.UpdateMapGroupVisibility(worldRect_);
    DrawBackground();
    for (const DrawPass pass : {DrawPass::Ordinary, DrawPass::Symbols, DrawPass::Boxes}) {
      for (const MapInfo& map : MapsOfPass(pass)) DrawMapPass(map, pass);
    }
    for (const MapInfo& map : MapsOfPass(DrawPass::Outlines)) {
      DrawLayerControlFrame(painter_, world_.View(), map);
      DrawMapOutline(painter_, world_.View(), map);
    }
    labels_.ResolveAndDraw(painter_);
  }

 private:
  void DrawBackground() {
    const bool marine = ReadSettings(setting::MapPrimaryUsage) == MapUsage::Marine;
    const MapInfo& leading = MapsOfPass(DrawPass::Ordinary).front();
    canvas_.FillDrawTarget(marine ? kPalette[leading.backgroundColour % kPalette.size()] : colour::White);
    for (const MapInfo& map : set_.maps) DrawMapBackground(painter_, world_.View(), map, marine);
  }

  std::span<const MapInfo> MapsOfPass(DrawPass pass) const {
    const bool withBaseMap = world_.BaseMapOnly() || pass == DrawPass::Symbols || baseMap_ == BaseMapUnderDetail::Whole;
    return std::span(set_.maps).subspan(withBaseMap ? 0 : 1);
  }

  void DrawMapPass(const MapInfo& map, DrawPass pass) {
    symbolLayersOff_ |= !world_.BaseMapOnly() && map.symbolLayersOff;
    const std::optional<IndexRange> range = map.BeginDrawPass(pass);
    if (!range) return;
    if (std::exchange(reliefPending_, false) && world_.Relief()) {
      world_.Relief()->Draw(painter_, world_.View(), rect_, labels_.StreetNames());
    }
    if (!set_.databases->BeginQuery({worldRect_, QueryMode::All, range->first, range->count})) return;
    while (const std::optional<std::size_t> layer = set_.databases->NextMap()) DrawLayer(*layer);
  }

  void DrawLayer(std::size_t number) {
    const LayerRecord& layer = set_.layers[number];
    if (symbolLayersOff_ && layer.isSymbolLayer && layer.kind != GeometryKind::Poi) return;
    const LayerView view(world_, number);
    LayerPainter layerPainter(view, painter_, labels_);
    while (const FeatureReader* const feature = set_.databases->NextFeature()) {
      if (world_.PassesLevelFilter(*feature)) layerPainter.Draw(*feature);
    }
  }

  MapWorld& world_;
  MapSet& set_;
  MapCanvas& canvas_;
  MapPainter painter_;
  Rect rect_;
  MapRect worldRect_;
  BaseMapUnderDetail baseMap_;
  FeatureLabels labels_;
  bool reliefPending_ = true;
  bool symbolLayersOff_ = false;
};

}  // namespace

void DrawMapGroups(MapWorld& world, MapCanvas& canvas, Rect rect) {
  const auto draw = [&](BaseMapUnderDetail baseMap) { MapRenderer(world, canvas, rect, baseMap).Draw(); };
  const std::uint64_t gaps = world.Set().databases->GapCount();
  draw(BaseMapUnderDetail::Symbols);
  // The base map fills what cannot be read of a detail map.
  if (world.Set().databases->GapCount() != gaps && !world.BaseMapOnly()) draw(BaseMapUnderDetail::Whole);
}

}  // namespace plotvista
