#include "tools/mkmap/encode/name_db_encoder.h"

#include "tools/mkmap/encode/record_db_encoder.h"

namespace plotvista::mkmap {
namespace {

DbTable EmptyTable(std::span<const int> fieldSizes) { return {.fieldSizes = {fieldSizes.begin(), fieldSizes.end()}}; }

/// Adds a record, and gives the writer for the fields that follow its name.
ByteWriter AddRecord(DbTable& table, std::string_view name) {
  ByteWriter out(table.records.emplace_back().data, ByteOrder::Little);
  out.Text(name.substr(0, kLongestObjectName), kObjectNameFieldSize);
  return out;
}

DbTable EncodeNames(std::span<const NameRecord> records) {
  DbTable table = EmptyTable(kNameFieldSizes);
  for (const NameRecord& record : records) {
    ByteWriter out = AddRecord(table, record.name);
    out.U32(record.cell);
    out.U16(record.slot);
    out.U8(record.layerPosition);
    out.U8(record.category);
    out.U8(record.subcategory);
  }
  return table;
}

}  // namespace

std::uint32_t FeatureIdOfName(std::size_t table, std::size_t record) {
  return AddressOfRecord(table, record).DbMakeAddress();
}

Result<std::vector<Member>> EncodeNameDb(const std::string& name, std::span<const NameTable> tables) {
  std::vector<DbTable> encoded;
  DbTable categories = EmptyTable(kCategoryFieldSizes), subcategories = EmptyTable(kSubcategoryFieldSizes);
  categories.ownsNextTable = true;
  for (const NameTable& table : tables) {
    for (const PoiCategory& category : table.categories) {
      AddRecord(categories, category.name).U16(static_cast<std::uint16_t>(encoded.size()));
      categories.records.back().memberCount = static_cast<int>(category.subcategories.size());
      for (const PoiSubcategory& subcategory : category.subcategories) AddRecord(subcategories, subcategory.name);
    }
    encoded.push_back(EncodeNames(table.records));
  }
  if (!categories.records.empty()) encoded.insert(encoded.end(), {categories, subcategories});
  return EncodeRecordDb(name, encoded);
}

}  // namespace plotvista::mkmap
