#include "tools/mkmap/import/layer_contents.h"

#include <algorithm>
#include <iterator>
#include <ranges>
#include <set>

#include "base/code_page.h"
#include "base/text.h"
#include "mapstore/names/name_records.h"
#include "tools/mkmap/import/area_cutter.h"
#include "tools/mkmap/import/sea.h"

namespace plotvista::mkmap {
namespace {

constexpr double kThinningUnits = 1;

std::string TextOfTag(const Tags& tags, std::string_view key) {
  const auto tag = tags.find(key);
  if (tag == tags.end()) return {};
  std::string text = Utf8ToWindows1252(tag->second);
  std::ranges::replace_if(
      text, [](unsigned char c) { return c < ' '; }, ' ');
  text = TrimRight(TrimLeft(text).substr(0, kLongestObjectName));
  // The map view keeps 0xFF, which is y with diaeresis, as the mark of a name not yet read.
  if (text.starts_with('\xFF')) text.front() = 'y';
  return text;
}

/// The first of the road's numbers, in a form that the map view knows for one: "A 8" as "A8", "I 95" as "I-95".
std::string RoadNumber(const Tags& tags) {
  std::string number = TextOfTag(tags, "ref");
  number.resize(std::min(number.find(';'), number.size()));
  if (number.starts_with("I ")) number[1] = '-';
  std::erase(number, ' ');
  return number;
}

bool HasGeometry(const SourceFeature& source, GeometryKind kind) {
  return (kind == GeometryKind::Point && !source.points.empty()) ||
         (kind == GeometryKind::Line && !source.lines.empty()) ||
         (kind == GeometryKind::Area && !source.polygons.empty());
}

/// Its points, or else the middle of its first area.
std::vector<MapPoint> PlacesOf(const SourceFeature& source) {
  if (!source.points.empty() || source.polygons.empty()) return source.points;
  return {CentreOf(BoundsOf(source.polygons.front().front()))};
}

}  // namespace

std::optional<UnitBox> BoundsOf(const LayerContents& contents) {
  std::optional<UnitBox> bounds;
  for (const NamedFeature& named : contents | std::views::join) {
    for (const Vertex& vertex : named.feature.parts | std::views::join) {
      const UnitBox dot{vertex.point, vertex.point};
      bounds = bounds.value_or(dot).UnitedWith(dot);
    }
  }
  return bounds;
}

void LayerSorter::Add(const SourceFeature& source) {
  if (const auto tag = source.tags.find("natural"); tag != source.tags.end() && tag->second == "coastline") {
    coastlines_.insert(coastlines_.end(), source.lines.begin(), source.lines.end());
    std::ranges::copy(source.polygons | std::views::join, std::back_inserter(coastlines_));
  }
  std::set<std::size_t> groupsServed;
  for (std::size_t layer = table_.layers.size(); layer-- > 0;) {
    const LayerRule& rule = table_.layers[layer];
    if (!HasGeometry(source, rule.kind) || !rule.filter.Matches(source.tags)) continue;
    if (groupsServed.insert(rule.group).second) AddToLayer(source, layer);
  }
  AddPointsOfInterest(source);
}

LayerContents LayerSorter::Finish() && {
  for (auto& [key, lines] : namedLines_) {
    for (const Polyline& line : JoinLines(std::move(lines))) StoreLine(key.first, key.second, line);
  }
  AddSea();
  return std::move(contents_);
}

/// As water without a name, out to the bounds of all else.
void LayerSorter::AddSea() {
  const std::optional<UnitBox> bounds = BoundsOf(contents_);
  if (!bounds) return;
  std::vector<MapPath> rings = CloseCoastlines(std::move(coastlines_), frame_.ToMap(*bounds));
  if (!rings.empty()) Add({.tags = {{"natural", "water"}}, .polygons = {std::move(rings)}});
}

void LayerSorter::AddToLayer(const SourceFeature& source, std::size_t layer) {
  const LayerRule& rule = table_.layers[layer];
  const bool numbered = table_.groups[rule.group].role == GroupRole::RoadNumbers;
  const std::string name = numbered ? RoadNumber(source.tags) : TextOfTag(source.tags, "name");
  if (rule.kind == GeometryKind::Line) {
    for (const MapPath& path : source.lines) AddLine(layer, name, path);
  } else if (rule.kind == GeometryKind::Area) {
    for (const std::vector<MapPath>& rings : source.polygons) StoreArea(layer, name, rings);
  } else {
    // A point's class is the priority of its label: where two collide, that of the upper layer stays.
    for (const MapPoint point : source.points) {
      StorePoint(layer, name, point, {.subtype = static_cast<std::uint8_t>(layer)});
    }
  }
}

void LayerSorter::AddPointsOfInterest(const SourceFeature& source) {
  for (const CategoryRule& category : table_.categories) {
    const auto kind = std::ranges::find_if(
        category.subcategories, [&](const SubcategoryRule& rule) { return rule.filter.Matches(source.tags); });
    if (kind == category.subcategories.end()) continue;
    const MapFeature poi{.subtype = static_cast<std::uint8_t>(kind - category.subcategories.begin() + 1),
                         .category = static_cast<std::uint8_t>(&category - table_.categories.data() + 1)};
    // The cursor and the search pass over what has no name.
    const std::string name = TextOfTag(source.tags, "name");
    for (const MapPoint place : PlacesOf(source)) {
      StorePoint(category.layer, name.empty() ? kind->name : name, place, poi);
    }
    return;
  }
}

void LayerSorter::AddLine(std::size_t layer, const std::string& name, const MapPath& path) {
  Polyline line;
  for (const MapPoint point : path) line.push_back(frame_.ToUnits(point));
  if (name.empty()) {
    StoreLine(layer, name, line);
  } else {
    namedLines_[{layer, name}].push_back(std::move(line));
  }
}

void LayerSorter::StorePoint(std::size_t layer, const std::string& name, MapPoint point, MapFeature feature) {
  feature.parts = {{Vertex{frame_.ToUnits(point)}}};
  contents_[layer].push_back({std::move(feature), name});
}

void LayerSorter::StoreLine(std::size_t layer, const std::string& name, const Polyline& line) {
  for (const Polyline& piece : CutLine(SimplifyLine(line, kThinningUnits), kMostFeaturePoints)) {
    if (piece.size() == 2 && piece.front() == piece.back()) continue;
    std::vector<Vertex> vertices;
    for (const UnitPoint point : piece) vertices.push_back({point});
    contents_[layer].push_back({{.parts = {std::move(vertices)}}, name});
  }
}

void LayerSorter::StoreArea(std::size_t layer, const std::string& name, const std::vector<MapPath>& rings) {
  Area area;
  for (const MapPath& path : rings) {
    Ring& ring = area.emplace_back();
    for (const MapPoint point : path) ring.push_back({frame_.ToUnits(point)});
  }
  for (Area& piece : CutArea(std::move(area), kMostFeaturePoints)) {
    contents_[layer].push_back({{.parts = std::move(piece)}, name});
  }
}

}  // namespace plotvista::mkmap
