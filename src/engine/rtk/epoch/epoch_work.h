#pragma once

#include <cstdint>

#include "engine/common/records/results.h"
#include "engine/common/records/rtk_epoch.h"

namespace plotvista::engine {

/// What the phases of one epoch hand to each other.
struct EpochWork {
  explicit EpochWork(const RtkEpoch& epoch) : time(epoch.rover.time), rover(epoch.rover) { base.CopyFrom(epoch.base); }

  WeekMs time;
  RoverEpoch rover;  ///< Its observations are corrected in place, and end as single differences.
  BaseEpoch base;

  /// What both stations have observed, less all that has been ruled out so far.
  ObservationSets sets = {.code = {SvSet::All(), SvSet::All()}, .carrier = {SvSet::All(), SvSet::All()}};
  PerBand<SvSet> warnings;      ///< Carriers that must not be fixed.
  PerBand<SvSet> slipWarnings;  ///< Carriers that may have slipped.

  std::uint32_t intervalMs = 0;  ///< Since the last epoch; 0 when there is none to go on from.
  double baselineKm = 0;         ///< The `ModelLength` before the time update.
  double positionSigma = 0;      ///< Of the float solution, metres.
  RtkEpochResult solutionBlock;

  /// Call it whenever the rover's sets have lost satellites.
  void KeepCommonObservations() {
    for (const Band band : kBands) {
      sets.code[band] &= rover.sets.code[band] & base.sets.code[band];
      sets.carrier[band] &= rover.sets.carrier[band] & base.sets.carrier[band];
    }
  }
};

}  // namespace plotvista::engine
