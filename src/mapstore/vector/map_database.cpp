#include "mapstore/vector/map_database.h"

#include <array>

namespace plotvista {

std::unique_ptr<MapDatabase> MapDatabase::Open(MapFile data, MapFile index, std::uint64_t& useClock) {
  std::array<std::uint8_t, MapDbHeader::kStoredSize> stored;
  if (!data.ReadAt(0, stored)) return nullptr;
  const std::optional<MapDbHeader> header = DecodeMapDbHeader(stored);
  if (!header) return nullptr;
  return std::unique_ptr<MapDatabase>(new MapDatabase(MapDbFile(*header, std::move(data), std::move(index)), useClock));
}

bool MapDatabase::BeginQuery(const MapRect& rect, QueryMode mode) {
  if (IsQueryActive()) return false;
  if (!rect.Meets(Header().boundingBox)) return true;
  Touch();
  queryRect_ = rect.ClippedTo(Header().boundingBox);
  queryBox_ = Header().frame.ToUnits(queryRect_);
  mode_ = mode;
  if (!reader_) reader_ = CreateFeatureReader(Header().kind);
  return file_.BeginQuery(queryBox_);
}

const FeatureReader* MapDatabase::NextFeature() {
  while (const CellRecord* record = file_.NextRecord()) {
    if (!reader_ || !reader_->Open(Header(), file_.CurrentCell(), *record)) {
      ++badRecords_;
    } else if (QueryYields(*reader_)) {
      return reader_.get();
    }
  }
  return nullptr;
}

bool MapDatabase::QueryYields(const FeatureReader& feature) const {
  switch (mode_) {
    case QueryMode::Meets: return feature.IntersectsRect(queryRect_) != RectOverlap::Apart;
    case QueryMode::Inside:
      return queryBox_.Contains(feature.Box()) || feature.IntersectsRect(queryRect_) == RectOverlap::Inside;
    case QueryMode::Crossing: return feature.IntersectsRect(queryRect_) == RectOverlap::Crossing;
    case QueryMode::All: return true;
    case QueryMode::At: return feature.IntersectsBox(queryBox_);
  }
  return false;
}

std::unique_ptr<FeatureReader> MapDatabase::OpenFeature(const FeatureAddress& address) {
  if (address.mapId != Header().mapId) return nullptr;
  Touch();
  const std::shared_ptr<const CellRecord> record = file_.ReadByAddress(address.cell, address.slot);
  std::unique_ptr<FeatureReader> reader = record ? CreateFeatureReader(Header().kind) : nullptr;
  if (!reader || !reader->Open(Header(), address.cell, *record)) return nullptr;
  return reader;
}

void MapDatabase::Idle() {
  if (IsQueryActive()) return;
  reader_.reset();
  file_.ReleaseCaches();
}

}  // namespace plotvista
