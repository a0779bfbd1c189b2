#include "engine/rtk/ambiguity/search_space.h"

namespace plotvista::engine {
namespace {

/// The value of `Extra::SbasHalfCycles` at which the covariance counts half cycles too.
constexpr double kHalfCycleCovariance = 2;

enum class Direction { ToSearch, ToFilter };

SvSet allowedByStrategy(const RtkFilter& filter, Band band) {
  const int strategy = filter.tuning.ambiguityFixingStrategy;
  if (band == Band::L2 || strategy == kBothBandsTogether) return SvSet::All();
  return strategy == kL1AfterL2 ? filter.fixed.l2 : SvSet{};
}

void scaleCovariance(PackedSymMatrix& covariance, int state, double factor) {
  for (int other = 0; other < covariance.Dimension(); ++other) covariance(state, other) *= factor;
  covariance(state, state) *= factor;
}

/// Between L1 cycles and those of each signal. A GLONASS common state counts in those of channel 0.
void scaleAmbiguities(const RtkFilter& filter, Direction direction, StateEstimate& estimate) {
  const auto scale = [&](int state, double frequency) {
    if (frequency == kL1Frequency) return;
    const double factor = direction == Direction::ToSearch ? frequency / kL1Frequency : kL1Frequency / frequency;
    estimate.values[state] *= factor;
    scaleCovariance(estimate.covariance, state, factor);
  };

  const StateLayout& layout = filter.states.layout;
  for (const Band band : kBands) {
    int state = layout.AmbiguityStart(band);
    for (const SvIndex sv : layout.ambiguities[band]) scale(state++, filter.glonassChannels.Frequency(sv, band));
  }
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    if (!layout.hasCommon[group]) continue;
    const Band band = BandOf(group);
    scale(layout.CommonIndex(group), IsGlonass(group) ? GlonassFrequency(band, 0) : GpsFrequency(band));
  }
}

/// Some receivers leave half a cycle open on SBAS. The difference is doubled, not the satellite's state alone: the
/// offset that it shares with its reference must cancel first.
void scaleHalfCycles(const ExtraParams& extra, const AmbiguitySearchSpace& space, Direction direction,
                     StateEstimate& estimate) {
  if (!extra.IsSet(Extra::SbasHalfCycles)) return;
  const double factor = direction == Direction::ToSearch ? 2 : 0.5;
  for (const DoubleDifference& difference : space.differences) {
    if (difference.band != Band::L1 || !difference.sv.IsSbas()) continue;
    estimate.values[difference.state] *= factor;
    if (extra[Extra::SbasHalfCycles] == kHalfCycleCovariance) {
      scaleCovariance(estimate.covariance, difference.state, factor);
    }
  }
}

/// One error that an L1 and an L2 state share, where they exist.
void addSharedVariance(PackedSymMatrix& covariance, const PerBand<std::optional<int>>& states, double variance) {
  for (const Band band : kBands) {
    if (states[band]) covariance(*states[band], *states[band]) += variance;
  }
  if (states.l1 && states.l2) covariance(*states.l1, *states.l2) += variance;
}

void promoteReferenceState(RtkFilter& filter, AmbiguityGroup group, SvIndex reference) {
  FilterStateSpace& states = filter.states;
  const Band band = BandOf(group);
  const int from = states.layout.AmbiguityIndex(band, reference);
  const double toChannelZero = 1 / commonStateFactor(filter, reference);
  states.stateValues[from] *= toChannelZero;
  scaleCovariance(states.covariance, from, toChannelZero);

  states.layout.ambiguities[band].Reset(reference);
  states.layout.hasCommon[group] = true;
  const int to = states.layout.CommonIndex(group);
  states.stateValues.Move(from, to);
  states.covariance.MoveState(from, to);
  filter.fixed[band].Set(reference);
}

}  // namespace

PerBand<SvSet> AmbiguitySearchSpace::ddSets() const {
  PerBand<SvSet> satellites;
  for (const DoubleDifference& difference : differences) satellites[difference.band].Set(difference.sv);
  return satellites;
}

std::optional<SvIndex> pickReferenceSatellite(SvSet candidates, SvSet preferred) {
  if (candidates.Count() < 2) return std::nullopt;
  const SvSet choice = (candidates & preferred).Any() ? candidates & preferred : candidates;
  return (choice - kSbasSatellites).First();
}

AmbiguitySearchSpace buildSearchSpace(const RtkFilter& filter, SvSet preferred, const PerBand<SvSet>& excluded) {
  const StateLayout& layout = filter.states.layout;
  AmbiguitySearchSpace space;
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    const Band band = BandOf(group);
    SvSet members = (layout.ambiguities[band] & SatellitesOf(group)) - excluded[band];
    int referenceState = layout.CommonIndex(group);
    if (!layout.hasCommon[group]) {
      const std::optional<SvIndex> reference = pickReferenceSatellite(members, preferred);
      if (!reference) continue;
      space.refSat[group] = reference;
      referenceState = layout.AmbiguityIndex(band, *reference);
      members.Reset(*reference);
    }
    members &= allowedByStrategy(filter, band);
    for (const SvIndex sv : members) {
      space.differences.push_back({band, sv, layout.AmbiguityIndex(band, sv), referenceState});
    }
  }
  return space;
}

PerBand<SvSet> searchedSetsWithReferences(const AmbiguitySearchSpace& space, PerBand<SvSet> satellites) {
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    SvSet& members = satellites[BandOf(group)];
    if (members.Any() && space.refSat[group]) members.Set(*space.refSat[group]);
  }
  return satellites;
}

void inflateSearchCovariance(const RtkFilter& filter, const SvArray<double>& orbitVariance,
                             PackedSymMatrix& covariance) {
  const StateLayout& layout = filter.states.layout;
  for (const SvIndex sv : layout.ambiguities.l1 | layout.ambiguities.l2) {
    PerBand<std::optional<int>> states;
    for (const Band band : kBands) {
      if (layout.ambiguities[band].Test(sv)) states[band] = layout.AmbiguityIndex(band, sv);
    }
    addSharedVariance(covariance, states, orbitVariance[sv]);
  }

  // A common state stands for all fixed satellites of its system, and gets their mean.
  for (const SvSet system : {~kGlonassSatellites, kGlonassSatellites}) {
    const SvSet fixed = (filter.fixed.l1 | filter.fixed.l2) & system;
    if (fixed.Empty()) continue;
    double sum = 0;
    for (const SvIndex sv : fixed) sum += orbitVariance[sv];
    PerBand<std::optional<int>> states;
    for (const AmbiguityGroup group : kAmbiguityGroups) {
      if (SatellitesOf(group) == system && layout.hasCommon[group]) states[BandOf(group)] = layout.CommonIndex(group);
    }
    addSharedVariance(covariance, states, sum / fixed.Count());
  }
}

void formDoubleDifferences(const RtkFilter& filter, const ExtraParams& extra, const AmbiguitySearchSpace& space,
                           StateEstimate& estimate) {
  scaleAmbiguities(filter, Direction::ToSearch, estimate);
  for (const DoubleDifference& difference : space.differences) {
    estimate.values[difference.state] -= estimate.values[difference.referenceState];
    estimate.covariance.DifferenceStates(difference.state, difference.referenceState);
  }
  scaleHalfCycles(extra, space, Direction::ToSearch, estimate);
}

void restoreSingleDifferences(const RtkFilter& filter, const ExtraParams& extra, const AmbiguitySearchSpace& space,
                              StateEstimate& estimate) {
  scaleHalfCycles(extra, space, Direction::ToFilter, estimate);
  for (const DoubleDifference& difference : space.differences) {
    estimate.values[difference.state] += estimate.values[difference.referenceState];
    estimate.covariance.SumStates(difference.state, difference.referenceState);
  }
  scaleAmbiguities(filter, Direction::ToFilter, estimate);
}

void commitFixedSets(RtkFilter& filter, const AmbiguitySearchSpace& space, const PerBand<SvSet>& fixed) {
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    const std::optional<SvIndex> reference = space.refSat[group];
    if (reference && (fixed[BandOf(group)] & SatellitesOf(group)).Any()) {
      promoteReferenceState(filter, group, *reference);
    }
  }
  for (const SvIndex sv : fixed.l1 | fixed.l2) {
    for (const Band band : kBands) {
      if (!fixed[band].Test(sv)) continue;
      removeAmbiguityState(filter.states, band, sv);
      filter.fixed[band].Set(sv);
    }
  }
}

}  // namespace plotvista::engine
