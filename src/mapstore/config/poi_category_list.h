#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "mapstore/config/search_database.h"

namespace plotvista {

/// The categories of points of interest of all maps, sorted by name; those of one name count as one. A category's place
/// here is the number of its switch in the settings. The database outlives the list.
class PoiCategoryList {
 public:
  explicit PoiCategoryList(SearchDatabase& database);

  std::size_t Count() const { return entries_.size(); }
  const std::string& Name(std::size_t index) const { return entries_[index].front()->name; }
  bool IsShown(std::size_t index) const { return entries_[index].front()->shown; }
  void SetShown(std::size_t index, bool shown);

  /// Takes the switches from the settings. Categories for which those have no room stay as they are.
  void ApplyVisibility();

 private:
  std::vector<std::vector<PoiCategory*>> entries_;
};

}  // namespace plotvista
