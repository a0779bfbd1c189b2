#include "engine/rtk/epoch/rtk_context.h"

#include <cmath>

namespace plotvista::engine {
namespace {

constexpr int kResidualSmoothingEpochs = 5;
constexpr int kIonoFreeCombination = 3;  ///< A `carrierCombination`.

constexpr double kNegligibleMove = 0.01;  ///< Of the base station, metres.

/// The first three have the numbers of `Extra::BaseChangeReaction`.
enum class BaseReaction { ShiftBaseline = 1, ResetFrame, RestartBaseline, ShiftAndLoosenBaseline, RestartAll };

BaseReaction chooseReaction(const RtkContext& context, double distance) {
  for (const auto forced : {BaseReaction::ShiftBaseline, BaseReaction::ResetFrame, BaseReaction::RestartBaseline}) {
    if (context.extra[Extra::BaseChangeReaction] == static_cast<int>(forced)) return forced;
  }
  // In arrow operation both antennas move together.
  if (context.workingSettings.main.arrowOperation || distance < kNegligibleMove) return BaseReaction::ResetFrame;
  return distance <= kLongestBaseCorrection ? BaseReaction::ShiftAndLoosenBaseline : BaseReaction::RestartAll;
}

void forceIonoFree(RtkWorkingSettings& settings) {
  settings.main.useL2Code = false;
  settings.main.useL2Carrier = false;
  settings.main.ionosphereEstimation = false;
  settings.main.codeBiasEstimation = false;
  settings.main.phaseCenterEstimation = false;
  settings.main.fixingReliability = 0;
  settings.supp.carrierCombination = kIonoFreeCombination;
  settings.supp.ionosphereForCode = false;
  settings.supp.troposphereForCode = true;
}

void restartFilter(RtkContext& context, ResetMask mask) {
  context.baseline.Invalidate();
  resetFilter(context.rtkFilter, mask);
  if (mask == kResetEverything) context.slipMonitor = {};
}

void resetByType(RtkContext& context, ResetType type) {
  const auto announce = [&](const char* text) {
    context.log.Print("%u: %s reset\n", context.epochTimeMs.value_or(0) / 1000, text);
  };
  switch (type) {
    case ResetType::PositionAndAmbiguities:
      announce("Kalman Filter Ambiguities and Pos/Clock");
      return restartFilter(context, kResetPositionAndAmbiguities);
    case ResetType::WholeRtk:
      announce("Whole RTK");
      for (const Band band : kBands) context.gloCalibrators[band].Clear();
      return restartFilter(context, kResetEverything);
    case ResetType::Soft: announce("Kalman Filter Soft"); return softResetFilter(context.rtkFilter);
    case ResetType::WholeFilter: announce("Whole Kalman Filter"); return restartFilter(context, kResetEverything);
  }
}

}  // namespace

RtkContext::RtkContext(const EngineConfiguration& configuration, EngineLog engineLog)
    : log(engineLog),
      allocator(log),
      extra(configuration.extra),
      baseAntennaInfo(configuration.baseAntennaInfo),
      roverAntennaInfo(configuration.roverAntennaInfo),
      rtkFilter(allocator, log),
      baseline(log),
      ionosphere(log),
      troposphere{.cutoffs = TropoMappingAtCutoff(extra[Extra::DryCutoffDegrees], extra[Extra::WetCutoffDegrees])},
      sbasGeoSlots(log),
      sbasCalibrator(log),
      sbfFilter(log),
      residualSmoothers{{log, kResidualSmoothingEpochs}, {log, kResidualSmoothingEpochs}} {
  rtkFilter.kinematicModels = configuration.kinematicModels;
  rtkFilter.clockModels = configuration.clockModels;
  ApplySettings(configuration.WorkingSettings());
}

void RtkContext::ApplySettings(const RtkWorkingSettings& settings) {
  workingSettings = settings;
  if (settings.main.ionoFreeOnly) forceIonoFree(workingSettings);
  const MainSettings& main = workingSettings.main;
  const SuppSettings& supp = workingSettings.supp;
  applyFilterSettings(rtkFilter, main, supp, extra);

  troposphere.wetCompensation = main.wetTroposphereCompensation;
  sbasCalibrator.SetModel(CodeBiasModel::FromSigma(supp.sbasCodeBiasSigma, supp.sbasCodeBiasCorrelationTime));
  const auto glonassModel = CodeBiasModel::FromSigma(supp.glonassCodeBiasSigma, supp.glonassCodeBiasCorrelationTime);
  for (const Band band : kBands) gloCalibrators[band].SetModel(glonassModel);
}

void RtkContext::BaseCoordinatesChanged(const Vector3& ecef) {
  const Vector3 shift = basePosition.Update(ecef);
  log.Print("\n[Base coord changed: %.2f %.2f %.2f ]\n", ecef.x, ecef.y, ecef.z);
  switch (chooseReaction(*this, Norm(shift))) {
    case BaseReaction::ShiftAndLoosenBaseline:
      // The antenna may have stayed where it is, and the rover has then moved with the coordinates.
      loosenBaselineStates(rtkFilter.states, Norm(shift));
      [[fallthrough]];
    case BaseReaction::ShiftBaseline: baseline.vector += shift; return shiftBaselineStates(rtkFilter.states, shift);
    case BaseReaction::ResetFrame:
      if (baseline.IsValid()) baseline.frame.SetOrigin(ecef + baseline.vector);
      return;
    case BaseReaction::RestartAll:
      requestDeferredReset(*this, ResetType::WholeRtk, ResetReason::BaseMoved);
      [[fallthrough]];
    case BaseReaction::RestartBaseline: return baseline.Invalidate();
  }
}

double RtkContext::ModelLength() const {
  return std::sqrt(SquaredNorm(baseline.vector) + Square(extra[Extra::ExtraBaselineLength]));
}

void ResetRtk(RtkContext& context, ResetType type, ResetReason reason) {
  context.firstEpochTimeMs = context.epochTimeMs;
  context.lastReset = {type, reason};
  context.epochCounter = 1;
  for (const Band band : kBands) context.residualSmoothers[band].Reset();
  context.slipMonitor.degradationReference = ContinuityMemory::kNoDegradationReference;
  context.log.Print("\nRESET TYPE: %d\n", static_cast<int>(type));
  if (!context.extra.IsSet(Extra::KeepSbasCodeCalibration)) context.sbasCalibrator.Clear();
  context.healthStatistic.Reset();
  context.healthValue = 0;
  resetByType(context, type);
}

HardwareBiases ReportPhaseCenterAndCodeBias(const FilterStateSpace& space) {
  return {space.PhaseCenterOffset() * kL1Wavelength, space.CodeBiasValue() * kL1Wavelength};
}

}  // namespace plotvista::engine
