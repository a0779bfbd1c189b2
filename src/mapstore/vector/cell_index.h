#pragma once

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

#include "mapstore/container/map_file.h"
#include "mapstore/memory/mem_budget.h"
#include "mapstore/vector/map_db_format.h"

namespace plotvista {

struct CellIndexEntry {
  static constexpr std::size_t kStoredSize = 12;

  CellNumber cell = 0;
  std::uint32_t offset = 0;  ///< Of the cell's block in the data member.
  std::uint32_t size = 0;
};

/// The index member of a map database: where the blocks of the non-empty cells lie, by ascending cell number. It is
/// read in pages as they are needed, so a large index costs only what the view touches.
class CellIndex {
 public:
  static constexpr std::size_t kPageEntries = 2048;

  explicit CellIndex(MapFile file) : file_(std::move(file)) {}

  /// Finds the pages, once. False when the index has failed.
  bool Open();
  /// Set, until `ResetReadState`, by a missing member, a short read or entries out of order.
  bool Failed() const { return failed_; }
  void ResetReadState();

  /// The entry of the lowest cell number from `cell` on; nothing after the last, or on failure.
  std::optional<CellIndexEntry> FirstFrom(CellNumber cell);

  std::size_t CacheBytes() const { return cacheBytes_; }
  /// Drops the least recently used page, unless it is the only one loaded.
  bool EvictPage();
  /// Drops all pages and closes the member.
  void Release();

 private:
  struct Page {
    CellNumber firstCell = 0;
    BudgetArray<CellIndexEntry> entries;
    std::uint64_t lastUse = 0;
  };

  bool NoteOutcome(bool succeeded);
  bool FindPages();
  bool LoadPage(std::size_t number);
  void Drop(Page& page);

  MapFile file_;
  std::size_t entryCount_ = 0;
  std::vector<Page> pages_;
  std::size_t loadedPages_ = 0;
  std::size_t cacheBytes_ = 0;
  std::uint64_t useCount_ = 0;
  bool open_ = false;
  bool failed_ = false;
};

}  // namespace plotvista
