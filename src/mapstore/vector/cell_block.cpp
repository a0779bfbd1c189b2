#include "mapstore/vector/cell_block.h"

#include <algorithm>
#include <cassert>
#include <optional>
#include <utility>
#include <vector>

namespace plotvista {
namespace {

using map_record::FieldCode;

/// A length field, a box code and one byte of payload. Anything shorter at the end of a block is padding.
constexpr std::size_t kSmallestRecord = 4;

/// A whole value is relative to the cell; an offset is relative to `base`.
std::int64_t ReadBoxField(ByteReader& in, unsigned boxCode, int field, std::int64_t base) {
  switch (static_cast<FieldCode>(boxCode >> (field * map_record::kFieldCodeBits) & 3)) {
    case FieldCode::Whole: return in.I32();
    case FieldCode::Word: return base + in.U16();
    case FieldCode::Byte: return base + in.U8();
    case FieldCode::Omitted: break;
  }
  return base;
}

std::optional<UnitPoint> Offset(UnitPoint point, std::int64_t dx, std::int64_t dy) {
  const std::int64_t x = point.x + dx;
  const std::int64_t y = point.y + dy;
  if (!std::in_range<std::int32_t>(x) || !std::in_range<std::int32_t>(y)) return std::nullopt;
  return UnitPoint{static_cast<std::int32_t>(x), static_cast<std::int32_t>(y)};
}

bool ReadRecord(ByteReader& in, UnitPoint cellCorner, CellRecord& record) {
  const std::size_t length = in.U16();
  const unsigned boxCode = in.U8();
  const std::int64_t x0 = ReadBoxField(in, boxCode, 0, 0);
  const std::int64_t y0 = ReadBoxField(in, boxCode, 1, 0);
  const std::int64_t x1 = ReadBoxField(in, boxCode, 2, x0);
  const std::int64_t y1 = ReadBoxField(in, boxCode, 3, y0);
  const std::optional<UnitPoint> min = Offset(cellCorner, x0, y0);
  const std::optional<UnitPoint> max = Offset(cellCorner, x1, y1);
  if (!min || !max || length <= map_record::kLengthBias || length > map_record::kMaxLength) return false;
  record.box = {*min, *max};
  record.payload = in.Take(length - map_record::kLengthBias);
  return in.Ok();
}

/// Ascending; nothing when one is listed twice or is no slot of the block.
std::optional<std::vector<std::uint16_t>> ReadFreeSlots(ByteReader& in, std::size_t slotCount) {
  std::vector<std::uint16_t> slots(in.U16());
  for (std::uint16_t& slot : slots) slot = in.U16();
  std::ranges::sort(slots);
  if (!in.Ok() || slots.size() >= slotCount || std::ranges::adjacent_find(slots) != slots.end()) return std::nullopt;
  if (!slots.empty() && (slots.front() < 1 || slots.back() > slotCount)) return std::nullopt;
  return slots;
}

}  // namespace

std::shared_ptr<const CellBlock> CellBlock::Decode(CellNumber cell, UnitPoint cellCorner,
                                                   BudgetArray<std::uint8_t> stored) {
  auto block = std::make_shared<CellBlock>();
  block->cell_ = cell;
  block->stored_ = std::move(stored);
  ByteReader in(block->stored_, ByteOrder::Little);
  const std::size_t slotCount = in.U16();
  const auto freeSlots = ReadFreeSlots(in, slotCount);
  if (!freeSlots) return nullptr;
  block->records_ = MemBudgetAlloc<CellRecord>(slotCount - freeSlots->size());
  if (!block->records_) return nullptr;

  std::uint16_t slot = 0;
  for (CellRecord& record : block->records_) {
    do ++slot;
    while (std::ranges::binary_search(*freeSlots, slot));
    record.slot = slot;
    if (!ReadRecord(in, cellCorner, record)) return nullptr;
  }
  return in.Remaining() < kSmallestRecord ? block : nullptr;
}

const CellRecord* CellBlock::RecordInSlot(std::uint16_t slot) const {
  const CellRecord* record = std::ranges::lower_bound(records_, slot, {}, &CellRecord::slot);
  return record != records_.end() && record->slot == slot ? record : nullptr;
}

void CellBlockCache::SetCapacity(std::size_t blocks) {
  assert(blocks >= 1);
  capacity_ = blocks;
  while (newestFirst_.size() > capacity_) EvictBlock();
}

std::shared_ptr<const CellBlock> CellBlockCache::Find(CellNumber cell) {
  const auto found = byCell_.find(cell);
  if (found == byCell_.end()) return nullptr;
  newestFirst_.splice(newestFirst_.begin(), newestFirst_, found->second);
  return newestFirst_.front();
}

void CellBlockCache::Insert(std::shared_ptr<const CellBlock> block) {
  cacheBytes_ += block->MemorySize();
  newestFirst_.push_front(std::move(block));
  byCell_.emplace(newestFirst_.front()->Cell(), newestFirst_.begin());
  if (newestFirst_.size() > capacity_) EvictBlock();
}

bool CellBlockCache::EvictBlock() {
  if (newestFirst_.size() <= 1) return false;
  cacheBytes_ -= newestFirst_.back()->MemorySize();
  byCell_.erase(newestFirst_.back()->Cell());
  newestFirst_.pop_back();
  return true;
}

void CellBlockCache::Clear() {
  byCell_.clear();
  newestFirst_.clear();
  cacheBytes_ = 0;
}

}  // namespace plotvista
