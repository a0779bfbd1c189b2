#pragma once

#include <cstddef>
#include <vector>

#include "mapstore/vector/map_coordinates.h"
#include "search/map_topics.h"
#include "search/search_hit.h"

namespace plotvista {

/// Makes one hit of the features that are one thing to the user: the pieces of a street, or a town that two maps both
/// have. Those have the same name and lie close together; a street of that name in the next town stays apart, and so
/// do points of interest that are not on one spot.
class HitCollector {
 public:
  explicit HitCollector(MapTopic::Kind kind);

  /// Of the features that belong together, the one added first stands for all. `box` is the feature's.
  void Add(SearchHit hit, const MapRect& box);
  std::size_t Count() const { return entries_.size(); }
  /// In the order of their adding.
  SearchHits Take() &&;

 private:
  struct Entry {
    SearchHit hit;
    MapRect box;  ///< Around all its features.
  };

  double widestGap_;  ///< Degrees of latitude
  std::vector<Entry> entries_;
};

}  // namespace plotvista
