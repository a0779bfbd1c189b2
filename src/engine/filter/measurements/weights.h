#pragma once

#include "engine/filter/satellite_table.h"

namespace plotvista::engine {

/// The sigma of a corrected code in metres: noise, multipath and what the corrections leave. `satRms` is the variance
/// of an uncorrected orbit and clock, and `dgpsVariance` that of the table.
float KfpCodeSigma(const KfpSvRecord& record, double satRms, double dgpsVariance);

/// The sigma in metres of a carrier's change over `interval` seconds.
float KfpCarrierSigma(const KfpSvRecord& record, double interval);

}  // namespace plotvista::engine
