#pragma once

#include <array>
#include <cstddef>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

// The small lists of which the search's configuration is made. Most are written as a count and then their items.

namespace plotvista {

/// Texts in the order of their first arrival, each once.
class StringList {
 public:
  std::size_t AddUnique(std::string_view text);
  std::optional<std::size_t> IndexOf(std::string_view text) const;
  const std::vector<std::string>& Items() const { return items_; }

 private:
  std::vector<std::string> items_;
};

std::vector<int> ParseNumberList(std::string_view text);

/// A table of a record database, and pairs of its fields.
struct TableFieldList {
  int table = -1;  ///< -1 for none.
  std::vector<std::pair<int, int>> fields;

  static TableFieldList Parse(std::string_view text);
};

/// The fields that make up an address, in threes; -1 where one is missing.
struct AddressInfoFields {
  std::vector<std::array<int, 3>> triples;

  static AddressInfoFields Parse(std::string_view text);
};

/// The abbreviations of states, by their codes.
class StateNameTable {
 public:
  /// The codes 1 to 74 of the United States (FIPS 5-2).
  StateNameTable();
  /// `text` has a name for each code, of which one that begins with a double quote stands for none. Without names or
  /// codes it gives the built-in table.
  static StateNameTable Parse(std::string_view text, int firstCode, int lastCode);

  /// Empty for a code without a name.
  std::string_view NameOf(int code) const;

 private:
  StateNameTable(std::string_view text, int firstCode, int lastCode);

  int firstCode_;
  std::vector<std::string> names_;
};

}  // namespace plotvista
