#include "engine/rtk/ambiguity/stored_fix.h"

#include <algorithm>

#include "engine/rtk/ambiguity/float_ambiguities.h"

namespace plotvista::engine {
namespace {

/// The stored satellites whose float ambiguity is still the one that was searched.
PerBand<SvSet> undisturbedSatellites(const FilterStateSpace& states, const DelayedFixState& stored) {
  PerBand<SvSet> undisturbed;
  for (const Band band : kBands) {
    for (const SvIndex sv : states.layout.ambiguities[band] & stored.satellites[band]) {
      undisturbed[band].Set(sv, states.refloatCounts[band][sv] == stored.refloatCounts[band][sv]);
    }
  }
  return undisturbed;
}

AmbiguitySearchSpace buildStoredSpace(const RtkFilter& filter, const DelayedFixState& stored, SvSet highSatellites) {
  const PerBand<SvSet> valid = undisturbedSatellites(filter.states, stored);
  PerBand<SvSet> excluded = {~valid.l1, ~valid.l2};
  // Where L2 goes first, a satellite that is about to be fixed on L2 may be the L1 reference.
  if (stored.strategy != kBothBandsTogether) excluded.l1 -= valid.l2 - filter.fixed.l2;

  AmbiguitySearchSpace space = buildSearchSpace(filter, highSatellites, excluded);
  const auto lacksReferenceInteger = [&](const DoubleDifference& difference) {
    const std::optional<SvIndex> reference = space.refSat[GroupOf(difference.band, difference.sv)];
    return reference && !valid[difference.band].Test(*reference);
  };
  auto& differences = space.differences;
  differences.erase(std::remove_if(differences.begin(), differences.end(), lacksReferenceInteger), differences.end());
  return space;
}

}  // namespace

FixOutcome applyStoredFix(RtkFilter& filter, const ExtraParams& extra, const DelayedFixState& stored,
                          SvSet highSatellites, double& health) {
  if (stored.strategy != filter.tuning.ambiguityFixingStrategy) return FixOutcome::NotFixed;
  const AmbiguitySearchSpace space = buildStoredSpace(filter, stored, highSatellites);
  if (space.differences.empty()) return FixOutcome::NotFixed;

  StateEstimate estimate(filter.states);
  FloatAmbiguities floats(filter, extra, space, estimate);
  if (floats.Singular()) return FixOutcome::Singular;

  // The reference satellite may be another than at the time of the search.
  DoubleVector integers(filter.allocator, space.Size());
  for (int i = 0; i < space.Size(); ++i) {
    const DoubleDifference& difference = space.differences[i];
    const SvArray<int>& values = stored.values[difference.band];
    integers[i] = values[difference.sv];
    if (const auto reference = space.refSat[GroupOf(difference.band, difference.sv)]) {
      integers[i] -= values[*reference] / cyclesPerInteger(filter, difference.band, difference.sv);
    }
  }
  const IntegerSolution solution = {integers, space.ddSets()};
  floats.storeFixedIntegers(solution);
  floats.Fix(solution);
  health = 0;
  return FixOutcome::Fixed;
}

}  // namespace plotvista::engine
