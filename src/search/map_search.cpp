#include "search/map_search.h"

#include <algorithm>
#include <cmath>
#include <numbers>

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

/// Appends all features of the group's first `limit` names that match.
void CollectByName(MapSet& set, const MapTopic& topic, const SearchGroup& group, std::string_view prefix,
                   std::size_t limit, std::vector<NamedFeature>& found) {
  SearchTable& table = *set.search.TableForGroup(group);
  std::size_t names = 0;
  std::string lastName;
  for (std::uint32_t number = table.FindFirstFrom(prefix), last = table.RecordCount(); number <= last; ++number) {
    const std::optional<NameRecord> record = table.ReadRecord(number);
    if (!record || !NameStartsWith(record->name, prefix)) return;
    if (record->name.empty() || !topic.Includes(table, record->category, record->subcategory)) continue;
    if (NameSortsBefore(lastName, record->name) && ++names > limit) return;
    lastName = record->name;
    if (std::optional<NamedFeature> feature = ReadNamedFeature(set, group, *record))
      found.push_back(std::move(*feature));
  }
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
  std::vector<NamedFeature> features;
  for (const std::size_t group : topic.groups)
    CollectByName(set, topic, set.searchGroups[group], prefix, limit, features);
  std::ranges::stable_sort(features, std::greater(), &NamedFeature::Size);
  HitCollector collector(topic.kind);
  for (NamedFeature& feature : features) collector.Add(std::move(feature.hit), feature.box);

  SearchHits hits = std::move(collector).Take();
  if (origin) {
    std::ranges::stable_sort(hits, {}, [&](const SearchHit& hit) { return ComputeDistanceKey(*origin, hit.position); });
  }
  std::ranges::stable_sort(hits, NameSortsBefore, &SearchHit::name);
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
