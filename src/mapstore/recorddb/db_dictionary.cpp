#include "mapstore/recorddb/db_dictionary.h"

#include <algorithm>

namespace plotvista {
namespace {

constexpr int kMostFiles = 255;
constexpr int kLongestFileName = 15;
constexpr int kWordSize = 2;
constexpr int kSortRowSize = 4;

DbFileDesc ReadFile(ByteReader& in) {
  DbFileDesc file;
  file.name = in.Text(kDbFileNameSize).substr(0, kLongestFileName);
  in.Skip(kWordSize + 1);  // Room for a handle, and the open or closed letter.
  file.type = static_cast<char>(in.U8());
  file.slotsPerPage = in.I16();
  file.slotSize = in.I16();
  file.pageSize = in.I16();
  file.flags = in.U16();
  return file;
}

DbRecordDesc ReadRecord(ByteReader& in) {
  const DbRecordDesc record{
      .file = in.I16(), .slotLength = in.I16(), .dataOffset = in.I16(), .firstField = in.I16(), .fieldCount = in.I16()};
  in.Skip(kWordSize);  // Flags.
  return record;
}

DbFieldDesc ReadField(ByteReader& in) {
  DbFieldDesc field;
  in.Skip(1);  // The kind of key: key files are never read.
  field.type = static_cast<char>(in.U8());
  field.length = in.I16();
  in.Skip(5 * kWordSize);  // Three dimensions, the key file and the key number.
  field.offset = in.I16();
  field.record = in.I16();
  in.Skip(kWordSize);  // Flags.
  return field;
}

DbSetDesc ReadSet(ByteReader& in) {
  in.Skip(kWordSize);  // The order in which a writer inserts.
  const DbSetDesc set{
      .ownerRecord = in.I16(), .ownerPointerOffset = in.I16(), .firstMember = in.I16(), .memberCount = in.I16()};
  in.Skip(kWordSize);  // Flags.
  return set;
}

DbMemberDesc ReadMember(ByteReader& in) {
  const DbMemberDesc member{.record = in.I16(), .memberPointerOffset = in.I16()};
  in.Skip(2 * kWordSize);  // Its sort fields, which matter only to a writer.
  return member;
}

DbKeyDesc ReadKey(ByteReader& in) {
  const DbKeyDesc key{.keyField = in.I16(), .componentField = in.I16(), .offsetInKey = in.I16()};
  in.Skip(kWordSize);
  return key;
}

template <typename Row>
std::vector<Row> ReadRows(ByteReader& in, int count, Row (*readRow)(ByteReader&)) {
  std::vector<Row> rows;
  while (std::ssize(rows) < count && in.Ok()) rows.push_back(readRow(in));
  return rows;
}

/// Whether the stretch of `count` from `first` lies within `size`.
bool Fits(int first, int count, std::ptrdiff_t size) { return first >= 0 && count >= 0 && first + count <= size; }

/// Each check may rely on those before it in `Passes`.
class Validation {
 public:
  explicit Validation(const DbDictionary& dictionary) : db_(dictionary) {}

  bool Passes() const {
    return AllPass(db_.files) && AllPass(db_.records) && AllPass(db_.fields) && AllPass(db_.sets) &&
           AllPass(db_.members) && AllPass(db_.keys);
  }

 private:
  template <typename Row>
  bool AllPass(const std::vector<Row>& rows) const {
    return std::ranges::all_of(rows, [this](const Row& row) { return Check(row); });
  }

  bool Check(const DbFileDesc& file) const {
    if (file.type != DbFileDesc::kDataFile) return true;
    if (file.IsPacked()) {
      if (&file == &db_.files.back()) return false;
      const DbFileDesc& index = (&file)[1];
      if (index.IsPacked() || !HasSlots(index)) return false;
    }
    return HasSlots(file);
  }

  static bool HasSlots(const DbFileDesc& file) {
    return file.slotsPerPage > 0 && file.slotSize >= std::max(kDbSlotHeaderSize, kDbPageIndexEntrySize) &&
           Fits(kDbPageHeaderSize, file.slotsPerPage * file.slotSize, file.pageSize);
  }

  bool Check(const DbRecordDesc& record) const {
    return Fits(record.file, 1, std::ssize(db_.files)) && db_.files[record.file].type == DbFileDesc::kDataFile &&
           Fits(record.dataOffset, record.slotLength - record.dataOffset, db_.files[record.file].slotSize) &&
           (record.fieldCount == DbRecordDesc::kSystemRecord ||
            Fits(record.firstField, record.fieldCount, std::ssize(db_.fields)));
  }

  bool Check(const DbFieldDesc& field) const {
    if (field.type != DbFieldDesc::kCompoundKey) return InSlot(field.record, field.offset, field.length);
    return InSlot(field.record, 0, 0) && field.length >= 0 && Fits(field.offset, 1, std::ssize(db_.keys));
  }

  bool Check(const DbSetDesc& set) const {
    return InSlot(set.ownerRecord, set.ownerPointerOffset, kDbSetPointerSize) &&
           Fits(set.firstMember, set.memberCount, std::ssize(db_.members));
  }

  bool Check(const DbMemberDesc& member) const {
    return InSlot(member.record, member.memberPointerOffset, kDbSetPointerSize);
  }

  bool Check(const DbKeyDesc& key) const {
    const auto fieldCount = std::ssize(db_.fields);
    if (!Fits(key.keyField, 1, fieldCount) || !Fits(key.componentField, 1, fieldCount)) return false;
    const DbFieldDesc& whole = db_.fields[key.keyField];
    const DbFieldDesc& component = db_.fields[key.componentField];
    return component.type != DbFieldDesc::kCompoundKey && component.record == whole.record &&
           Fits(key.offsetInKey, component.length, whole.length);
  }

  bool InSlot(int recordType, int offset, int length) const {
    return Fits(recordType, 1, std::ssize(db_.records)) &&
           Fits(offset, length, db_.files[db_.records[recordType].file].slotSize);
  }

  const DbDictionary& db_;
};

}  // namespace

std::span<const DbFieldDesc> DbDictionary::FieldsOf(int recordType) const {
  const DbRecordDesc& record = records[recordType];
  if (record.fieldCount == DbRecordDesc::kSystemRecord) return {};
  return std::span(fields).subspan(record.firstField, record.fieldCount);
}

std::span<const DbMemberDesc> DbDictionary::MembersOf(int set) const {
  return std::span(members).subspan(sets[set].firstMember, sets[set].memberCount);
}

std::span<const DbKeyDesc> DbDictionary::ComponentsOf(int keyField) const {
  const auto first = keys.begin() + fields[keyField].offset;
  return {first, std::find_if(first, keys.end(), [&](const DbKeyDesc& key) { return key.keyField != keyField; })};
}

DbResult<DbDictionary> ParseDbDictionary(ByteSpan bytes) {
  ByteReader in(bytes, ByteOrder::Little);
  if (AsText(in.Take(kDbSignature.size())) != kDbSignature) return DbStatus::BadDictionary;
  in.Skip(kWordSize);  // The largest page size; each file states its own.
  const int files = in.I16(), records = in.I16(), fields = in.I16(), sets = in.I16(), members = in.I16(),
            sorts = in.I16(), keys = in.I16();
  if (files > kMostFiles) return DbStatus::TooManyFiles;
  if (std::min({files, records, fields, sets, members, sorts, keys}) < 0) return DbStatus::BadDictionary;

  DbDictionary dictionary;
  dictionary.files = ReadRows(in, files, ReadFile);
  dictionary.records = ReadRows(in, records, ReadRecord);
  dictionary.fields = ReadRows(in, fields, ReadField);
  dictionary.sets = ReadRows(in, sets, ReadSet);
  dictionary.members = ReadRows(in, members, ReadMember);
  in.Skip(sorts * kSortRowSize);
  dictionary.keys = ReadRows(in, keys, ReadKey);
  if (!in.Ok() || !Validation(dictionary).Passes()) return DbStatus::BadDictionary;
  return dictionary;
}

}  // namespace plotvista
