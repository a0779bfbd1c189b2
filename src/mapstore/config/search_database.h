#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "mapstore/config/search_group.h"
#include "mapstore/names/search_table.h"
#include "mapstore/vector/feature_reader.h"

namespace plotvista {

/// What a map says about its record database.
struct DatabaseInfo {
  std::string name;
  std::size_t mapIndex = 0;
  int poiIndex = -1;
  int helpIndex = -1;
  TableFieldList zipTable;
  TableFieldList marineTable;
  TableFieldList extendedAddressInfo;
  AddressInfoFields addressInfo;
};

/// Nothing for a map without a database.
std::optional<DatabaseInfo> ReadDatabaseInfo(const MapConfig& map);

/// The object whose name a box feature shows.
struct TextObject {
  std::string name;
  std::size_t layer = 0;
  GeometryKind kind{};
};

/// The names of a map set: the record databases of its maps, and a search table for each that a layer names. A set
/// without names has an empty one, which finds nothing. Main thread only.
class SearchDatabase {
 public:
  SearchDatabase() = default;
  /// A layer's or group's database number is a place in `databases`. Empty unless all of them can be opened.
  SearchDatabase(std::vector<DatabaseInfo> databases, std::span<const LayerRecord> layers);

  const std::vector<DatabaseInfo>& Databases() const { return infos_; }
  std::size_t TableCount() const { return tables_.size(); }
  SearchTable& Table(std::size_t index) { return tables_[index].table; }
  const SearchTable& Table(std::size_t index) const { return tables_[index].table; }
  std::optional<std::size_t> TableIndexOf(const SearchGroup& group) const;
  bool HoldsPointsOfInterest(const SearchGroup& group) const;

  /// These give null where there is none.
  SearchTable* TableForLayer(std::size_t layer);
  SearchTable* TableForGroup(const SearchGroup& group);

  /// Nothing when the feature has no name, or an empty one.
  std::optional<std::string> ReadFeatureName(std::size_t layer, const FeatureReader& feature);
  /// False only for a point of interest whose category or subcategory is switched off or unknown.
  bool IsPoiObjectShown(std::size_t layer, const FeatureReader& feature);

  /// The class of a box feature is a code: the number of the layer that owns the name.
  SearchTable* FindTableByCode(std::size_t code, bool onlyEnabled);
  /// Nothing when that layer is not enabled.
  std::optional<TextObject> ReadTextFeatureObject(std::size_t code, std::uint32_t objectNumber);
  void RefreshEnabledCodes(std::span<const LayerRecord> layers);

 private:
  struct OpenTable {
    int database = 0;
    SearchTable table;
  };

  struct LayerCode {
    std::optional<std::size_t> table;
    GeometryKind kind{};
    bool enabled = false;
  };

  std::optional<std::size_t> FindTable(int database, int number) const;
  std::optional<std::size_t> FindOrOpenTable(int database, int number);

  std::vector<DatabaseInfo> infos_;
  RecordDbs databases_;
  std::vector<OpenTable> tables_;
  std::vector<LayerCode> layers_;
};

}  // namespace plotvista
