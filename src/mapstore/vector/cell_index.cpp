#include "mapstore/vector/cell_index.h"

#include <algorithm>
#include <array>

namespace plotvista {
namespace {

constexpr std::size_t kPageSize = CellIndex::kPageEntries * CellIndexEntry::kStoredSize;

CellIndexEntry ReadEntry(ByteReader& in) { return {in.U32(), in.U32(), in.U32()}; }

}  // namespace

bool CellIndex::Open() {
  if (!open_) NoteOutcome(FindPages());
  open_ = true;
  return !failed_;
}

bool CellIndex::NoteOutcome(bool succeeded) {
  failed_ = !succeeded;
  if (failed_) file_.ReportDamage();
  return succeeded;
}

void CellIndex::ResetReadState() {
  Release();
  pages_.clear();
  open_ = failed_ = false;
}

bool CellIndex::FindPages() {
  if (!file_.Open()) return false;
  entryCount_ = file_.Size() / CellIndexEntry::kStoredSize;
  while (pages_.size() * kPageEntries < entryCount_) {
    std::array<std::uint8_t, CellIndexEntry::kStoredSize> first;
    if (!file_.ReadAt(pages_.size() * kPageSize, first)) return false;
    ByteReader in(first, ByteOrder::Little);
    const CellNumber cell = ReadEntry(in).cell;
    if (!pages_.empty() && cell <= pages_.back().firstCell) return false;
    pages_.push_back({.firstCell = cell});
  }
  return true;
}

std::optional<CellIndexEntry> CellIndex::FirstFrom(CellNumber cell) {
  if (!Open()) return std::nullopt;
  const std::size_t after = std::ranges::upper_bound(pages_, cell, {}, &Page::firstCell) - pages_.begin();
  for (std::size_t number = after == 0 ? 0 : after - 1; number < pages_.size(); ++number) {
    Page& page = pages_[number];
    if (!NoteOutcome(page.entries || LoadPage(number))) break;
    page.lastUse = ++useCount_;
    const auto entry = std::ranges::lower_bound(page.entries, cell, {}, &CellIndexEntry::cell);
    if (entry != page.entries.end()) return *entry;
  }
  return std::nullopt;
}

bool CellIndex::LoadPage(std::size_t number) {
  auto entries = MemBudgetAlloc<CellIndexEntry>(std::min(kPageEntries, entryCount_ - number * kPageEntries));
  Bytes stored(entries.size() * CellIndexEntry::kStoredSize);
  if (!entries || !file_.ReadAt(number * kPageSize, stored)) return false;
  ByteReader in(stored, ByteOrder::Little);
  for (CellIndexEntry& entry : entries) entry = ReadEntry(in);
  if (std::ranges::adjacent_find(entries, std::greater_equal(), &CellIndexEntry::cell) != entries.end()) return false;

  cacheBytes_ += entries.SizeInBytes();
  ++loadedPages_;
  pages_[number].entries = std::move(entries);
  return true;
}

bool CellIndex::EvictPage() {
  if (loadedPages_ <= 1) return false;
  Drop(*std::ranges::min_element(pages_, {}, [](const Page& page) { return std::pair(!page.entries, page.lastUse); }));
  return true;
}

void CellIndex::Release() {
  for (Page& page : pages_) {
    if (page.entries) Drop(page);
  }
  file_.Close();
}

void CellIndex::Drop(Page& page) {
  cacheBytes_ -= page.entries.SizeInBytes();
  --loadedPages_;
  page.entries = {};
}

}  // namespace plotvista
