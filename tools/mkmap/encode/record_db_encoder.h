#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "mapstore/recorddb/db_types.h"
#include "tools/mkmap/encode/container_encoder.h"

namespace plotvista::mkmap {

/// A record type, which gets a zlib-packed data file and a page-index file of its own.
struct DbTable {
  struct Record {
    Bytes data;  ///< All fields, one after the other.
    /// With `ownsNextTable`: how many of the next table's records, taken in order, are this record's members.
    int memberCount = 0;
  };

  std::vector<int> fieldSizes;
  std::vector<Record> records;
  bool ownsNextTable = false;
};

/// Where `EncodeRecordDb` puts a record; both numbers count from 0.
DbAddress AddressOfRecord(std::size_t table, std::size_t record);

/// The members of the database `name`, which has at most 7 characters.
Result<std::vector<Member>> EncodeRecordDb(const std::string& name, std::span<const DbTable> tables);

}  // namespace plotvista::mkmap
