#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "mapstore/config/layer_record.h"
#include "tools/mkmap/import/tag_filter.h"

// Which features a map has, and how they look. data/maps/README.md describes the text.

namespace plotvista::mkmap {

enum class GroupRole {
  Plain,
  Searched,
  Cities,
  Streets,
  RoadNumbers,  ///< Labelled with the "ref" tag, which the map view sets on a shield.
};

/// Layers that share a table of names.
struct GroupRule {
  std::string name;
  GroupRole role = GroupRole::Plain;
};

struct LayerRule {
  std::string name;
  GeometryKind kind{};
  std::size_t group = 0;  ///< For points of interest, one past the table's groups.
  std::string colour = "BLACK";
  std::string style = "NOTHING_POINT";
  LayerLevels levels;  ///< At the normal step of map detail; 0 to 0 is never.
  TagFilter filter;
};

struct SubcategoryRule {
  std::string name;
  TagFilter filter;
};

struct CategoryRule {
  std::string name;
  std::string symbol;
  std::size_t layer = 0;
  std::vector<SubcategoryRule> subcategories;
};

/// All texts are Windows-1252.
struct LayerTable {
  std::vector<GroupRule> groups;
  /// In draw order, those of points of interest last.
  std::vector<LayerRule> layers;
  std::vector<CategoryRule> categories;

  /// The number of the search group, and of the name table, that the points of interest get.
  std::size_t PoiGroup() const { return groups.size(); }
  std::vector<std::size_t> LayersOf(std::size_t group) const;
};

/// A failure names the line.
Result<LayerTable> ParseLayerTable(std::string_view utf8);

}  // namespace plotvista::mkmap
