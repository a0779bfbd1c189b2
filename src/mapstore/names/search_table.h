#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mapstore/names/name_records.h"
#include "mapstore/recorddb/db_cursor.h"

namespace plotvista {

/// The names of the features of some layers: one record type of a map's record database. A feature's id is the address
/// of its record, and the records are numbered from 1 to `RecordCount()` in the order of their names.
class SearchTable {
 public:
  /// Nothing when the database has no such record type, or the type has no field. The database outlives the table.
  static std::optional<SearchTable> Open(RecordDb& database, int tableNumber);

  int Number() const { return number_; }
  int FieldCount() const;

  /// At most 41 characters. Nothing for an id without a record.
  std::optional<std::string> ReadName(std::uint32_t featureId);

  /// 0 when the table cannot be read.
  std::uint32_t RecordCount();
  /// Takes a record number or a feature id. Nothing from a table that holds only names.
  std::optional<NameRecord> ReadRecord(std::uint32_t number);
  /// The first record whose name does not sort before `name`; one more than the count when all do.
  std::uint32_t FindFirstFrom(std::string_view name);

  /// Empty unless the table holds points of interest. Category n is element n - 1.
  std::vector<PoiCategory>& Categories() { return categories_; }
  const std::vector<PoiCategory>& Categories() const { return categories_; }
  /// Whether both exist and are switched on. A table without categories hides nothing.
  bool IsPoiShown(int category, int subcategory) const;

 private:
  SearchTable(RecordDb& database, int number);

  std::uint8_t File() const;
  bool MoveTo(std::uint32_t featureId);

  RecordDb* database_;
  DbCursor cursor_;
  int number_;
  std::vector<PoiCategory> categories_;
};

}  // namespace plotvista
