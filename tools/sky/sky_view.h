#pragma once

#include <optional>
#include <span>
#include <vector>

#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"

// What a receiver works out for itself before it reports an epoch.

namespace plotvista::sky {

struct SeenSatellite {
  Observation observation;
  std::optional<LookAngles> direction;  ///< nothing without an ephemeris or a position
};

/// The epoch's satellites, highest first.
std::vector<SeenSatellite> SortByElevation(const Epoch& epoch, const Navigation& navigation,
                                           std::optional<Ecef> position);

struct Dilution {
  double position = 0;
  double horizontal = 0;
  double vertical = 0;
  double time = 0;
};

/// Nothing when the satellites with a direction do not determine a position.
std::optional<Dilution> ComputeDilution(std::span<const SeenSatellite> satellites);

/// A position from the code alone, with no model of the atmosphere: good to some tens of metres. A `start` near
/// it saves time.
std::optional<Ecef> LocateRoughly(const Epoch& epoch, const Navigation& navigation, Ecef start = {});

}  // namespace plotvista::sky
