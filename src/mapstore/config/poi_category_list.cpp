#include "mapstore/config/poi_category_list.h"

#include <algorithm>
#include <map>

#include "core/store/settings.h"

namespace plotvista {

PoiCategoryList::PoiCategoryList(SearchDatabase& database) {
  std::map<std::string_view, std::vector<PoiCategory*>, decltype(&NameSortsBefore)> byName(&NameSortsBefore);
  for (std::size_t table = 0; table < database.TableCount(); ++table) {
    for (PoiCategory& category : database.Table(table).Categories()) byName[category.name].push_back(&category);
  }
  for (auto& [name, categories] : byName) entries_.push_back(std::move(categories));
}

void PoiCategoryList::SetShown(std::size_t index, bool shown) {
  for (PoiCategory* category : entries_[index]) category->shown = shown;
}

void PoiCategoryList::ApplyVisibility() {
  for (std::size_t index = 0; index < std::min(Count(), setting::kPoiCategoryCount); ++index) {
    SetShown(index, ReadSettings(setting::PoiVisibility(index)));
  }
}

}  // namespace plotvista
