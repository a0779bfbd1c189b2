#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "mapstore/memory/mem_budget.h"
#include "mapstore/vector/map_database.h"

namespace plotvista {

struct MapQuerySpec {
  MapRect rect;
  QueryMode mode = QueryMode::All;
  /// The stretch of the draw order to query. Both 0 means all of it; any other count of 0 means nothing.
  std::size_t firstPosition = 0;
  std::size_t positionCount = 0;
};

/// All layers of the loaded map set. A layer's index is the order in which it was added. Main thread only.
///
///     if (!set.BeginQuery({.rect = view})) return;
///     while (const auto layer = set.NextMap()) {
///       while (const FeatureReader* feature = set.NextFeature()) Draw(*layer, *feature);
///     }
class MapDatabaseSet final : private PurgeableCache {
 public:
  MapDatabaseSet();
  ~MapDatabaseSet();
  MapDatabaseSet(const MapDatabaseSet&) = delete;
  MapDatabaseSet& operator=(const MapDatabaseSet&) = delete;

  /// Adds a layer at the end of the draw order. False when its header is unusable or its name or map id is taken.
  bool AddMap(MapFile data, MapFile index, std::string_view name, bool displayed);
  /// Layer indexes, the first drawn first.
  void SetDrawOrder(std::span<const std::uint16_t> order);
  /// A layer that is not displayed is left out of the set's queries, but can still be read by address.
  void SetDisplayFlag(std::size_t index, bool displayed);
  /// How often something that cannot be read was passed over so far.
  std::uint64_t GapCount() const;
  /// Tries again what could not be read.
  void ResetReadState();

  std::size_t Count() const { return maps_.size(); }
  /// These give null for a layer that the set does not have.
  MapDatabase* GetDatabase(std::size_t index);
  MapDatabase* FindDatabase(std::uint16_t mapId);

  /// False while a query is running, when the draw order names a layer that does not exist, and when no layer of the
  /// stretch is displayed.
  bool BeginQuery(const MapQuerySpec& spec);
  /// Moves on to the next displayed layer, the first too, and gives its index. Nothing after the last ends the query.
  std::optional<std::size_t> NextMap();
  /// As `MapDatabase::NextFeature`, for the current layer.
  const FeatureReader* NextFeature();
  void EndQuery();
  bool IsQueryActive() const { return query_.has_value(); }

  /// For the running query, a second rectangle that `IsInsideFilter` tests against: at first the query's own.
  void SetFeatureFilter(const MapRect& rect);
  /// Whether the box of the running query's current feature lies within the filter, so that it needs no clipping.
  bool IsInsideFilter(const FeatureReader& feature) const {
    return query_ && query_->featureFilterBox.Contains(feature.Box());
  }

  /// Null when the address names no readable feature. May be called during a query.
  std::unique_ptr<FeatureReader> ReadFeature(const FeatureAddress& address);

  void CloseIdleDatabases();

 private:
  struct MapEntry {
    std::string name;
    bool displayed = true;
    std::unique_ptr<MapDatabase> database;
  };

  struct Query {
    MapQuerySpec spec;
    std::size_t nextPosition = 0;
    std::size_t endPosition = 0;
    std::size_t layer = 0;
    bool firstMapPending = true;
    /// False for a layer without a readable index, and when someone else's query was running on it; that one must be
    /// left alone.
    bool layerBegun = false;
    MapRect featureFilter;
    UnitBox featureFilterBox;  ///< In the current layer's units.
  };

  bool HasValidOrder() const;
  /// Begins the query on the next displayed layer; false when there is none.
  bool EnterNextMap(Query& query);
  void LeaveMap(Query& query);
  void PurgeCaches(std::size_t wanted) override;

  std::uint64_t useClock_ = 0;
  std::vector<MapEntry> maps_;
  std::vector<std::uint16_t> drawOrder_;
  std::vector<MapDatabase*> purgeOrder_;
  std::optional<Query> query_;
};

}  // namespace plotvista
