#pragma once

#include <string>
#include <vector>

#include "receiver/stores/receiver_status.h"

namespace plotvista {

inline constexpr int kTopSignalLevel = 13;

/// One satellite of the satellite status page.
struct ShownSatellite {
  SatelliteInView view;
  bool sbas = false;
  std::string label;      ///< the PRN: two digits, or three for SBAS
  int level = 0;          ///< of its signal: 0 (not heard) to kTopSignalLevel
  bool plotted = false;   ///< its place in the sky is known
  bool usable = false;    ///< its box is filled
  bool hasOrbit = false;  ///< its bar is filled
};

/// In the order of the bars: up to twelve GPS satellites, then the SBAS satellites being tracked. All from one copy of
/// the receiver's status.
std::vector<ShownSatellite> ListShownSatellites();

}  // namespace plotvista
