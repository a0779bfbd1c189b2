#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "mapstore/container/map_container.h"
#include "mapstore/recorddb/db_dictionary.h"
#include "mapstore/recorddb/db_page_cache.h"

namespace plotvista {

/// A read-only record database whose files are members of the open map containers: its dictionary, and the way from an
/// address to the bytes of a slot. `DbCursor` navigates it. Main thread only.
class RecordDb {
 public:
  /// `name` has at most 7 characters. Data files are opened when first used.
  static DbResult<std::unique_ptr<RecordDb>> Open(std::string_view name);

  const std::string& Name() const { return name_; }
  const DbDictionary& Dictionary() const { return dictionary_; }

  /// One more than the highest slot in use in a data file.
  DbResult<std::uint32_t> DbNextSlot(int file);

  /// The whole slot of a data file, valid until the next call.
  DbResult<ByteSpan> DbGetSlot(DbAddress address);

 private:
  struct OpenFile {
    MemberHandle member;
    std::uint32_t nextSlot = 0;
    bool isPageIndex = false;
    bool packed = false;
    DbPageCache pages;  ///< Its own, so that a page index and its data file do not drive out each other.
  };

  RecordDb(std::string_view name, DbDictionary dictionary);

  DbStatus DbOpenFileForPages(int file);
  DbResult<ByteSpan> LocateSlot(int file, std::uint32_t slot);
  DbStatus ReadPage(int file, std::uint32_t page);
  DbStatus ReadPackedPage(int file, std::uint32_t page);

  std::string name_;
  DbDictionary dictionary_;
  std::vector<std::optional<OpenFile>> files_;
  Bytes page_;    ///< The page being read.
  Bytes packed_;  ///< Its zlib stream.
};

using RecordDbs = std::vector<std::unique_ptr<RecordDb>>;

/// Opens all of the databases in a list such as "world;town", or none. A name may not be listed twice.
DbResult<RecordDbs> DbOpen(std::string_view names);

/// Null when no such database is open. Case matters.
RecordDb* DbFindDatabase(const RecordDbs& databases, std::string_view name);

}  // namespace plotvista
