#include "mapstore/vector/map_db_file.h"

#include <algorithm>

namespace plotvista {

MapDbFile::MapDbFile(const MapDbHeader& header, MapFile data, MapFile index)
    : header_(header), grid_(header.extent, header.levels), data_(std::move(data)), index_(std::move(index)) {
  header_.firstCell = std::max(header_.firstCell, CellGrid::kRootCell);
}

bool MapDbFile::BeginQuery(const UnitBox& box) {
  if (query_) return false;
  if (!index_.Open()) {
    ++gapCount_;
    return false;
  }
  query_ = Query{.box = box, .nextCell = header_.firstCell};
  return true;
}

const CellRecord* MapDbFile::NextRecord() {
  if (!query_) return nullptr;
  Query& query = *query_;
  do {
    while (!query.unread.empty()) {
      const CellRecord& record = query.unread.front();
      query.unread = query.unread.subspan(1);
      if (record.box.Meets(query.box)) return &record;
    }
  } while (EnterNextBlock(query));
  EndQuery();
  return nullptr;
}

// The grid skips the cells outside the box and the index skips the empty ones, in turn, until the two agree.
bool MapDbFile::EnterNextBlock(Query& query) {
  while (const std::optional<CellNumber> cell = grid_.NextCellMeeting(query.box, query.nextCell)) {
    const std::optional<CellIndexEntry> entry = index_.FirstFrom(*cell);
    if (!entry || entry->cell > header_.lastCell) break;
    if (entry->cell != *cell) {
      query.nextCell = entry->cell;
      continue;
    }
    query.nextCell = *cell + 1;
    query.block = FetchBlock(*entry);
    if (query.block) {
      query.unread = query.block->Records();
      return true;
    }
  }
  gapCount_ += index_.Failed();
  return false;
}

std::shared_ptr<const CellRecord> MapDbFile::ReadByAddress(CellNumber cell, std::uint16_t slot) {
  if (cell < header_.firstCell || cell > header_.lastCell) return nullptr;
  const std::optional<CellIndexEntry> entry = index_.FirstFrom(cell);
  if (!entry || entry->cell != cell) return nullptr;
  const std::shared_ptr<const CellBlock> block = FetchBlock(*entry);
  const CellRecord* record = block ? block->RecordInSlot(slot) : nullptr;
  if (!record) return nullptr;
  return {block, record};
}

std::shared_ptr<const CellBlock> MapDbFile::FetchBlock(const CellIndexEntry& entry) {
  if (entry.size < CellBlock::kHeaderSize) return nullptr;
  if (auto cached = blocks_.Find(entry.cell)) return cached;
  auto block = LoadBlock(entry);
  if (block) {
    blocks_.Insert(block);
  } else {
    ++gapCount_;
  }
  return block;
}

std::shared_ptr<const CellBlock> MapDbFile::LoadBlock(const CellIndexEntry& entry) {
  data_.Open();  // Clears the error of another block.
  std::shared_ptr<const CellBlock> block;
  if (std::uint64_t{entry.offset} + entry.size <= data_.Size()) {
    auto stored = MemBudgetAlloc<std::uint8_t>(entry.size);
    if (!stored || !data_.ReadAt(entry.offset, stored)) return nullptr;
    block = CellBlock::Decode(entry.cell, grid_.CellBox(entry.cell).min, std::move(stored));
  }
  if (!block) data_.ReportDamage();
  return block;
}

void MapDbFile::SetBlockCacheSize(std::size_t blocks) {
  if (blocks > 0) blocks_.SetCapacity(blocks);
}

void MapDbFile::Purge(std::size_t wanted) {
  const std::size_t before = CacheBytes();
  while (before - CacheBytes() < wanted) {
    const bool indexIsLarger = index_.CacheBytes() > blocks_.CacheBytes();
    const bool evicted =
        indexIsLarger ? index_.EvictPage() || blocks_.EvictBlock() : blocks_.EvictBlock() || index_.EvictPage();
    if (!evicted) return;
  }
}

void MapDbFile::ReleaseCaches() {
  blocks_.Clear();
  index_.Release();
  data_.Close();
}

}  // namespace plotvista
