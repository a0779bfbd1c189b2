#pragma once

#include "engine/rtk/filter/rtk_filter.h"
#include "engine/rtk/update/observation.h"

namespace plotvista::engine {

/// The L1 frequency of the satellite's system over its L2 frequency.
constexpr double BandRatio(SvIndex sv) { return sv.IsGlonass() ? kGlonassBandRatio : kGpsBandRatio; }

// The equation of one observation, for the filter's present states. Its residual starts as the observed value in
// cycles. Its variance is the observation's, plus that of each effect that the row does not estimate.
// `lengthSquared` is the filter's `baselineLengthSquared`.

DesignRow buildCodeRow(const RtkFilter& filter, Band band, const Observation& observation, double lengthSquared);
DesignRow buildCarrierRow(const RtkFilter& filter, Band band, const Observation& observation, double lengthSquared);

}  // namespace plotvista::engine
