#pragma once

#include <cstdint>

#include "engine/rtk/filter/rtk_filter.h"

namespace plotvista::engine {

enum class FixOutcome {
  NotFixed,
  Fixed,
  Stored,            ///< Accepted, and put into the `DelayedFixState`; the filter is still float.
  Singular,          ///< The filter is beyond repair and must be reset.
  TooFewCandidates,  ///< The ambiguities are too sure of themselves: call `inflateAmbiguityVariances`.
};

/// A fix that is held back for some epochs, so that a slip which shows only later does not get into it.
struct DelayedFixState {
  PerBand<SvSet> satellites;
  PerBand<SvArray<int>> values;                  ///< As `RtkFilter::fixedValues`.
  PerBand<SvArray<std::uint8_t>> refloatCounts;  ///< At the time of the search.
  int strategy = kBothBandsTogether;
};

/// Fixes, without a search, those stored integers whose ambiguities have been undisturbed since. `highSatellites` are
/// preferred as references. A fix sets `health` to 0. The outcome is `Fixed`, `NotFixed` or `Singular`.
FixOutcome applyStoredFix(RtkFilter& filter, const ExtraParams& extra, const DelayedFixState& stored,
                          SvSet highSatellites, double& health);

}  // namespace plotvista::engine
