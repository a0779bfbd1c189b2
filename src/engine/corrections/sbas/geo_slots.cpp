#include "engine/corrections/sbas/geo_slots.h"

namespace plotvista::engine {

void SlotDifferences::UpdateSlotDifferences(const PerGeoSlot<std::optional<double>>& values) {
  constexpr double kGain = 0.02;
  for (int from = 0; from < kGeoSlotCount; ++from) {
    for (int to = 0; to < kGeoSlotCount; ++to) {
      if (!values[from] || !values[to]) continue;
      const double difference = *values[to] - *values[from];
      std::optional<double>& offset = offsets_[from][to];
      offset = offset ? *offset + kGain * (difference - *offset) : difference;
    }
  }
}

void SlotDifferences::Forget(int slot) {
  offsets_[slot] = {};
  for (auto& row : offsets_) row[slot].reset();
}

}  // namespace plotvista::engine
