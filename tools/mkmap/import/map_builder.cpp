#include "tools/mkmap/import/map_builder.h"

#include <algorithm>
#include <iterator>
#include <optional>

#include "mapstore/recorddb/db_types.h"
#include "tools/mkmap/encode/icon_set_encoder.h"
#include "tools/mkmap/encode/name_db_encoder.h"
#include "tools/mkmap/import/map_profiles.h"

namespace plotvista::mkmap {
namespace {

/// A layer's number takes two digits of its members' names.
constexpr std::size_t kMostLayers = 100;

/// Makes the sorted name table of one group, as yet without cells and slots, and gives the features their ids.
NameTable NameFeatures(const LayerTable& table, std::size_t group, LayerContents& contents) {
  struct Entry {
    NamedFeature* named;
    std::uint8_t layerPosition;
  };
  std::vector<Entry> entries;
  std::uint8_t position = 0;
  for (const std::size_t layer : table.LayersOf(group)) {
    for (NamedFeature& named : contents[layer]) {
      if (!named.name.empty()) entries.push_back({&named, position});
    }
    ++position;
  }
  std::ranges::stable_sort(
      entries, NameSortsBefore, [](const Entry& e) -> const auto& { return e.named->name; });

  NameTable names;
  for (const auto& [named, layerPosition] : entries) {
    MapFeature& feature = named->feature;
    feature.id = FeatureIdOfName(group, names.records.size());
    names.records.push_back({.name = named->name,
                             .layerPosition = layerPosition,
                             .category = feature.category,
                             .subcategory = feature.category == 0 ? std::uint8_t{0} : feature.subtype});
  }
  return names;
}

std::vector<NameTable> NameAllFeatures(const LayerTable& table, LayerContents& contents) {
  std::vector<NameTable> tables;
  while (tables.size() <= table.PoiGroup()) tables.push_back(NameFeatures(table, tables.size(), contents));
  for (const CategoryRule& rule : table.categories) {
    PoiCategory& category = tables.back().categories.emplace_back(rule.name);
    for (const SubcategoryRule& kind : rule.subcategories) category.subcategories.push_back({kind.name});
  }
  return tables;
}

/// Also enters in the name table where each named feature came to lie.
Result<EncodedMapDb> EncodeLayer(const MapDbSpec& spec, std::vector<NamedFeature> contents, NameTable& names) {
  std::vector<MapFeature> features;
  for (NamedFeature& named : contents) features.push_back(std::move(named.feature));
  Result<EncodedMapDb> encoded = EncodeMapDatabase(spec, features);
  for (std::size_t i = 0; encoded && i < features.size(); ++i) {
    if (!features[i].id) continue;
    NameRecord& record = names.records[DbAddress::DbSplitAddress(*features[i].id).slot - 1];
    record.cell = encoded->addresses[i].cell;
    record.slot = encoded->addresses[i].slot;
  }
  return encoded;
}

Result<void> AppendLayersAndNames(const LayerTable& table, LayerContents contents, const MapNaming& naming,
                                  std::vector<Member>& members) {
  std::vector<NameTable> names = NameAllFeatures(table, contents);
  for (std::size_t layer = 0; layer < table.layers.size(); ++layer) {
    const LayerRule& rule = table.layers[layer];
    const MapDbSpec spec{static_cast<std::uint16_t>(naming.firstMapId + layer), rule.kind, naming.unit};
    Result<EncodedMapDb> encoded = EncodeLayer(spec, std::move(contents[layer]), names[rule.group]);
    if (!encoded) return Failure{"layer " + rule.name + ": " + encoded.Error().message};
    members.push_back({naming.LayerMember(layer) + ".lay", std::move(encoded->data)});
    members.push_back({naming.LayerMember(layer) + ".clt", std::move(encoded->index)});
  }
  Result<std::vector<Member>> database = EncodeNameDb(naming.database, names);
  if (!database) return database.Error();
  std::ranges::move(*database, std::back_inserter(members));
  return {};
}

}  // namespace

MapBuilder::MapBuilder(const LayerTable& table, MapOptions options)
    : table_(table),
      options_(std::move(options)),
      naming_(MapNaming::Of(options_.slot)),
      frame_(MapDbSpec{.unit = naming_.unit}.Frame()),
      sorter_(table, frame_) {}

Result<std::vector<Member>> MapBuilder::Build() && {
  if (table_.layers.size() > kMostLayers) return Failure{Format("a map has at most %zu layers", kMostLayers)};
  LayerContents contents = std::move(sorter_).Finish();
  const std::optional<UnitBox> bounds = BoundsOf(contents);
  if (!bounds) return Failure{"no feature has the tags of any layer"};

  Result<std::vector<Member>> members = WriteMapProfiles(table_, options_, frame_.ToMap(*bounds));
  if (!members) return members;
  const std::string_view icons = options_.slot == ContainerSlot::Base ? kBaseIconsMember : kDetailIconsMember;
  members->push_back({std::string(icons), *EncodeIconSet({})});
  const Result<void> appended = AppendLayersAndNames(table_, std::move(contents), naming_, *members);
  if (!appended) return appended.Error();
  return members;
}

}  // namespace plotvista::mkmap
