#include "search/hit_collector.h"

#include <algorithm>
#include <cmath>

namespace plotvista {
namespace {

/// In degrees of latitude, of which 0.001 is 111 m.
double WidestGapOf(MapTopic::Kind kind) {
  constexpr double kInTown = 0.05;  // Maps differ on where its middle is.
  constexpr double kInPointOfInterest = 0.00002;
  constexpr double kInOtherObject = 0.005;
  if (kind == MapTopic::Kind::Cities) return kInTown;
  return kind == MapTopic::Kind::PointsOfInterest ? kInPointOfInterest : kInOtherObject;
}

}  // namespace

HitCollector::HitCollector(MapTopic::Kind kind) : widestGap_(WidestGapOf(kind)) {}

void HitCollector::Add(SearchHit hit, const MapRect& box) {
  const MapPoint gap{widestGap_ / std::cos(hit.position.latitude), widestGap_};
  const MapRect reach{box.min - gap, box.max + gap};
  const auto belongs = [&](const Entry& entry) { return entry.box.Meets(reach) && entry.hit.name == hit.name; };
  const auto first = std::ranges::find_if(entries_, belongs);
  if (first == entries_.end()) return entries_.push_back({std::move(hit), box});

  // The new piece can be the link between several that were apart until now.
  first->box = first->box.UnitedWith(box);
  for (auto other = first + 1; other != entries_.end(); ++other) {
    if (belongs(*other)) first->box = first->box.UnitedWith(other->box);
  }
  entries_.erase(std::remove_if(first + 1, entries_.end(), belongs), entries_.end());
}

SearchHits HitCollector::Take() && {
  SearchHits hits;
  for (Entry& entry : entries_) hits.push_back(std::move(entry.hit));
  return hits;
}

}  // namespace plotvista
