#pragma once

#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/common/records/results.h"

namespace plotvista::engine {

/// The status to report: none when the geometry, the accuracy or the residuals are beyond all use, and only partly
/// fixed when a fixed solution's sigma reaches the `FixLimit`.
RtkStatus ClassifyRtkSolution(const RtkEpochResult& result);

// The log's statistics lines. An invalid result has none.

/// "##" with the baseline; with flying RTK also "!!" and "$$", with its smoothed and its raw correction added.
void LogRtkEpochResult(EngineLog log, const RtkEpochResult& result, bool flyingRtk);
/// "&&" with the calibrated length or, while there is none, the length of this baseline.
void LogArrowEpochLine(EngineLog log, const RtkEpochResult& result, std::optional<double> calibratedLength);

}  // namespace plotvista::engine
