#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

#include "mapstore/vector/feature_reader.h"
#include "mapstore/vector/map_db_file.h"

namespace plotvista {

/// Which features a query yields.
enum class QueryMode {
  Meets,     ///< The geometry meets the rectangle.
  Inside,    ///< It lies wholly within the rectangle.
  Crossing,  ///< It meets the rectangle but does not lie within it.
  All,       ///< Its box meets the rectangle. The fastest: for drawing, which clips anyway.
  At,        ///< As `FeatureReader::IntersectsBox`: for what lies under the cursor.
};

/// One layer of a map set: rectangle queries in map coordinates, one at a time, and features by address.
class MapDatabase {
 public:
  /// Null when the data member has no usable header. `useClock` counts the uses of all databases of one set.
  static std::unique_ptr<MapDatabase> Open(MapFile data, MapFile index, std::uint64_t& useClock);

  const MapDbHeader& Header() const { return file_.Header(); }
  /// How often something that cannot be read was passed over so far.
  std::uint64_t GapCount() const { return badRecords_ + file_.GapCount(); }
  void ResetReadState() { file_.ResetReadState(); }

  /// False without an index or while a query is running. A rectangle that misses the layer is no failure: it yields
  /// nothing.
  bool BeginQuery(const MapRect& rect, QueryMode mode);
  /// Null at the end, which also ends the query. The reader is valid until the next call or the query's end.
  const FeatureReader* NextFeature();
  void EndQuery() { file_.EndQuery(); }
  bool IsQueryActive() const { return file_.IsQueryActive(); }

  /// Null when the address names no readable feature of this layer. May be called during a query.
  std::unique_ptr<FeatureReader> OpenFeature(const FeatureAddress& address);

  /// 0 leaves the size as it is.
  void SetBlockCacheSize(std::size_t blocks) { file_.SetBlockCacheSize(blocks); }
  std::size_t CacheBytes() const { return file_.CacheBytes(); }
  /// Keeps one block and one index page.
  void Purge(std::size_t wanted) { file_.Purge(wanted); }
  /// Gives all its memory back, unless a query is running.
  void Idle();
  /// The use clock's reading when the database was last opened, queried or read.
  std::uint64_t LastUse() const { return lastUse_; }

 private:
  MapDatabase(MapDbFile file, std::uint64_t& useClock) : file_(std::move(file)), useClock_(useClock) { Touch(); }

  void Touch() { lastUse_ = ++useClock_; }
  bool QueryYields(const FeatureReader& feature) const;

  MapDbFile file_;
  std::uint64_t& useClock_;
  std::uint64_t lastUse_ = 0;
  MapRect queryRect_;
  UnitBox queryBox_;
  QueryMode mode_ = QueryMode::All;
  std::unique_ptr<FeatureReader> reader_;
  std::uint64_t badRecords_ = 0;
};

}  // namespace plotvista
