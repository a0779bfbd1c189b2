#include "engine/rtk/update/design_rows.h"

namespace plotvista::engine {
namespace {

/// An ionospheric delay on the band over that on L1.
double ionosphereFactor(Band band, SvIndex sv) { return band == Band::L1 ? 1 : Square(BandRatio(sv)); }

DesignRow startRow(const Observation& observation, double cycles) {
  const Vector3& direction = observation.lineOfSight;
  return {.sv = observation.sv,
          .geometry = {direction.x, direction.y, direction.z, observation.clock},
          .residual = cycles,
          .variance = observation.variance};
}

void addAmbiguity(DesignRow& row, const RtkFilter& filter, Band band, double coefficient) {
  const StateLayout& layout = filter.states.layout;
  if (layout.ambiguities[band].Test(row.sv)) {
    row.terms.push_back({layout.AmbiguityIndex(band, row.sv), coefficient});
  } else if (filter.fixed[band].Test(row.sv)) {
    const AmbiguityGroup group = GroupOf(band, row.sv);
    assert(layout.hasCommon[group]);
    row.terms.push_back({layout.CommonIndex(group), coefficient * commonStateFactor(filter, row.sv)});
  }
}

void addIonosphere(DesignRow& row, const StateLayout& layout, double coefficient) {
  if (layout.ionoStates.Test(row.sv)) row.terms.push_back({layout.IonoIndex(row.sv), coefficient});
}

/// On a long baseline the ambiguities' drift takes up the ionosphere instead.
void addUnmodelledIonosphere(DesignRow& row, const RtkFilter& filter, double factor, double lengthSquared) {
  if (!filter.longBaseline) row.variance += factor * ionosphereVariance(filter, row.sv, lengthSquared);
}

void addTroposphere(DesignRow& row, const RtkFilter& filter, double mapping, bool wanted) {
  const StateLayout& layout = filter.states.layout;
  if (wanted && layout.hasTroposphere) {
    row.terms.push_back({layout.tropoStateIndex(), mapping});
  } else {
    row.variance += Square(mapping * filter.tuning.troposphereSigma);
  }
}

void addCodeBias(DesignRow& row, const RtkFilter& filter) {
  const StateLayout& layout = filter.states.layout;
  if (layout.hasCodeDrift) {
    row.terms.push_back({layout.CodeBiasIndex(), 1});
  } else {
    row.variance += Square(filter.tuning.codeBiasSigma * kL1CyclesPerMetre);
  }
}

/// The offset between the bands' phase centres is vertical, so a satellite sees it by the sine of its elevation.
void SetPhaseCenter(DesignRow& row, const RtkFilter& filter) {
  const StateLayout& layout = filter.states.layout;
  const double sinElevation = filter.scales.ionoWeight[row.sv];
  if (layout.hasPhaseCenter) {
    row.terms.push_back({layout.PhaseCenterIndex(), sinElevation});
  } else {
    row.variance += Square(sinElevation * filter.tuning.phaseCenterSigma * kL1CyclesPerMetre);
  }
}

}  // namespace

// The ionosphere delays a code.
DesignRow buildCodeRow(const RtkFilter& filter, Band band, const Observation& observation, double lengthSquared) {
  const FilterTuning& tuning = filter.tuning;
  const double delay = ionosphereFactor(band, observation.sv);
  DesignRow row = startRow(observation, observation.value * kL1CyclesPerMetre);
  if (tuning.ionosphereForCode) addIonosphere(row, filter.states.layout, delay);
  if (!tuning.ionosphereForCode || !tuning.ionosphereEstimation) {
    addUnmodelledIonosphere(row, filter, Square(delay), lengthSquared);
  }
  addTroposphere(row, filter, observation.tropoMapping, tuning.troposphereForCode);
  if (band == Band::L2) addCodeBias(row, filter);
  return row;
}

// It advances a carrier by as much.
DesignRow buildCarrierRow(const RtkFilter& filter, Band band, const Observation& observation, double lengthSquared) {
  const double advance = ionosphereFactor(band, observation.sv);
  const double alpha = band == Band::L2 ? observation.alpha : 0;
  DesignRow row = startRow(observation, observation.value);
  if (alpha != 0) addAmbiguity(row, filter, Band::L1, -alpha);
  addAmbiguity(row, filter, band, 1);
  addIonosphere(row, filter.states.layout, alpha - advance);
  if (!filter.tuning.ionosphereEstimation) {
    addUnmodelledIonosphere(row, filter, Square(advance) + Square(alpha), lengthSquared);
  }
  if (band == Band::L2) SetPhaseCenter(row, filter);
  addTroposphere(row, filter, observation.tropoMapping, true);
  return row;
}

}  // namespace plotvista::engine
