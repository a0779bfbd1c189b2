#pragma once

#include <cstddef>
#include <cstdint>
#include <list>
#include <memory>
#include <span>
#include <unordered_map>

#include "base/bytes.h"
#include "mapstore/memory/mem_budget.h"
#include "mapstore/vector/map_db_format.h"

namespace plotvista {

/// A feature as stored: its box is known, the rest is for a `FeatureReader`.
struct CellRecord {
  UnitBox box;       ///< No longer relative to the cell.
  ByteSpan payload;  ///< Lives as long as the block.
  std::uint16_t slot = 0;
};

/// The records of one quadtree cell.
class CellBlock {
 public:
  /// The slot counts; an index entry of a smaller size stands for no block.
  static constexpr std::size_t kHeaderSize = 4;

  /// Null when the slot table or a record is malformed. `cellCorner` is the least corner of the cell's box.
  static std::shared_ptr<const CellBlock> Decode(CellNumber cell, UnitPoint cellCorner,
                                                 BudgetArray<std::uint8_t> stored);

  CellNumber Cell() const { return cell_; }
  /// By ascending slot.
  std::span<const CellRecord> Records() const { return records_; }
  /// Null for a free slot, or one that the block does not have.
  const CellRecord* RecordInSlot(std::uint16_t slot) const;
  std::size_t MemorySize() const { return stored_.SizeInBytes() + records_.SizeInBytes(); }

 private:
  CellNumber cell_ = 0;
  BudgetArray<std::uint8_t> stored_;
  BudgetArray<CellRecord> records_;
};

/// The most recently used blocks of one map database. A block that is evicted lives on for whoever is still reading it.
class CellBlockCache {
 public:
  static constexpr std::size_t kDefaultCapacity = 10;

  /// At least 1.
  void SetCapacity(std::size_t blocks);

  /// Null when the cell's block is not held.
  std::shared_ptr<const CellBlock> Find(CellNumber cell);
  /// The block must not be held already.
  void Insert(std::shared_ptr<const CellBlock> block);

  std::size_t CacheBytes() const { return cacheBytes_; }
  /// Drops the least recently used block, unless it is the only one.
  bool EvictBlock();
  void Clear();

 private:
  using BlockList = std::list<std::shared_ptr<const CellBlock>>;

  BlockList newestFirst_;
  std::unordered_map<CellNumber, BlockList::iterator> byCell_;
  std::size_t capacity_ = kDefaultCapacity;
  std::size_t cacheBytes_ = 0;
};

}  // namespace plotvista
