#pragma once

#include <array>
#include <cstdint>

#include "engine/rtk/filter/rtk_filter.h"

namespace plotvista::engine {

struct ResidualRecord {
  double statistic = 0;  ///< The weighted RMS, metres.
  SvSet satellites;
  std::array<double, kMaxEpochSatellites> values{};  ///< One for each satellite, in ascending order.
};

/// How well the filter fits an epoch.
struct UpdateStatistics {
  PerBand<ResidualRecord> code;     ///< Post-fit residuals, metres.
  PerBand<ResidualRecord> carrier;  ///< Post-fit residuals, metres.
  ResidualRecord ionosphere;        ///< The values are the states, in L1 cycles.
  double codeBias = 0;              ///< L1 cycles.
  std::uint32_t epochsSinceReset = 0;
};

/// For the filter's last epoch. A kind that was not updated in it gets a statistic of 0, and keeps the satellites and
/// residuals of its last update.
void fillResidualStatistics(const RtkFilter& filter, UpdateStatistics& statistics);

}  // namespace plotvista::engine
