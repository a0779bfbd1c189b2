#pragma once

#include <cstdint>
#include <optional>
#include <vector>

#include "mapstore/recorddb/record_db.h"

namespace plotvista {

/// A place in a record database: the current record, how far a scan has come, and each set's current owner and member.
/// Cursors are independent, so that reading a label does not disturb a search. Record types, sets and the fields of a
/// record type are numbered from 0. A call that fails leaves the cursor as it was, unless it says otherwise.
class DbCursor {
 public:
  /// Starts on the system record, if there is one, which then owns its sets.
  explicit DbCursor(RecordDb& database);

  DbAddress DbGetCurrentRecord() const { return current_; }
  /// No address, or that of a deleted record, leaves no record current.
  DbStatus DbSetCurrentRecord(DbAddress address);

  DbResult<int> DbGetCurrentRecordType();
  /// Valid until the database is read again.
  DbResult<ByteSpan> DbReadCurrentRecord();
  DbResult<Bytes> DbReadCurrentField(int recordType, int field);

  /// Scans of one record type in slot order. After `NotFound` at either end, the next step starts over.
  DbStatus DbFindFirstRecord(int recordType) { return StartScan(recordType, Direction::Up); }
  DbStatus DbFindLastRecord(int recordType) { return StartScan(recordType, Direction::Down); }
  DbStatus DbFindNextRecord() { return ContinueScan(Direction::Up); }
  DbStatus DbFindPrevRecord() { return ContinueScan(Direction::Down); }
  /// The next scan step goes on from the current record.
  DbStatus DbSetRecordCursorToCurrent(int recordType);

  /// Walks of a set. After `EndOfSet`, the next step starts over. The chain of a damaged file can be a circle: stop
  /// after `DbCountMembers` steps at the latest.
  DbStatus DbSetOwnerToCurrent(int set);
  DbStatus DbFindFirstMember(int set);
  DbStatus DbFindNextMember(int set);
  DbResult<int> DbCountMembers(int set);

 private:
  enum class Direction { Up = 1, Down = -1 };

  struct Scan {
    int recordType = 0;
    std::uint32_t slot = 0;  ///< 0 before the first step and after the last.
  };

  struct SetPosition {
    DbAddress owner;
    DbAddress member;
  };

  struct Record {
    int type = 0;
    ByteSpan slot;
  };

  struct DbOwnerPointer {
    int memberCount = 0;
    DbAddress firstMember;
  };

  const DbDictionary& Dictionary() const { return database_->Dictionary(); }
  bool IsRecordType(int recordType) const { return recordType >= 0 && recordType < std::ssize(Dictionary().records); }
  bool IsSet(int set) const { return set >= 0 && set < std::ssize(sets_); }

  DbResult<Record> ReadRecord(DbAddress address);
  DbResult<Record> ReadCurrent();
  DbResult<DbOwnerPointer> ReadOwnerPointer(int set);
  DbStatus StartScan(int recordType, Direction direction);
  DbStatus ContinueScan(Direction direction);
  DbStatus ScanFrom(Scan from, Direction direction);
  DbStatus MoveToMember(int set, DbAddress member);

  RecordDb* database_;
  DbAddress current_;
  std::optional<Scan> scan_;
  std::vector<SetPosition> sets_;
};

}  // namespace plotvista
