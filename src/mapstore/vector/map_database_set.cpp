#include "mapstore/vector/map_database_set.h"

#include <algorithm>
#include <functional>
#include <utility>

namespace plotvista {

MapDatabaseSet::MapDatabaseSet() { MemBudget::Instance().RegisterPurgeCallback(*this); }

MapDatabaseSet::~MapDatabaseSet() { MemBudget::Instance().UnregisterPurgeCallbacks(*this); }

bool MapDatabaseSet::AddMap(MapFile data, MapFile index, std::string_view name, bool displayed) {
  if (std::ranges::find(maps_, name, &MapEntry::name) != maps_.end()) return false;
  std::unique_ptr<MapDatabase> database = MapDatabase::Open(std::move(data), std::move(index), useClock_);
  if (!database || FindDatabase(database->Header().mapId)) return false;
  drawOrder_.push_back(static_cast<std::uint16_t>(maps_.size()));
  purgeOrder_.push_back(database.get());
  maps_.push_back({std::string(name), displayed, std::move(database)});
  return true;
}

void MapDatabaseSet::SetDrawOrder(std::span<const std::uint16_t> order) {
  EndQuery();
  drawOrder_.assign(order.begin(), order.end());
}

void MapDatabaseSet::SetDisplayFlag(std::size_t index, bool displayed) {
  if (index < maps_.size()) maps_[index].displayed = displayed;
}

bool MapDatabaseSet::HasValidOrder() const {
  return std::ranges::all_of(drawOrder_, [&](std::size_t index) { return index < maps_.size(); });
}

void MapDatabaseSet::ResetReadState() {
  for (const MapEntry& map : maps_) map.database->ResetReadState();
}

std::uint64_t MapDatabaseSet::GapCount() const {
  std::uint64_t count = 0;
  for (const MapEntry& map : maps_) count += map.database->GapCount();
  return count;
}

MapDatabase* MapDatabaseSet::GetDatabase(std::size_t index) {
  return index < maps_.size() ? maps_[index].database.get() : nullptr;
}

MapDatabase* MapDatabaseSet::FindDatabase(std::uint16_t mapId) {
  const auto map =
      std::ranges::find(maps_, mapId, [](const MapEntry& entry) { return entry.database->Header().mapId; });
  return map == maps_.end() ? nullptr : map->database.get();
}

bool MapDatabaseSet::BeginQuery(const MapQuerySpec& spec) {
  if (query_ || !HasValidOrder() || spec.firstPosition >= drawOrder_.size()) return false;
  const bool wholeOrder = spec.firstPosition == 0 && spec.positionCount == 0;
  const std::size_t available = drawOrder_.size() - spec.firstPosition;
  Query query{.spec = spec,
              .nextPosition = spec.firstPosition,
              .endPosition = spec.firstPosition + (wholeOrder ? available : std::min(spec.positionCount, available)),
              .featureFilter = spec.rect};
  if (!EnterNextMap(query)) return false;
  query_ = query;
  return true;
}

std::optional<std::size_t> MapDatabaseSet::NextMap() {
  if (!query_) return std::nullopt;
  if (std::exchange(query_->firstMapPending, false) || EnterNextMap(*query_)) return query_->layer;
  EndQuery();
  return std::nullopt;
}

bool MapDatabaseSet::EnterNextMap(Query& query) {
  LeaveMap(query);
  while (query.nextPosition < query.endPosition) {
    query.layer = drawOrder_[query.nextPosition++];
    const MapEntry& map = maps_[query.layer];
    if (!map.displayed) continue;
    query.layerBegun = map.database->BeginQuery(query.spec.rect, query.spec.mode);
    query.featureFilterBox = map.database->Header().frame.ToUnits(query.featureFilter);
    return true;
  }
  return false;
}

void MapDatabaseSet::LeaveMap(Query& query) {
  if (std::exchange(query.layerBegun, false)) maps_[query.layer].database->EndQuery();
}

const FeatureReader* MapDatabaseSet::NextFeature() {
  return query_ && query_->layerBegun ? maps_[query_->layer].database->NextFeature() : nullptr;
}

void MapDatabaseSet::EndQuery() {
  if (query_) LeaveMap(*query_);
  query_.reset();
}

void MapDatabaseSet::SetFeatureFilter(const MapRect& rect) {
  if (!query_) return;
  query_->featureFilter = rect;
  query_->featureFilterBox = maps_[query_->layer].database->Header().frame.ToUnits(rect);
}

std::unique_ptr<FeatureReader> MapDatabaseSet::ReadFeature(const FeatureAddress& address) {
  MapDatabase* database = FindDatabase(address.mapId);
  return database ? database->OpenFeature(address) : nullptr;
}

void MapDatabaseSet::CloseIdleDatabases() {
  for (const MapEntry& map : maps_) map.database->Idle();
}

// The layer in use is the likeliest to be read again: the others are first trimmed and then closed before it gives
// anything up.
void MapDatabaseSet::PurgeCaches(std::size_t wanted) {
  if (purgeOrder_.empty()) return;
  const auto relieve = [&wanted](MapDatabase& database, auto release) {
    const std::size_t before = database.CacheBytes();
    if (wanted == 0 || before == 0) return;
    release(database);
    wanted -= std::min(wanted, before - database.CacheBytes());
  };
  const auto trim = [&wanted](MapDatabase& database) { database.Purge(wanted); };

  std::ranges::sort(purgeOrder_, {}, &MapDatabase::LastUse);
  const auto older = std::span(purgeOrder_).first(purgeOrder_.size() - 1);
  for (MapDatabase* database : older) relieve(*database, trim);
  for (MapDatabase* database : older) relieve(*database, std::mem_fn(&MapDatabase::Idle));
  relieve(*purgeOrder_.back(), trim);
}

}  // namespace plotvista
