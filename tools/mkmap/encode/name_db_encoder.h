#pragma once

#include <span>
#include <string>
#include <vector>

#include "mapstore/names/name_records.h"
#include "tools/mkmap/encode/container_encoder.h"

namespace plotvista::mkmap {

struct NameTable {
  /// In the order of `NameSortsBefore`. Longer names are cut to 41 characters.
  std::vector<NameRecord> records;
  /// For a table of points of interest.
  std::vector<PoiCategory> categories;
};

/// The id to give the feature that a record names; both numbers count from 0.
std::uint32_t FeatureIdOfName(std::size_t table, std::size_t record);

/// The members of a map's record database. A table's position is its search table number.
Result<std::vector<Member>> EncodeNameDb(const std::string& name, std::span<const NameTable> tables);

}  // namespace plotvista::mkmap
