#include "mapstore/names/name_records.h"

#include <algorithm>

#include "platform/files/names.h"

namespace plotvista {

const PoiSubcategory* PoiCategory::Subcategory(int number) const {
  return number >= 1 && number <= std::ssize(subcategories) ? &subcategories[number - 1] : nullptr;
}

bool NameSortsBefore(std::string_view a, std::string_view b) {
  const auto code = [](char c) { return static_cast<unsigned char>(FoldCase(c)); };
  return std::ranges::lexicographical_compare(a, b, {}, code, code);
}

}  // namespace plotvista
