#include "mapview/render/feature_labels.h"

#include <algorithm>
#include <cmath>

#include "mapview/labels/shields.h"

namespace plotvista {
namespace {

/// Labels are looked for along this many points of a line, from its start.
constexpr std::size_t kMostLabelPoints = 255;
/// In pixels, across the line's box.
constexpr double kShortestLabelledLine = 25;
/// A line's labels are the view's size divided by these apart.
constexpr int kNamesAcrossView = 10;
constexpr int kMidpointLabelsAcrossView = 5;
/// A name may be this many times as long as the stretch that it is written along.
constexpr int kNameOverhang = 2;
/// From this version of a map on, all names count as equally long when a stretch is looked for.
constexpr int kNominalLengthVersion = 1000;
constexpr std::size_t kNominalNameLength = 10;

/// The priority of the labels of a layer that has no search group, and so no classes.
constexpr int DefaultPriority(LabelKind kind) { return kind == LabelKind::Point ? 1 : kind == LabelKind::Line ? 2 : 3; }

/// The classes of numbered roads, whose labels are never written along the line.
bool IsNumberedRoadClass(int roadClass) {
  constexpr std::pair<int, int> kClasses[] = {{14, 18}, {26, 26}, {30, 31}, {33, 35},
                                              {40, 51}, {64, 64}, {66, 66}, {68, 68}};
  return std::ranges::any_of(kClasses,
                             [&](auto range) { return range.first <= roadClass && roadClass <= range.second; });
}

bool MayBeLabelled(const LayerView& layer, const FeatureReader& feature) {
  return layer.Set().labelRules.IsLayerLabelled(feature.Kind(), layer.ClassOf(feature));
}

// Pixels of features far outside the view take up all 32 bits, so their differences are taken in doubles.

MapPoint Extent(Point a, Point b) {
  const MapPoint difference = ToExact(b) - ToExact(a);
  return {std::abs(difference.x), std::abs(difference.y)};
}

MapPoint Extent(Rect box) { return Extent(box.TopLeft(), {box.right, box.bottom}); }

double Length(MapPoint extent) { return std::hypot(extent.x, extent.y); }

Rect BoxAround(std::span<const Point> pixels) {
  Rect box;
  for (const auto [x, y] : pixels) box = box.Union({x, y, x, y});
  return box;
}

bool AreApart(Point a, Point b, Rect view, int divisor) {
  const MapPoint extent = Extent(a, b);
  return extent.x >= (view.right - view.left) / divisor || extent.y >= (view.bottom - view.top) / divisor;
}

/// Left to right, or downward when it is steep.
Segment InReadingOrder(Segment segment) {
  const MapPoint extent = Extent(segment.from, segment.to);
  const bool steep = extent.y >= 2 * extent.x;
  if (steep ? segment.from.y > segment.to.y : segment.from.x > segment.to.x) std::swap(segment.from, segment.to);
  return segment;
}

}  // namespace

FeatureLabels::FeatureLabels(Rect view)
    : view_(view), characterWidth_(AverageCharWidth(map_font::Label)), textHeight_(TextHeight(map_font::Label)) {
  labels_.Reset(view);
  streetNames_.Reset(view);
}

std::optional<LabelRecord> FeatureLabels::FillLabelRecord(const LayerView& layer, const FeatureReader& feature,
                                                          LabelKind kind) {
  SearchTable* const table = layer.Set().search.TableForLayer(layer.Number());
  const std::optional<std::uint32_t> id = feature.GetFeatureId();
  if (!table || !id) return std::nullopt;
  LabelRecord label{.kind = kind,
                    .deferred = DeferredName{table, *id},
                    .priority = layer.Layer().searchGroup < 0 ? DefaultPriority(kind) : layer.ClassOf(feature),
                    .duplicateExempt = layer.Layer().labelsMayRepeat};
  if (kind == LabelKind::Line) label.deferred->road = {&layer.Map(), layer.ClassOf(feature)};
  return label;
}

bool FeatureLabels::IsWorthLabel(Rect box) const {
  const MapPoint size = Extent(box);
  return size.y > 2 * textHeight_ || size.x > 2 * characterWidth_;
}

void FeatureLabels::RequestPointLabel(const LayerView& layer, const FeatureReader& point, Point pixel) {
  if (!layer.Layer().labelsShown || !MayBeLabelled(layer, point)) return;
  if (auto label = FillLabelRecord(layer, point, LabelKind::Point)) {
    label->anchor = pixel;
    labels_.AddLabel(*label);
  }
}

void FeatureLabels::RequestAreaLabel(const LayerView& layer, const FeatureReader& area) {
  if (!layer.Layer().labelsShown || !MayBeLabelled(layer, area)) return;
  const Rect box = layer.FeatureBoxToScreen(area);
  const MapPoint size = Extent(box);
  if (!IsWorthLabel(box) || size.x >= view_.Width() || size.y >= view_.Height()) return;
  if (auto label = FillLabelRecord(layer, area, LabelKind::Area)) {
    label->anchor = Segment{box.TopLeft(), {box.right, box.bottom}}.Midpoint();
    labels_.AddLabel(*label);
  }
}

void FeatureLabels::RequestLineLabels(const LayerView& layer, const FeatureReader& line,
                                      std::span<const Point> pixels) {
  const LayerRecord& record = layer.Layer();
  if (!(record.labelsShown || record.lineLabelsShown) || !MayBeLabelled(layer, line)) return;
  if (Length(Extent(BoxAround(pixels))) < kShortestLabelledLine) return;
  std::optional<LabelRecord> label = FillLabelRecord(layer, line, LabelKind::Line);
  if (!label) return;
  pixels = pixels.first(std::min(pixels.size(), kMostLabelPoints));

  if (record.lineLabelsShown && !IsNumberedRoadClass(layer.ClassOf(line))) {
    if (!streetNames_.HasFreeSlot()) return;
    std::optional<std::string> name = layer.Set().search.ReadFeatureName(layer.Number(), line);
    if (!name) return;
    LabelRecord named{.text = *name};
    if (!ClassifyShield(named, *label->deferred->road)) return OfferNameAlong(*name, layer.Map(), pixels);
  }
  if (IsWorthLabel(layer.FeatureBoxToScreen(line))) QueueAtMidpoints(std::move(*label), pixels);
}

void FeatureLabels::OfferNameAlong(std::string_view name, const MapInfo& map, std::span<const Point> pixels) {
  const std::size_t characters = map.versionNumber >= kNominalLengthVersion ? kNominalNameLength : name.size();
  const double nameLength = characters * streetNames_.CharacterWidth();
  std::optional<Point> last;
  for (std::size_t i = 0; i + 1 < pixels.size(); i += 2) {
    // Only what is in view counts: from close by, the middle of a street is mostly far outside.
    const std::optional<Segment> stretch = ClipSegmentToRect({pixels[i], pixels[i + 1]}, view_);
    if (!stretch) continue;
    const Point middle = stretch->Midpoint();
    if (last && (!AreApart(*last, middle, view_, kNamesAcrossView) || Length(Extent(*last, middle)) < nameLength)) {
      continue;
    }
    const MapPoint extent = Extent(stretch->from, stretch->to);
    if ((extent.x + extent.y) * kNameOverhang <= nameLength) continue;
    streetNames_.AddCandidate(name, InReadingOrder(*stretch));
    last = middle;
  }
}

void FeatureLabels::QueueAtMidpoints(LabelRecord label, std::span<const Point> pixels) {
  const auto queue = [&](std::size_t first) {
    label.range = {pixels[first], pixels[first + 1]};
    label.anchor = label.range.Midpoint();
    labels_.AddLabel(label);
    return view_.Contains(label.anchor);
  };
  bool queued = false;
  Point last = pixels.front();
  for (std::size_t i = 0; i + 1 < pixels.size(); i += 2) {
    const Point middle = Segment{pixels[i], pixels[i + 1]}.Midpoint();
    if (!AreApart(last, middle, view_, kMidpointLabelsAcrossView)) continue;
    last = middle;
    queued |= queue(i);
  }
  if (queued) return;
  const std::size_t half = (pixels.size() - 1) / 2;
  queue(std::min(half + half % 2, pixels.size() - 2));
}

void FeatureLabels::ResolveAndDraw(MapPainter& painter) {
  labels_.Resolve();
  streetNames_.ResolveAll(labels_);
  labels_.Draw(painter);
  streetNames_.Draw(painter);
}

}  // namespace plotvista
