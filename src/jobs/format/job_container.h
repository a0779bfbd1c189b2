#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <span>
#include <string_view>
#include <vector>

#include "base/bytes.h"
#include "jobs/format/attributes.h"
#include "jobs/format/feature_geometry.h"

namespace plotvista {

inline constexpr std::string_view kJobMagic{"PGJ\0", 4};
inline constexpr std::size_t kJobNameSize = 20;

struct FeatureType : FeatureTypeRecord {
  std::vector<AttributeDef> attributes;
  GridLayout grid;  ///< For the shape `Grid`.

  bool HasVertices() const { return shape == FeatureShape::Line || shape == FeatureShape::Area; }
};

/// Names a feature for as long as it exists, whatever is added or deleted around it. Features made one after the other
/// have consecutive ids.
enum class FeatureId : int {};

struct FeatureIndexEntry {
  FeatureId id{};
  int typeIndex = 0;
  bool updated = false;  ///< It was taken up again after it had been ended; a grid point was visited.
  std::optional<FeatureGeometry> geometry;
  /// Where its values start in the job file; 0 until it has been ended. Values are not held in memory.
  std::uint64_t valuePosition = 0;
};

/// The features of a job. A feature's number in the file is its position here.
class FeatureIndex {
 public:
  /// The highest number of a marker is taken for deletions.
  static constexpr int kMostFeatures = FeatureMarker::kDeleteLast - 1;

  /// The reference is valid until the next `Append` or `Remove`.
  FeatureIndexEntry& Append(int typeIndex);
  void Remove(int number) { entries_.erase(entries_.begin() + number); }
  void RemoveIf(const std::function<bool(const FeatureIndexEntry&)>& isGone) { std::erase_if(entries_, isGone); }

  std::span<FeatureIndexEntry> Entries() { return entries_; }
  std::span<const FeatureIndexEntry> Entries() const { return entries_; }
  int Count() const { return static_cast<int>(entries_.size()); }

  /// Null for no id, and for a deleted feature.
  FeatureIndexEntry* Find(std::optional<FeatureId> id);
  const FeatureIndexEntry* Find(std::optional<FeatureId> id) const { return const_cast<FeatureIndex*>(this)->Find(id); }
  /// The number of an entry of this index.
  int FindFeatureEntry(const FeatureIndexEntry& entry) const { return static_cast<int>(&entry - entries_.data()); }

 private:
  std::vector<FeatureIndexEntry> entries_;
  int nextId_ = 0;
};

/// A job or a feature library in memory.
struct JobContainer {
  /// How many features may be added before the job is opened again.
  static constexpr int kRoomForNewFeatures = 1000;

  BoundedText<kJobNameSize> name;
  JobMode mode = JobMode::Library;
  std::vector<FeatureType> types;
  std::optional<JobInfoRecord> info;
  FeatureIndex features;
  int featureCapacity = 0;
  std::uint64_t jobMemoryCount = 0;  ///< See job_memory.h.

  const FeatureType& TypeOf(const FeatureIndexEntry& feature) const { return types[feature.typeIndex]; }
  /// The records that follow it in the file belong to that feature.
  FeatureMarker MarkerOf(const FeatureIndexEntry& feature) const;

  /// Makes sure of room for `count` more features, as far as their numbers reach.
  void ReserveFeatures(int count);

  /// The start of a file: the header and the library. Features are only ever appended behind it.
  Bytes EncodeLibrary() const;
};

}  // namespace plotvista
