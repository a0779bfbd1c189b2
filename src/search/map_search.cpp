#include "search/map_search.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <span>

#include "base/angles.h"
#include "core/geodesy/great_circle.h"
#include "core/navigate/nearest.h"
#include "mapstore/vector/point_readers.h"
#include "mapview/world/feature_geometry.h"
#include "mapview/world/map_world.h"
#include "search/hit_collector.h"
#include "search/name_prefix.h"

namespace plotvista {
namespace {

// The search for the nearest looks within a circle, which grows until it holds enough. In metres.
constexpr double kFirstRadius = 250;
constexpr double kRadiusGrowth = 4;
constexpr double kWidestRadius = std::numbers::pi * kMeanEarthRadius;

constexpr double kHalfTurn = 180;

/// Both 0 unless the feature is a point of interest.
struct CategoryNumbers {
  int category = 0;
  int subcategory = 0;
};

CategoryNumbers CategoryOf(const FeatureReader& feature) {
  if (feature.Kind() != GeometryKind::Poi) return {};
  return {feature.As<PoiFeatureReader>().Category(), feature.As<PoiFeatureReader>().Subcategory()};
}

SearchHit MakeHit(MapSet& set, std::string name, std::size_t layer, FeatureAddress address, CategoryNumbers numbers,
                  LatLon position) {
  return {.name = std::move(name),
          .description = DescribeObjectKind(set, layer, numbers.category, numbers.subcategory),
          .position = position,
          .layer = layer,
          .address = address};
}

/// A feature that was found through its name record.
struct NamedFeature {
  SearchHit hit;
  MapRect box;

  double Size() const { return std::hypot(box.max.x - box.min.x, box.max.y - box.min.y); }
};

std::optional<NamedFeature> ReadNamedFeature(MapSet& set, const SearchGroup& group, const NameRecord& record) {
  const std::optional<FeaturePlace> place = GetFeatureBox(set, group, record);
  const std::optional<std::size_t> layer = group.LayerForType(record.layerPosition);
  if (!place || !layer) return std::nullopt;
  const MapPoint middle = GetPointAlongLine(set, place->address, 0.5).value_or(place->position);
  const CategoryNumbers numbers{record.category, record.subcategory};
  return NamedFeature{MakeHit(set, record.name, *layer, place->address, numbers, ToPosition(middle)), place->box};
}

/// The records of a group that match, in alphabetical order.
class MatchingNames {
 public:
  MatchingNames(MapSet& set, const MapTopic& topic, const SearchGroup& group, std::string_view prefix)
      : topic_(&topic), group_(&group), prefix_(prefix), table_(set.search.TableForGroup(group)) {
    next_ = table_->FindFirstFrom(prefix);
    last_ = table_->RecordCount();
    Advance();
  }

  const SearchGroup& Group() const { return *group_; }
  /// Nothing after the last.
  const std::optional<NameRecord>& Current() const { return current_; }

  void Advance() {
    while (next_ <= last_) {
      current_ = table_->ReadRecord(next_++);
      if (!current_ || !NameStartsWith(current_->name, prefix_)) break;
      if (!current_->name.empty() && topic_->Includes(*table_, current_->category, current_->subcategory)) return;
    }
    current_.reset();
    next_ = last_ + 1;
  }

 private:
  const MapTopic* topic_;
  const SearchGroup* group_;
  std::string_view prefix_;
  SearchTable* table_;
  std::uint32_t next_ = 0;
  std::uint32_t last_ = 0;
  std::optional<NameRecord> current_;
};

/// The alphabetically first name that is left in any of the groups.
std::optional<std::string> FirstOf(std::span<const MatchingNames> groups) {
  std::optional<std::string> first;
  for (const MatchingNames& names : groups) {
    if (names.Current() && (!first || NameSortsBefore(names.Current()->name, *first))) first = names.Current()->name;
  }
  return first;
}

/// The objects called `name`, whose records are the next in their groups.
SearchHits TakeNamesakes(MapSet& set, MapTopic::Kind kind, std::string_view name, std::span<MatchingNames> groups) {
  std::vector<NamedFeature> features;
  for (MatchingNames& names : groups) {
    for (; names.Current() && !NameSortsBefore(name, names.Current()->name); names.Advance()) {
      if (auto feature = ReadNamedFeature(set, names.Group(), *names.Current()))
        features.push_back(std::move(*feature));
    }
  }
  std::ranges::stable_sort(features, std::greater(), &NamedFeature::Size);
  HitCollector collector(kind);
  for (NamedFeature& feature : features) collector.Add(std::move(feature.hit), feature.box);
  return std::move(collector).Take();
}

/// A feature that was found by its place. Its name is read only if it turns out to be among the nearest.
struct NearFeature {
  float distance = 0;  ///< Metres
  LatLon position;
  MapRect box;
  std::size_t layer = 0;
  FeatureAddress address;
  std::uint32_t id = 0;
  CategoryNumbers numbers;
};

/// Half the width and height of the rectangle around a circle on the sphere. One that holds a pole goes all round.
MapPoint ReachOfCircle(LatLon centre, double radius) {
  const double angle = radius / kMeanEarthRadius;
  if (angle + std::abs(centre.latitude) >= std::numbers::pi / 2) return {kHalfTurn, ToDegrees(angle)};
  return {ToDegrees(std::asin(std::sin(angle) / std::cos(centre.latitude))), ToDegrees(angle)};
}

void CollectWithin(MapSet& set, const MapTopic& topic, std::size_t layer, LatLon origin, double radius,
                   std::vector<NearFeature>& found) {
  MapDatabase* const database = set.databases->GetDatabase(layer);
  const SearchTable* const table = set.search.TableForLayer(layer);
  if (!database || !table) return;
  const MapPoint reach = ReachOfCircle(origin, radius);
  // The part of the circle beyond the date line lies a turn away on the map.
  for (const double shift : {0.0, -2 * kHalfTurn, 2 * kHalfTurn}) {
    const MapPoint centre = ToMapPoint(origin) + MapPoint{shift, 0};
    if (!database->BeginQuery({centre - reach, centre + reach}, QueryMode::All)) return;
    while (const FeatureReader* const feature = database->NextFeature()) {
      const std::optional<std::uint32_t> id = feature->GetFeatureId();
      const CategoryNumbers numbers = CategoryOf(*feature);
      if (!id || !topic.Includes(*table, numbers.category, numbers.subcategory)) continue;
      const LatLon position = ToPosition(feature->NearestPoint(centre, NearestMode::Surface).point);
      const float distance = ComputeDistanceBearing(origin, position).length;
      if (distance > radius) continue;
      found.push_back({distance, position, feature->GetBoxExtent(), layer, feature->Address(), *id, numbers});
    }
  }
}

SearchHits FindNearestWithin(MapSet& set, const MapTopic& topic, LatLon origin, double radius, std::size_t limit) {
  std::vector<NearFeature> features;
  for (const std::size_t group : topic.groups) {
    for (const SearchGroup::Member& member : set.searchGroups[group].members) {
      CollectWithin(set, topic, member.layer, origin, radius, features);
    }
  }
  std::ranges::stable_sort(features, {}, &NearFeature::distance);

  HitCollector collector(topic.kind);
  for (const NearFeature& feature : features) {
    if (collector.Count() == limit) break;
    std::string name = set.search.TableForLayer(feature.layer)->ReadName(feature.id).value_or("");
    if (name.empty()) continue;
    collector.Add(MakeHit(set, std::move(name), feature.layer, feature.address, feature.numbers, feature.position),
                  feature.box);
  }
  return std::move(collector).Take();
}

}  // namespace

SearchHits FindMapObjectsByName(MapSet& set, const MapTopic& topic, std::string_view prefix,
                                std::optional<LatLon> origin, std::size_t limit) {
  std::vector<MatchingNames> groups;
  for (const std::size_t group : topic.groups) groups.emplace_back(set, topic, set.searchGroups[group], prefix);

  // Name by name, as a map can have hundreds of streets with each of its names.
  SearchHits hits;
  while (hits.size() < limit) {
    const std::optional<std::string> name = FirstOf(groups);
    if (!name) break;
    SearchHits namesakes = TakeNamesakes(set, topic.kind, *name, groups);
    if (origin) {
      std::ranges::stable_sort(namesakes, {},
                               [&](const SearchHit& hit) { return ComputeDistanceKey(*origin, hit.position); });
    }
    std::ranges::move(namesakes, std::back_inserter(hits));
  }
  hits.resize(std::min(hits.size(), limit));
  return hits;
}

SearchHits FindNearestMapObjects(MapSet& set, const MapTopic& topic, LatLon origin, std::size_t limit) {
  for (double radius = kFirstRadius;; radius *= kRadiusGrowth) {
    SearchHits hits = FindNearestWithin(set, topic, origin, radius, limit);
    if (hits.size() == limit || radius > kWidestRadius) return hits;
  }
}

SearchHit DescribeMapObject(MapSet& set, const MapObject& object, LatLon place) {
  const std::unique_ptr<FeatureReader> feature = set.databases->ReadFeature(object.address);
  const CategoryNumbers numbers = feature ? CategoryOf(*feature) : CategoryNumbers{};
  return MakeHit(set, object.name, object.layer, object.address, numbers, object.position.value_or(place));
}

}  // namespace plotvista
