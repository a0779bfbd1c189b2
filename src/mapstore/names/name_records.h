#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

// What a map keeps in its record database. docs/map-names.md describes the tables.

namespace plotvista {

inline constexpr std::size_t kLongestObjectName = 41;
inline constexpr int kObjectNameFieldSize = kLongestObjectName + 1;

/// The sizes of the fields, in order, by which each kind of table is known.
inline constexpr std::array kNameFieldSizes{kObjectNameFieldSize, 4, 2, 1, 1, 1};
inline constexpr std::array kCategoryFieldSizes{kObjectNameFieldSize, 2};
inline constexpr std::array kSubcategoryFieldSizes{kObjectNameFieldSize};

/// A named map object, and the way to its geometry.
struct NameRecord {
  std::string name;
  std::uint32_t cell = 0;
  std::uint16_t slot = 0;
  std::uint8_t layerPosition = 0;  ///< Which layer of the search group holds it.
  std::uint8_t category = 0;       ///< From 1 for a point of interest, else 0.
  std::uint8_t subcategory = 0;

  bool operator==(const NameRecord&) const = default;
};

struct PoiSubcategory {
  std::string name;
  bool shown = true;

  bool operator==(const PoiSubcategory&) const = default;
};

struct PoiCategory {
  std::string name;
  std::vector<PoiSubcategory> subcategories;
  bool shown = true;

  /// `number` counts from 1. Null when there is no such subcategory.
  const PoiSubcategory* Subcategory(int number) const;

  bool operator==(const PoiCategory&) const = default;
};

/// The order of a name table: by the codes of the names' capitals.
bool NameSortsBefore(std::string_view a, std::string_view b);

}  // namespace plotvista
