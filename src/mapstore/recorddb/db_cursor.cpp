#include "mapstore/recorddb/db_cursor.h"

#include <algorithm>

namespace plotvista {
namespace {

ByteReader ReaderAt(ByteSpan slot, int offset) { return {slot.subspan(offset), ByteOrder::Little}; }

}  // namespace

DbCursor::DbCursor(RecordDb& database) : database_(&database), sets_(Dictionary().sets.size()) {
  const std::vector<DbRecordDesc>& records = Dictionary().records;
  const auto system = std::ranges::find(records, DbRecordDesc::kSystemRecord, &DbRecordDesc::fieldCount);
  if (system == records.end()) return;
  current_ = {static_cast<std::uint8_t>(system->file), 1};
  for (std::size_t set = 0; set < sets_.size(); ++set) {
    if (Dictionary().sets[set].ownerRecord == system - records.begin()) sets_[set].owner = current_;
  }
}

DbResult<DbCursor::Record> DbCursor::ReadRecord(DbAddress address) {
  const DbResult<ByteSpan> slot = database_->DbGetSlot(address);
  if (!slot) return slot.status;
  const int type = ReaderAt(slot.value, 0).I16();
  if (type < 0) return DbStatus::Deleted;
  if (!IsRecordType(type) || Dictionary().records[type].file != address.file) return DbStatus::BadAddress;
  return Record{type, slot.value};
}

DbResult<DbCursor::Record> DbCursor::ReadCurrent() {
  if (!current_) return DbStatus::NoCurrentRecord;
  return ReadRecord(current_);
}

DbStatus DbCursor::DbSetCurrentRecord(DbAddress address) {
  const DbStatus status = address ? ReadRecord(address).status : DbStatus::Ok;
  if (status == DbStatus::Ok) current_ = address;
  if (status == DbStatus::Deleted) current_ = {};
  return status;
}

DbResult<int> DbCursor::DbGetCurrentRecordType() {
  const DbResult<Record> record = ReadCurrent();
  if (record.status == DbStatus::Deleted) current_ = {};
  if (!record) return record.status;
  return record.value.type;
}

DbResult<ByteSpan> DbCursor::DbReadCurrentRecord() {
  const DbResult<Record> record = ReadCurrent();
  if (!record) return record.status;
  const auto& [type, slot] = record.value;
  if (ReaderAt(slot, sizeof(std::int16_t)).U32() != current_.DbMakeAddress()) return DbStatus::BadAddress;
  const DbRecordDesc& description = Dictionary().records[type];
  return slot.first(description.slotLength).subspan(description.dataOffset);
}

DbResult<Bytes> DbCursor::DbReadCurrentField(int recordType, int field) {
  const DbDictionary& dictionary = Dictionary();
  if (!IsRecordType(recordType) || field < 0 || field >= dictionary.records[recordType].fieldCount) {
    return DbStatus::BadField;
  }
  const int row = dictionary.records[recordType].firstField + field;
  const DbFieldDesc& description = dictionary.fields[row];
  const DbResult<Record> record = ReadCurrent();
  if (!record) return record.status;
  if (record.value.type != description.record) return DbStatus::BadField;

  Bytes value(description.length);
  const auto copy = [&](const DbFieldDesc& source, int to) {
    std::ranges::copy(record.value.slot.subspan(source.offset, source.length), value.begin() + to);
  };
  if (description.type == DbFieldDesc::kCompoundKey) {
    for (const DbKeyDesc& key : dictionary.ComponentsOf(row))
      copy(dictionary.fields[key.componentField], key.offsetInKey);
  } else {
    copy(description, 0);
  }
  return value;
}

DbStatus DbCursor::StartScan(int recordType, Direction direction) {
  return IsRecordType(recordType) ? ScanFrom({recordType}, direction) : DbStatus::BadRecordType;
}

DbStatus DbCursor::ContinueScan(Direction direction) {
  if (!scan_) return DbStatus::NoScanPosition;
  const DbStatus status = ScanFrom(*scan_, direction);
  if (status == DbStatus::NotFound) scan_->slot = 0;
  return status;
}

DbStatus DbCursor::ScanFrom(Scan from, Direction direction) {
  const auto file = static_cast<std::uint8_t>(Dictionary().records[from.recordType].file);
  const DbResult<std::uint32_t> end = database_->DbNextSlot(file);
  if (!end) return end.status;

  const int step = static_cast<int>(direction);
  const std::uint32_t start = from.slot == 0 && direction == Direction::Down ? end.value : from.slot;
  for (DbAddress address{file, start + step}; address.slot > 0 && address.slot < end.value; address.slot += step) {
    const DbResult<ByteSpan> slot = database_->DbGetSlot(address);
    if (!slot) return slot.status;
    if (ReaderAt(slot.value, 0).I16() == from.recordType) {
      current_ = address;
      scan_ = {from.recordType, address.slot};
      return DbStatus::Ok;
    }
  }
  return DbStatus::NotFound;
}

DbStatus DbCursor::DbSetRecordCursorToCurrent(int recordType) {
  if (!IsRecordType(recordType) || Dictionary().records[recordType].file != current_.file) {
    return DbStatus::BadRecordType;
  }
  scan_ = {recordType, current_.slot};
  return DbStatus::Ok;
}

DbStatus DbCursor::DbSetOwnerToCurrent(int set) {
  if (!IsSet(set)) return DbStatus::BadSet;
  const DbResult<int> type = DbGetCurrentRecordType();
  if (!type) return type.status;
  if (type.value != Dictionary().sets[set].ownerRecord) return DbStatus::NotOwnerType;
  sets_[set] = {.owner = current_};
  return DbStatus::Ok;
}

DbResult<DbCursor::DbOwnerPointer> DbCursor::ReadOwnerPointer(int set) {
  if (!IsSet(set)) return DbStatus::BadSet;
  if (!sets_[set].owner) return DbStatus::NoCurrentOwner;
  const DbResult<Record> owner = ReadRecord(sets_[set].owner);
  if (!owner) return owner.status;
  const DbSetDesc& description = Dictionary().sets[set];
  if (owner.value.type != description.ownerRecord) return DbStatus::OwnerOfWrongType;
  ByteReader in = ReaderAt(owner.value.slot, description.ownerPointerOffset);
  return DbOwnerPointer{.memberCount = in.I32(), .firstMember = DbAddress::DbSplitAddress(in.U32())};
}

DbStatus DbCursor::DbFindFirstMember(int set) {
  const DbResult<DbOwnerPointer> pointer = ReadOwnerPointer(set);
  return pointer ? MoveToMember(set, pointer.value.firstMember) : pointer.status;
}

DbStatus DbCursor::DbFindNextMember(int set) {
  if (!IsSet(set) || !sets_[set].member) return DbFindFirstMember(set);
  const DbResult<Record> member = ReadRecord(sets_[set].member);
  if (!member) return member.status;
  const std::span<const DbMemberDesc> memberTypes = Dictionary().MembersOf(set);
  const auto memberType = std::ranges::find(memberTypes, member.value.type, &DbMemberDesc::record);
  if (memberType == memberTypes.end()) return DbStatus::NotMemberType;

  ByteReader in = ReaderAt(member.value.slot, memberType->memberPointerOffset);
  if (DbAddress::DbSplitAddress(in.U32()) != sets_[set].owner) {
    sets_[set].member = {};
    return DbStatus::MemberOfOtherOwner;
  }
  in.Skip(sizeof(std::uint32_t));  // The previous member.
  return MoveToMember(set, DbAddress::DbSplitAddress(in.U32()));
}

DbStatus DbCursor::MoveToMember(int set, DbAddress member) {
  if (member) {
    if (const DbResult<ByteSpan> slot = database_->DbGetSlot(member); !slot) return slot.status;
    current_ = member;
  }
  sets_[set].member = member;
  return member ? DbStatus::Ok : DbStatus::EndOfSet;
}

DbResult<int> DbCursor::DbCountMembers(int set) {
  const DbResult<DbOwnerPointer> pointer = ReadOwnerPointer(set);
  if (!pointer) return pointer.status == DbStatus::Deleted ? DbStatus::OwnerOfWrongType : pointer.status;
  return pointer.value.memberCount;
}

}  // namespace plotvista
