#include "mapstore/config/search_database.h"

#include <algorithm>

#include "mapstore/vector/point_readers.h"

namespace plotvista {

std::optional<DatabaseInfo> ReadDatabaseInfo(const MapConfig& map) {
  constexpr std::size_t kLongestName = 29;
  const std::string_view name = map.profile.GetFields("LAYERS", "DB_NAME").NextToken().substr(0, kLongestName);
  if (name.empty()) return std::nullopt;
  const auto table = [&](std::string_view key) { return TableFieldList::Parse(map.profile.GetString("TABLES", key)); };
  return DatabaseInfo{.name = std::string(name),
                      .mapIndex = map.mapIndex,
                      .poiIndex = map.poiIndex,
                      .helpIndex = map.profile.GetInt("LAYERS", "HELP_INDEX", -1),
                      .zipTable = table("ZIP_TABLE"),
                      .marineTable = table("MARINE_TABLE"),
                      .extendedAddressInfo = table("EXTENDED_ADDR_INFO"),
                      .addressInfo = AddressInfoFields::Parse(map.profile.GetString("SIMPLE_ADDRESS_INFO", "INFO"))};
}

SearchDatabase::SearchDatabase(std::vector<DatabaseInfo> databases, std::span<const LayerRecord> layers) {
  if (databases.empty()) return;
  std::string names;
  for (const DatabaseInfo& info : databases) names += (names.empty() ? "" : ";") + info.name;
  DbResult<RecordDbs> opened = DbOpen(names);
  if (!opened) return;
  infos_ = std::move(databases);
  databases_ = std::move(opened.value);
  for (const LayerRecord& layer : layers) {
    layers_.push_back({FindOrOpenTable(layer.databaseNumber, layer.searchTable), layer.kind, layer.enabled});
  }
}

std::optional<std::size_t> SearchDatabase::FindTable(int database, int number) const {
  const auto found = std::ranges::find_if(
      tables_, [&](const OpenTable& open) { return open.database == database && open.table.Number() == number; });
  if (found == tables_.end()) return std::nullopt;
  return found - tables_.begin();
}

std::optional<std::size_t> SearchDatabase::FindOrOpenTable(int database, int number) {
  if (const auto index = FindTable(database, number)) return index;
  RecordDb* records = database < 0 ? nullptr : DbFindDatabase(databases_, infos_[database].name);
  std::optional<SearchTable> table = records ? SearchTable::Open(*records, number) : std::nullopt;
  if (!table) return std::nullopt;
  tables_.push_back({database, std::move(*table)});
  return tables_.size() - 1;
}

std::optional<std::size_t> SearchDatabase::TableIndexOf(const SearchGroup& group) const {
  return FindTable(group.databaseNumber, group.searchTable);
}

bool SearchDatabase::HoldsPointsOfInterest(const SearchGroup& group) const {
  return TableIndexOf(group) && infos_[group.databaseNumber].poiIndex == group.searchTable;
}

SearchTable* SearchDatabase::TableForLayer(std::size_t layer) {
  return layer < layers_.size() && layers_[layer].table ? &Table(*layers_[layer].table) : nullptr;
}

SearchTable* SearchDatabase::TableForGroup(const SearchGroup& group) {
  const auto index = TableIndexOf(group);
  return index ? &Table(*index) : nullptr;
}

std::optional<std::string> SearchDatabase::ReadFeatureName(std::size_t layer, const FeatureReader& feature) {
  SearchTable* table = TableForLayer(layer);
  const std::optional<std::uint32_t> id = feature.GetFeatureId();
  if (!table || !id) return std::nullopt;
  std::optional<std::string> name = table->ReadName(*id);
  return name == "" ? std::nullopt : name;
}

bool SearchDatabase::IsPoiObjectShown(std::size_t layer, const FeatureReader& feature) {
  const SearchTable* table = TableForLayer(layer);
  if (!table || feature.Kind() != GeometryKind::Poi) return true;
  const auto& poi = feature.As<PoiFeatureReader>();
  return table->IsPoiShown(poi.Category(), poi.Subcategory());
}

SearchTable* SearchDatabase::FindTableByCode(std::size_t code, bool onlyEnabled) {
  SearchTable* table = TableForLayer(code);
  return table && (layers_[code].enabled || !onlyEnabled) ? table : nullptr;
}

std::optional<TextObject> SearchDatabase::ReadTextFeatureObject(std::size_t code, std::uint32_t objectNumber) {
  SearchTable* table = FindTableByCode(code, true);
  std::optional<std::string> name = table ? table->ReadName(objectNumber) : std::nullopt;
  if (!name) return std::nullopt;
  return TextObject{std::move(*name), code, layers_[code].kind};
}

void SearchDatabase::RefreshEnabledCodes(std::span<const LayerRecord> layers) {
  for (std::size_t code = 0; code < layers_.size(); ++code) layers_[code].enabled = layers[code].enabled;
}

}  // namespace plotvista
