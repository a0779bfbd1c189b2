#pragma once

#include <cstddef>
#include <memory>
#include <optional>
#include <span>

#include "mapstore/container/map_file.h"
#include "mapstore/vector/cell_block.h"
#include "mapstore/vector/cell_grid.h"
#include "mapstore/vector/cell_index.h"
#include "mapstore/vector/map_db_format.h"

namespace plotvista {

/// The two members of a map database with their caches: finds the records whose boxes meet a box, in the order of their
/// addresses. The work depends on what lies in the box, not on the size of the file.
class MapDbFile {
 public:
  /// `header` is that of `data`.
  MapDbFile(const MapDbHeader& header, MapFile data, MapFile index);

  const MapDbHeader& Header() const { return header_; }
  /// How often a block that cannot be read was passed over, and how often there was no index to begin a query with.
  std::uint64_t GapCount() const { return gapCount_; }
  /// Tries the index again.
  void ResetReadState() { index_.ResetReadState(); }

  /// False, and nothing changes, while a query is running.
  bool BeginQuery(const UnitBox& box);
  /// Null at the end, which also ends the query. The record stays valid until the next call, whatever is purged.
  const CellRecord* NextRecord();
  /// The cell of the record that `NextRecord` gave.
  CellNumber CurrentCell() const { return query_->block->Cell(); }
  void EndQuery() { query_.reset(); }
  bool IsQueryActive() const { return query_.has_value(); }

  /// Null when there is no such record. Does not disturb a running query.
  std::shared_ptr<const CellRecord> ReadByAddress(CellNumber cell, std::uint16_t slot);

  /// 0 leaves the size as it is.
  void SetBlockCacheSize(std::size_t blocks);
  std::size_t CacheBytes() const { return blocks_.CacheBytes() + index_.CacheBytes(); }
  /// Evicts until `wanted` bytes are gone, or one block and one index page are left.
  void Purge(std::size_t wanted);
  /// Empties the caches and closes the members, until the next read.
  void ReleaseCaches();

 private:
  struct Query {
    UnitBox box;
    CellNumber nextCell = 0;
    std::shared_ptr<const CellBlock> block;
    std::span<const CellRecord> unread;
  };

  bool EnterNextBlock(Query& query);
  std::shared_ptr<const CellBlock> FetchBlock(const CellIndexEntry& entry);
  std::shared_ptr<const CellBlock> LoadBlock(const CellIndexEntry& entry);

  MapDbHeader header_;
  CellGrid grid_;
  MapFile data_;
  CellIndex index_;
  CellBlockCache blocks_;
  std::optional<Query> query_;
  std::uint64_t gapCount_ = 0;
};

}  // namespace plotvista
