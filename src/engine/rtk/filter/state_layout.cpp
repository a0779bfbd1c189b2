#include "engine/rtk/filter/state_layout.h"

#include <algorithm>

namespace plotvista::engine {

void translateStates(const StateLayout& from, Doubles source, const StateLayout& to, std::span<double> target) {
  std::ranges::fill(target, 0.0);
  const auto copy = [&](bool inBoth, int (StateLayout::*index)() const, int count) {
    if (inBoth) std::ranges::copy(source.subspan((from.*index)(), count), target.begin() + (to.*index)());
  };

  for (const Band band : kBands) {
    for (const SvIndex sv : from.ambiguities[band] & to.ambiguities[band]) {
      target[to.AmbiguityIndex(band, sv)] = source[from.AmbiguityIndex(band, sv)];
    }
  }
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    if (from.hasCommon[group] && to.hasCommon[group]) target[to.CommonIndex(group)] = source[from.CommonIndex(group)];
  }
  const SvSet sharedIono = from.ionoStates & to.ionoStates;
  for (const SvIndex sv : sharedIono) target[to.IonoIndex(sv)] = source[from.IonoIndex(sv)];
  copy(from.hasCodeDrift && to.hasCodeDrift, &StateLayout::CodeBiasIndex, 1);
  copy(from.hasPhaseCenter && to.hasPhaseCenter, &StateLayout::PhaseCenterIndex, 1);
  copy(from.hasTroposphere && to.hasTroposphere, &StateLayout::tropoStateIndex, 1);
  copy(true, &StateLayout::BaselineIndex, kPosClockStates);
  copy(from.hasVelocity && to.hasVelocity, &StateLayout::VelocityIndex, kAxes);
  copy(from.hasClockVelocity && to.hasClockVelocity, &StateLayout::ClockVelocityIndex, 1);
}

}  // namespace plotvista::engine
