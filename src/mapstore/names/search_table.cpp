#include "mapstore/names/search_table.h"

#include <algorithm>
#include <limits>

#include "base/text.h"

namespace plotvista {
namespace {

/// Features hold their category and subcategory in a byte each.
constexpr std::size_t kMostCategories = std::numeric_limits<std::uint8_t>::max();

bool HasFields(const DbDictionary& dictionary, int recordType, std::span<const int> sizes) {
  return std::ranges::equal(dictionary.FieldsOf(recordType), sizes, {}, &DbFieldDesc::length);
}

std::string ReadObjectName(ByteReader& in) {
  const std::size_t size = std::min<std::size_t>(in.Remaining(), kObjectNameFieldSize);
  return std::string(TrimRight(in.Text(size).substr(0, kLongestObjectName)));
}

/// Reads nothing, and fails, when the record cannot be had.
ByteReader CurrentRecord(DbCursor& cursor) { return {cursor.DbReadCurrentRecord().value, ByteOrder::Little}; }

std::vector<PoiSubcategory> ReadSubcategories(DbCursor& cursor, int set) {
  std::vector<PoiSubcategory> subcategories;
  if (cursor.DbSetOwnerToCurrent(set) != DbStatus::Ok) return subcategories;
  while (subcategories.size() < kMostCategories && cursor.DbFindNextMember(set) == DbStatus::Ok) {
    ByteReader in = CurrentRecord(cursor);
    subcategories.push_back({ReadObjectName(in)});
  }
  return subcategories;
}

std::vector<PoiCategory> ReadCategories(RecordDb& database, int tableNumber) {
  const DbDictionary& dictionary = database.Dictionary();
  const auto set = std::ranges::find_if(dictionary.sets, [&](const DbSetDesc& candidate) {
    return HasFields(dictionary, candidate.ownerRecord, kCategoryFieldSizes);
  });
  if (set == dictionary.sets.end()) return {};

  std::vector<PoiCategory> categories;
  DbCursor cursor(database);
  for (DbStatus status = cursor.DbFindFirstRecord(set->ownerRecord);
       status == DbStatus::Ok && categories.size() < kMostCategories; status = cursor.DbFindNextRecord()) {
    ByteReader in = CurrentRecord(cursor);
    std::string name = ReadObjectName(in);
    if (in.U16() != tableNumber || !in.Ok()) continue;
    categories.push_back({std::move(name), ReadSubcategories(cursor, static_cast<int>(set - dictionary.sets.begin()))});
  }
  return categories;
}

}  // namespace

SearchTable::SearchTable(RecordDb& database, int number)
    : database_(&database), cursor_(database), number_(number), categories_(ReadCategories(database, number)) {}

std::optional<SearchTable> SearchTable::Open(RecordDb& database, int tableNumber) {
  const DbDictionary& dictionary = database.Dictionary();
  if (tableNumber < 0 || tableNumber >= std::ssize(dictionary.records) || dictionary.FieldsOf(tableNumber).empty()) {
    return std::nullopt;
  }
  return SearchTable(database, tableNumber);
}

int SearchTable::FieldCount() const { return database_->Dictionary().records[number_].fieldCount; }

std::uint8_t SearchTable::File() const {
  return static_cast<std::uint8_t>(database_->Dictionary().records[number_].file);
}

bool SearchTable::MoveTo(std::uint32_t featureId) {
  // Layer files use the top byte of an id as the feature's type, so only the slot is taken from it.
  const DbAddress address{File(), DbAddress::DbSplitAddress(featureId).slot};
  return cursor_.DbSetCurrentRecord(address) == DbStatus::Ok;
}

std::optional<std::string> SearchTable::ReadName(std::uint32_t featureId) {
  if (!MoveTo(featureId)) return std::nullopt;
  const DbResult<Bytes> field = cursor_.DbReadCurrentField(number_, 0);
  if (!field) return std::nullopt;
  ByteReader in(field.value, ByteOrder::Little);
  return ReadObjectName(in);
}

std::uint32_t SearchTable::RecordCount() {
  const DbResult<std::uint32_t> next = database_->DbNextSlot(File());
  return next ? next.value - 1 : 0;
}

std::optional<NameRecord> SearchTable::ReadRecord(std::uint32_t number) {
  if (!HasFields(database_->Dictionary(), number_, kNameFieldSizes) || !MoveTo(number)) return std::nullopt;
  ByteReader in = CurrentRecord(cursor_);
  NameRecord record{.name = ReadObjectName(in),
                    .cell = in.U32(),
                    .slot = in.U16(),
                    .layerPosition = in.U8(),
                    .category = in.U8(),
                    .subcategory = in.U8()};
  if (!in.Ok()) return std::nullopt;
  return record;
}

std::uint32_t SearchTable::FindFirstFrom(std::string_view name) {
  std::uint32_t first = 1;
  for (std::uint32_t end = RecordCount() + 1; first < end;) {
    const std::uint32_t middle = first + (end - first) / 2;
    if (NameSortsBefore(ReadName(middle).value_or(""), name)) {
      first = middle + 1;
    } else {
      end = middle;
    }
  }
  return first;
}

bool SearchTable::IsPoiShown(int category, int subcategory) const {
  if (categories_.empty()) return true;
  if (category < 1 || category > std::ssize(categories_)) return false;
  const PoiCategory& owner = categories_[category - 1];
  const PoiSubcategory* member = owner.Subcategory(subcategory);
  return owner.shown && member && member->shown;
}

}  // namespace plotvista
