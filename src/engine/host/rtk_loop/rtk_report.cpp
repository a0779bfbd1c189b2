#include "engine/host/rtk_loop/rtk_report.h"

#include <algorithm>

#include "engine/host/output/record_assembly.h"

namespace plotvista::engine {
namespace {

/// Up to this many satellites the residuals show little of an error, so their limits are tighter.
constexpr int kWeakRedundancy = 5;

constexpr double kWorstPdop = 40;
// Metres.
constexpr double kWorstPositionSigma = 100;
constexpr double kWorstCarrierRms = 1;
constexpr double kWorstCodeRms = 100;
constexpr double kWorstWeakCarrierRms = 0.1;
constexpr double kWorstWeakCodeRms = 20;
constexpr double kWorstWeakCodeOnlyRms = 10;

const UpdateSummary& BetterTracked(const PerBand<UpdateSummary>& updates) {
  return updates.l1.count >= updates.l2.count ? updates.l1 : updates.l2;
}

bool HasUsableResiduals(const UpdateSummary& code, const UpdateSummary& carrier) {
  const bool hasCarrier = carrier.count > 0;
  if (std::max(code.count, carrier.count) <= kWeakRedundancy) {
    if (hasCarrier && carrier.rms > kWorstWeakCarrierRms) return false;
    if (code.count == 0) return code.rms <= kWorstCodeRms;
    return code.rms <= (hasCarrier ? kWorstWeakCodeRms : kWorstWeakCodeOnlyRms);
  }
  if (hasCarrier && carrier.rms > kWorstCarrierRms) return false;
  return carrier.count >= kFewestForPosition || code.rms <= kWorstCodeRms;
}

void FormatRtkEpochLine(EngineLog log, const char* label, const RtkEpochResult& result, const Vector3& vector,
                        int status) {
  const PerBand<UpdateSummary>& code = result.code;
  const PerBand<UpdateSummary>& carrier = result.carrier;
  log.Print("\n%2s %.2f %d %d %d %d %d %.3f %.3f %.3f %.3f %d %d %d %d %.2f %d %.3f %.2f %.3f %.2f %.2f\n", label,
            ToSeconds(result.time), result.epochCounter, carrier.l1.count, code.l1.count, carrier.l2.count,
            code.l2.count, vector.x, vector.y, vector.z, result.positionSigma, result.fixedAmbiguities.l1,
            result.fixedAmbiguities.l2, result.allAmbiguities.l1, result.allAmbiguities.l2, result.ambiguityRatio,
            status, carrier.l1.rms, code.l1.rms, carrier.l2.rms, code.l2.rms, result.dop.position);
}

}  // namespace

RtkStatus ClassifyRtkSolution(const RtkEpochResult& result) {
  const UpdateSummary& code = BetterTracked(result.code);
  const UpdateSummary& carrier = BetterTracked(result.carrier);
  const bool badGeometry =
      std::max(code.count, carrier.count) >= kFewestForPosition && result.dop.position >= kWorstPdop;
  if (badGeometry || result.positionSigma >= kWorstPositionSigma || !HasUsableResiduals(code, carrier)) {
    return RtkStatus::None;
  }
  const bool doubtful = result.status == RtkStatus::Fixed && result.positionSigma >= FixLimit(Norm(result.baseline));
  return doubtful ? RtkStatus::PartiallyFixed : result.status;
}

void LogRtkEpochResult(EngineLog log, const RtkEpochResult& result, bool flyingRtk) {
  if (!result.valid) return;
  const int status = static_cast<int>(result.status);
  FormatRtkEpochLine(log, "##", result, result.baseline, status);
  if (!flyingRtk) return;
  FormatRtkEpochLine(log, "!!", result, result.baseline + result.contrastVector, status);
  FormatRtkEpochLine(log, "$$", result, result.baseline + result.lastContrastInput, status);
}

void LogArrowEpochLine(EngineLog log, const RtkEpochResult& result, std::optional<double> calibratedLength) {
  constexpr int kCalibratedStatus = 5;
  if (!result.valid) return;
  FormatRtkEpochLine(log, "&&", result, {calibratedLength.value_or(Norm(result.baseline)), 0, 0},
                     calibratedLength ? kCalibratedStatus : static_cast<int>(result.status));
}

}  // namespace plotvista::engine
