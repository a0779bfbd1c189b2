#include "mapstore/config/map_set.h"

#include <algorithm>
#include <iterator>

namespace plotvista {
namespace {

constexpr std::string_view kTransform = "TRANSFORMCOORD";
constexpr std::size_t kMapsWithNotices = 2;

/// From "xmin xmax ymin ymax".
std::optional<MapRect> ParseRect(FieldCursor fields) {
  if (fields.AtEnd()) return std::nullopt;
  const double left = fields.NextDouble(), right = fields.NextDouble();
  const double top = fields.NextDouble(), bottom = fields.NextDouble();
  return MapRect{{left, top}, {right, bottom}};
}

Result<ViewSetup> ReadTransform(const MapConfig& main) {
  ViewSetup view{.metricInfo = main.profile.GetFields(kTransform, "METRICINFO").NextDouble(),
                 .initialView = ParseRect(main.profile.GetFields(kTransform, "INITIAL_CENTER"))};
  if (view.metricInfo <= 0) return Failure{main.name + " has no METRICINFO above 0"};
  FieldCursor fields = main.profile.GetFields(kTransform, "TRANSFORM");
  const int count = fields.NextInt();
  if (count != 2 && count != 3) return Failure{main.name + " has no TRANSFORM of 2 or 3 points"};
  while (std::ssize(view.calibration) < count) {
    view.calibration.push_back({fields.NextInt(), fields.NextInt(), {fields.NextDouble(), fields.NextDouble()}});
  }
  return view;
}

Result<void> ReadLayers(const MapConfigSet& configs, MapSet& set) {
  for (const MapConfig& config : configs) {
    Result<MapLayers> read = ReadLayerColours(config);
    if (!read) return read.Error();
    set.maps.push_back({.layers = config.layers, .greyOnly = read->greyOnly, .hasOwnColours = read->hasOwnColours});
    std::ranges::move(read->layers, std::back_inserter(set.layers));
    std::ranges::copy(ReadDrawOrder(config), std::back_inserter(set.drawOrder));
    ReadForbiddenSemTypes(config, set.labelRules);
  }
  return {};
}

Result<void> OpenLayers(MapSet& set) {
  set.databases = std::make_unique<MapDatabaseSet>();
  for (LayerRecord& layer : set.layers) {
    if (!set.databases->AddMap(MapFile(layer.dataMember), MapFile(layer.indexMember), layer.name, layer.visible)) {
      return Failure{layer.dataMember + " is missing or damaged, or has the name or id of another layer"};
    }
    MapDatabase& database = *set.databases->GetDatabase(set.databases->Count() - 1);
    layer.mapId = database.Header().mapId;
    layer.kind = database.Header().kind;
    database.SetBlockCacheSize(layer.blockCacheSize);
  }
  return {};
}

void OrderLayers(const MapConfigSet& configs, MapSet& set) {
  std::vector<DrawGroups> groups(configs.size());
  for (const MapConfig& config : configs) {
    const std::optional<DrawGroups> grouped = ReadLayerOrder(config, set.layers, set.drawOrder);
    if (!grouped) break;
    set.maps[config.mapIndex].drawGroups = groups[config.mapIndex] = *grouped;
  }
  set.databases->SetDrawOrder(set.drawOrder);
  set.inspectionOrder = ReadInspectionOrder(configs, groups, set.layers, set.drawOrder);
  // With no other map to put between its groups, a map is drawn in one pass.
  if (set.maps.size() == 1) set.maps.front().drawGroups = {.ordinary = set.maps.front().layers};
}

MapRect UnionOfLayers(MapDatabaseSet& databases) {
  MapRect extents = databases.GetDatabase(0)->Header().boundingBox;
  for (std::size_t layer = 1; layer < databases.Count(); ++layer) {
    extents = extents.UnitedWith(databases.GetDatabase(layer)->Header().boundingBox);
  }
  return extents;
}

/// Nothing unless every map has one.
std::optional<MapRect> GetBoundRect(const MapConfigSet& configs) {
  std::optional<MapRect> extents;
  for (const MapConfig& config : configs) {
    const std::optional<MapRect> rect = ParseRect(config.profile.GetFields("LIMITRECTANGLE", "BOUNDRECT"));
    if (!rect) return std::nullopt;
    extents = extents.value_or(*rect).UnitedWith(*rect);
  }
  return extents;
}

void DescribeMaps(const MapConfigSet& configs, MapSet& set) {
  for (const MapConfig& config : configs) {
    if (!ReadMapInfo(config, set.maps[config.mapIndex])) break;
  }
  for (const MapInfo& map : set.maps | std::views::take(kMapsWithNotices)) {
    std::ranges::copy(map.notices | std::views::take(kMostNotices - set.mapDataNotices.size()),
                      std::back_inserter(set.mapDataNotices));
  }
  const std::optional<MapRect> bounds = GetBoundRect(configs);
  set.extents = bounds ? *bounds : UnionOfLayers(*set.databases);
}

void OpenSearchDatabase(const MapConfigSet& configs, MapSet& set) {
  std::vector<DatabaseInfo> databases;
  for (const MapConfig& config : configs) {
    MapInfo& map = set.maps[config.mapIndex];
    map.searchGroups = ReadSearchGroups(config, set.layers, set.searchGroups);
    std::optional<DatabaseInfo> database = ReadDatabaseInfo(config);
    if (!database) continue;
    const int number = std::ssize(databases);
    for (const std::size_t layer : map.layers.Indexes()) set.layers[layer].databaseNumber = number;
    for (const std::size_t group : map.searchGroups.Indexes()) set.searchGroups[group].databaseNumber = number;
    databases.push_back(std::move(*database));
  }
  set.search = SearchDatabase(std::move(databases), set.layers);
  set.cityGroups = ReadCityGroups(configs.front().profile);
}

/// One bad definition drops those of all maps.
FieldDecoderTable ReadFieldDecoders(const MapConfigSet& configs, const MapSet& set) {
  FieldDecoderTable decoders(set.cityGroups.stateNames);
  for (const MapConfig& config : configs) {
    const IndexRange range = set.maps[config.mapIndex].searchGroups;
    const std::span groups = std::span(set.searchGroups).subspan(range.first, range.count);
    if (!decoders.ReadFieldDefinitions(config.profile, groups, set.search)) return FieldDecoderTable();
  }
  return decoders;
}

/// There is room for as many tables as there are search groups of points of interest.
void ReadPoiIcons(const MapConfigSet& configs, MapSet& set) {
  const auto room = std::ranges::count_if(
      set.searchGroups, [&](const SearchGroup& group) { return set.search.HoldsPointsOfInterest(group); });
  for (const MapConfig& config : configs) {
    if (config.poiLayers.count == 0 || std::ssize(set.poiIcons) == room) continue;
    for (const std::size_t number : config.poiLayers.Indexes()) {
      LayerRecord& layer = set.layers[number];
      if (layer.kind != GeometryKind::Poi) continue;
      layer.current.style = layer.normal.style = layer.alternate.style = set.poiIcons.size();
    }
    set.poiIcons.push_back(ReadPoiIconTable(config.poiProfile));
  }
}

}  // namespace

Result<MapSet> LoadMapSet(std::string_view mainConfig) {
  Result<MapConfigSet> configs = OpenMapConfigSet(mainConfig);
  if (!configs) return configs.Error();
  Result<ViewSetup> view = ReadTransform(configs->front());
  if (!view) return view.Error();

  MapSet set;
  set.view = std::move(*view);
  if (const Result<void> read = ReadLayers(*configs, set); !read) return read.Error();
  if (const Result<void> opened = OpenLayers(set); !opened) return opened.Error();
  OrderLayers(*configs, set);
  DescribeMaps(*configs, set);
  OpenSearchDatabase(*configs, set);
  set.fieldDecoders = ReadFieldDecoders(*configs, set);
  ReadPoiIcons(*configs, set);
  set.mainProfile = std::move(configs->front().profile);
  set.databases->CloseIdleDatabases();
  return set;
}

}  // namespace plotvista
