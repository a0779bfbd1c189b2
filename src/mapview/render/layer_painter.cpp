#include "mapview/render/layer_painter.h"

#include "core/store/settings.h"
#include "mapview/art/icon_pictures.h"
#include "mapview/gfx/map_colours.h"
#include "mapview/labels/shields.h"
#include "mapview/render/text_placement.h"
#include "mapview/world/layer_styles.h"

namespace plotvista {
namespace {

/// Vertices and rings together. A larger area is not filled.
constexpr std::size_t kLargestFill = 5000;

}  // namespace

LayerPainter::LayerPainter(const LayerView& view, MapPainter& painter, FeatureLabels& labels)
    : view_(view),
      painter_(painter),
      labels_(labels),
      isParkUnderRelief_(view.World().ReliefShadingActive() && ReadSettings(setting::ShowTopoLines) &&
                         IsParkLayer(view.Set(), view.Layer())) {}

void LayerPainter::Draw(const FeatureReader& feature) {
  switch (feature.Kind()) {
    case GeometryKind::Point: return DrawPointFeature(feature.As<PointFeatureReader>());
    case GeometryKind::Area: return DrawAreaFeature(feature.As<AreaFeatureReader>());
    case GeometryKind::Line: return DrawLineFeature(feature.As<LineFeatureReader>());
    case GeometryKind::Box: return DrawTextFeature(feature.As<BoxFeatureReader>());
    case GeometryKind::Poi: return DrawPoiFeature(feature.As<PoiFeatureReader>());
  }
}

DrawStyle LayerPainter::StyleOf(const FeatureReader& feature, const StyleRangeTable& table, int fallback) const {
  const DrawStyle& own = view_.Layer().current;
  return own.style == kStylePerFeature ? LookUpDrawStyle(table, view_.ClassOf(feature), fallback) : own;
}

void LayerPainter::DrawPointFeature(const PointFeatureReader& point) {
  const Point pixel = view_.ToScreen(point.Position());
  labels_.RequestPointLabel(view_, point, pixel);

  const int style = StyleOf(point, view_.Map().pointStyles, point_style::Dot).style;
  if (style == point_style::Name) {
    if (const auto name = view_.Set().search.ReadFeatureName(view_.Number(), point)) {
      DrawSymbolAndText(painter_, kLabelStyle, pixel, *name);
    }
  } else if (const Surface* const symbol = SelectPointSymbol(style)) {
    painter_.DrawSymbolBitmap(*symbol, pixel);
  }
}

const Surface* LayerPainter::SelectPointSymbol(int style) {
  if (style < point_style::FirstMapIcon) return PointSymbol(style);
  const auto [entry, isNew] = mapIcons_.try_emplace(style);
  // Only the base map and the first detail map have icon sets.
  if (const std::size_t map = view_.Layer().mapIndex; isNew && map <= 1) {
    const IconSetKind icons = map == 0 ? IconSetKind::BaseMap : IconSetKind::DetailMap;
    entry->second = ReadIconPicture(icons, style - point_style::FirstMapIcon);
  }
  return entry->second ? &*entry->second : PointSymbol(point_style::Dot);
}

void LayerPainter::DrawPoiFeature(const PoiFeatureReader& poi) {
  MapSet& set = view_.Set();
  const std::size_t table = view_.Layer().current.style;
  if (table >= set.poiIcons.size() || !set.search.IsPoiObjectShown(view_.Number(), poi)) return;
  const std::optional<std::uint8_t> number = set.poiIcons[table][poi.Category()];
  if (const Surface* const symbol = number ? BuiltInSymbol(*number) : nullptr) {
    painter_.DrawSymbolBitmap(*symbol, view_.ToScreen(poi.Position()));
  }
}

void LayerPainter::DrawTextFeature(const BoxFeatureReader& box) {
  if (!box.ObjectNumber()) return;
  std::optional<TextObject> object = view_.Set().search.ReadTextFeatureObject(box.Subtype(), *box.ObjectNumber());
  if (!object || object->name.empty()) return;

  LabelRecord label{.text = std::move(object->name)};
  label.style.text.font = TextLayerFont(view_.Layer().current.style);
  const bool isShield = object->kind == GeometryKind::Line && ClassifyShield(label, {.map = &view_.Map()});
  const FontId font = label.style.text.font;
  const Rect place = PlaceTextInBox(view_.FeatureBoxToScreen(box), TextWidth(label.text, font), TextHeight(font),
                                    static_cast<std::uint8_t>(box.Placement()));
  if (isShield) {
    DrawSymbolAndText(painter_, label.style, place.Centre(), label.text);
  } else {
    painter_.DrawText(place.TopLeft(), label.text, label.style.text);
  }
}

void LayerPainter::DrawLineFeature(const LineFeatureReader& line) {
  const DrawStyle style = StyleOf(line, view_.Map().lineStyles, line_style::Single);
  const std::optional<CasedPen> pen = LinePen(style.style, SlotColour(style.colour));
  if (!pen) return;
  view_.ProjectLine(line.Points(), pixels_);
  painter_.DrawCasedPolyline(pixels_, *pen);
  labels_.RequestLineLabels(view_, line, pixels_);
}

AreaFill LayerPainter::SelectAreaFill(const AreaFeatureReader& area) const {
  DrawStyle style = StyleOf(area, view_.Map().areaStyles, area_style::Outline);
  if (isParkUnderRelief_) {
    style.style = area_style::Outline;
  } else if (view_.Layer().current.style == kParkStyle) {
    style.style = area_style::Solid;
  }
  return AreaStyle(style.style, SlotColour(style.colour));
}

void LayerPainter::DrawAreaFeature(const AreaFeatureReader& area) {
  labels_.RequestAreaLabel(view_, area);
  const auto [fill, outline] = SelectAreaFill(area);
  if (fill) {
    rings_.Clear();
    for (const AreaRing& ring : area.Rings()) {
      view_.ProjectRing(ring, vertices_);
      pixels_.clear();
      for (const RingVertex& vertex : vertices_) pixels_.push_back(vertex.pixel);
      rings_.Add(pixels_);
    }
    if (rings_.Points().size() + rings_.Count() <= kLargestFill) painter_.FillPolygon(rings_, *fill);
  }
  if (outline) {
    for (const AreaRing& ring : area.Rings()) DrawOutline(ring, *outline);
  }
}

void LayerPainter::DrawOutline(const AreaRing& ring, const CasedPen& pen) {
  view_.ProjectRing(ring, vertices_);
  if (vertices_.size() <= 2) return;
  vertices_.push_back({vertices_.front().pixel, false});
  pixels_.clear();
  for (const RingVertex& vertex : vertices_) {
    if (pixels_.empty() || vertex.pixel != pixels_.back()) pixels_.push_back(vertex.pixel);
    if (vertex.edgeVisible) continue;
    if (pixels_.size() > 1) painter_.DrawCasedPolyline(pixels_, pen);
    pixels_.clear();
  }
}

}  // namespace plotvista
