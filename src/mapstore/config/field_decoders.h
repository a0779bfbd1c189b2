#pragma once

#include <cstddef>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <utility>

#include "mapstore/config/search_database.h"

namespace plotvista {

/// How the fields of the search tables are shown. A table is named by its index in the `SearchDatabase`. As it is made,
/// it shows every field as it is stored.
class FieldDecoderTable {
 public:
  FieldDecoderTable() = default;
  explicit FieldDecoderTable(StateNameTable stateNames) : stateNames_(std::move(stateNames)) {}

  /// `groups` are the map's own. False when an interpreter, a group or a field is unknown.
  bool ReadFieldDefinitions(const ProfileFile& profile, std::span<const SearchGroup> groups,
                            const SearchDatabase& database);

  bool IsVisible(std::size_t table, int field) const { return !hidden_.contains({table, field}); }
  /// The text to show: a state's code becomes its abbreviation, and any other value stays.
  std::string DecodeValue(std::size_t table, int field, std::string_view value) const;

 private:
  using Fields = std::set<std::pair<std::size_t, int>>;

  StateNameTable stateNames_;
  Fields stateCodes_;
  Fields hidden_;
};

}  // namespace plotvista
