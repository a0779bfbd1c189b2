#pragma once

#include <cstdint>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "mapstore/recorddb/db_types.h"

// The dictionary ("<name>.dbd") of a network-model database: paged files of fixed-size slots, record types with their
// fields, and sets that chain member records to an owner. Rows refer to each other by index. Numbers are little-endian.

namespace plotvista {

inline constexpr std::string_view kDbSignature = "V3.00\x1A";
inline constexpr std::size_t kLongestDbName = 7;
inline constexpr int kDbFileNameSize = 48;
inline constexpr int kDbPageHeaderSize = 4;
inline constexpr int kDbSlotHeaderSize = 6;  ///< The record type, negative once deleted, and the record's own address.
inline constexpr int kDbSetPointerSize = 12;
inline constexpr int kDbPageIndexEntrySize = 6;
/// The first header word of a page-index file.
inline constexpr std::uint32_t kDbPageIndexMark = 0xFFFFFFFF;

struct DbFileDesc {
  static constexpr char kDataFile = 'd';
  static constexpr std::uint16_t kPackedFlags = 0xF0;
  static constexpr std::uint16_t kNoAbsentPagesFlag = 0x02;

  std::string name;
  char type = kDataFile;
  int slotsPerPage = 0;
  int slotSize = 0;
  int pageSize = 0;
  std::uint16_t flags = 0;

  /// The pages of a packed file are found through the page-index file that follows it in the list.
  bool IsPacked() const { return (flags & kPackedFlags) != 0; }
};

struct DbRecordDesc {
  static constexpr int kSystemRecord = -1;  ///< As field count: the type has one record, which owns the global sets.

  int file = 0;
  int slotLength = 0;
  int dataOffset = 0;
  int firstField = 0;
  int fieldCount = 0;
};

struct DbFieldDesc {
  static constexpr char kCompoundKey = 'k';

  char type = 0;
  int length = 0;
  int offset = 0;  ///< In the slot; for a compound key, the row of its first component.
  int record = 0;
};

struct DbSetDesc {
  int ownerRecord = 0;
  int ownerPointerOffset = 0;
  int firstMember = 0;
  int memberCount = 0;
};

struct DbMemberDesc {
  int record = 0;
  int memberPointerOffset = 0;
};

/// One component of a compound key.
struct DbKeyDesc {
  int keyField = 0;
  int componentField = 0;
  int offsetInKey = 0;
};

struct DbDictionary {
  std::vector<DbFileDesc> files;
  std::vector<DbRecordDesc> records;
  std::vector<DbFieldDesc> fields;
  std::vector<DbSetDesc> sets;
  std::vector<DbMemberDesc> members;
  std::vector<DbKeyDesc> keys;

  std::span<const DbFieldDesc> FieldsOf(int recordType) const;
  std::span<const DbMemberDesc> MembersOf(int set) const;
  std::span<const DbKeyDesc> ComponentsOf(int keyField) const;
};

/// In a dictionary that is accepted, every row number lies within its table and every field and pointer within its
/// slot.
DbResult<DbDictionary> ParseDbDictionary(ByteSpan bytes);

}  // namespace plotvista
