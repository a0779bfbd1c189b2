#include "engine/rtk/epoch/process_epoch.h"

#include <algorithm>
#include <chrono>

#include "engine/orbits/geodesy/dop.h"
#include "engine/rtk/epoch/accuracy.h"
#include "engine/rtk/epoch/atmosphere_modes.h"
#include "engine/rtk/epoch/baseline_start.h"
#include "engine/rtk/epoch/fixing.h"
#include "engine/rtk/epoch/integrity.h"
#include "engine/rtk/epoch/network_corrections.h"
#include "engine/rtk/epoch/screening.h"
#include "engine/rtk/epoch/update_assembly.h"
#include "engine/rtk/models/glo_inter_channel_bias.h"

namespace plotvista::engine {
namespace {

/// Beyond it (1.9 km) the predicted position is no place to linearise at. Cycles^2.
constexpr double kMaxProjectedVariance = 1e8;
/// So that one long gap does not use up the time for dead reckoning.
constexpr std::uint32_t kLongestDeadReckStepMs = 4000;

void applyDeferredReset(RtkContext& context) {
  if (const auto reset = std::exchange(context.pendingReset, std::nullopt)) {
    ResetRtk(context, reset->type, reset->reason);
  }
}

/// The resolver measures the position's sigma against that of the code, which may be adapted.
void updateRmsNormaliser(RtkContext& context) {
  if (!context.extra.IsSet(Extra::AdaptRmsNormaliser)) return;
  const double factor = adaptiveNoiseFactors(context).code.l1;
  context.extra[Extra::RmsNormaliser] = context.workingSettings.supp.gpsCode1Sigma * (factor > 0 ? factor : 1);
}

void advanceTime(RtkContext& context, EpochWork& work) {
  context.epochTimeMs = work.time;
  if (!context.firstEpochTimeMs) context.firstEpochTimeMs = work.time;
  if (!context.slipMonitor.epochTime) return;

  const int gapMs = std::abs(DifferenceMs(work.time, *context.slipMonitor.epochTime));
  if (gapMs < context.workingSettings.supp.maxDataHole * 1000.0) {
    work.intervalMs = gapMs;
  } else {
    context.log.Print("\ntoo large prediction interval: %d\n", gapMs);
    ResetRtk(context, ResetType::WholeFilter, ResetReason::DataHole);
  }
}

void openEpoch(RtkContext& context, EpochWork& work) {
  const RtkWorkingSettings& settings = context.workingSettings;
  if (settings.useSupplementaryData && settings.supp.applyCodeSmoothing) subtractCodeCorrections(work.rover);
  applySnrMask(work.rover, settings.main.snrMask);
  work.KeepCommonObservations();

  applyDeferredReset(context);
  updateRmsNormaliser(context);
  advanceTime(context, work);
  context.log.Print("Code1valid: %d = (b:%d & r:%d)\n", work.sets.code.l1.Count(), work.base.sets.code.l1.Count(),
                    work.rover.sets.code.l1.Count());
}

void modelErrors(RtkContext& context, EpochWork& work) {
  const double length = context.ModelLength();
  work.baselineKm = length / 1000;
  context.orbitVariances.computeOrbitVariances(
      work.rover, {context.basePosition.frame.origin, context.baseline.frame.origin, length},
      context.rtkFilter.states.layout.stateSvs(), context.extra);
  screenSbasSatellites(context, work);
  modelAtmosphere(context, work);
}

/// False when the baseline had to start afresh and could not.
bool projectEpoch(RtkContext& context, EpochWork& work, const CarrierFlags& flags) {
  using std::chrono::steady_clock;
  BaselineState& baseline = context.baseline;
  const auto start = steady_clock::now();
  const auto projection = timeUpdate(context.rtkFilter, baseline.frame.rotation, work.time, flags);
  if (projection) baseline.moveBaselineFrame(context.basePosition.frame.origin, projection->predicted);
  context.log.Print("WholeProjectEpochTime: %d\n",
                    static_cast<int>((steady_clock::now() - start) / std::chrono::milliseconds(1)));
  if (!projection || projection->maxPositionVariance <= kMaxProjectedVariance) return true;

  context.log.Print("[TT reinitialize baseline due to large projected covar\n");
  baseline.Invalidate();
  if (!initBaseline(context, work)) return false;
  resetMotionStates(context.rtkFilter, baseline.frame.rotation);
  return true;
}

/// Only epochs that should have given a position count: under a bridge the filter coasts and keeps its ambiguities.
void advanceDeadReckoning(RtkContext& context, const EpochWork& work) {
  SvSet usable;
  for (const Band band : kBands) {
    usable |= work.sets.code[band] | (work.sets.carrier[band] & ambiguitySvs(context.rtkFilter, band));
  }
  if (usable.Count() >= kPosClockStates) {
    context.deadReckTimer.Advance(std::min(work.intervalMs, kLongestDeadReckStepMs));
  }
}

/// Models the ranges at the predicted position.
void prepareObservations(RtkContext& context, const NetworkCorrectionBlock& network, EpochWork& work) {
  const LocalFrame& frame = context.baseline.frame;
  const BasePosition& base = context.basePosition;
  context.slipMonitor.epochTime = work.time;
  computeRanges(work.rover, frame.origin);
  addSagnacTerm(work.rover, frame.origin);
  roverTroposphere(context.slantTropoTable, work.rover, frame, context.troposphere);
  if (!context.workingSettings.roverOnly) {
    baseTroposphere(context.slantTropoTable, work.base, work.rover, base.frame.origin, base.zenithDelays,
                    context.troposphere);
  }
  applyAntennaCorrections(work.rover, context.roverAntennaInfo, context.baseAntennaInfo,
                          context.rtkFilter.glonassChannels);
  context.rtkFilter.scales.resetComponentScales();
  applyNetworkCorrections(context, network, work);
}

void describeGeometry(const RtkContext& context, EpochWork& work) {
  // An epoch that comes twice still has the blocks of its first pass.
  work.solutionBlock.satellites = updateSvs(context.rtkFilter, work.time) & work.rover.sets.code.l1;
  BoundedVector<Vector3, kMaxEpochSatellites> linesOfSight;
  for (const SvIndex sv : work.solutionBlock.satellites) linesOfSight.push_back(work.rover.satellites[sv].lineOfSight);
  work.solutionBlock.dop = ComputeDop(linesOfSight, context.baseline.frame.rotation);
}

void countAmbiguityStates(const RtkFilter& filter, RtkEpochResult& result) {
  for (const Band band : kBands) {
    result.fixedAmbiguities[band] = filter.fixed[band].Count();
    result.allAmbiguities[band] = ambiguitySvs(filter, band).Count();
  }
}

void calibrateCodes(RtkContext& context, WeekMs time) {
  const PerBand<ResidualRecord>& residuals = context.updateStatistics.code;
  context.sbasCalibrator.Update(ToSeconds(time), residuals.l1);
  for (const Band band : kBands) {
    context.gloCalibrators[band].Update(ToSeconds(time), residuals[band], context.rtkFilter.glonassChannels);
  }
}

void reviewEpoch(RtkContext& context, EpochWork& work, FixOutcome fix) {
  checkHealth(context, work);
  countAmbiguityStates(context.rtkFilter, work.solutionBlock);
  if (fix == FixOutcome::Fixed) context.log.Print("\n[Ambiguity fixed]\n");
  fillResidualStatistics(context.rtkFilter, context.updateStatistics);
  calibrateCodes(context, work.time);
  checkResiduals(context);
}

/// False when the filter has gone too long without a solution.
bool takeSolution(RtkContext& context, EpochWork& work) {
  const RtkFilter& filter = context.rtkFilter;
  RtkEpochResult& result = work.solutionBlock;
  context.epochIntervalEstimate.updateEpochInterval(work.time);
  context.baseline.moveBaselineFrame(context.basePosition.frame.origin, readBaselineAndClock(filter.states));
  result.time = work.time;
  result.epochCounter = context.epochCounter++;
  fillSolution(filter, context.updateStatistics, result);

  result.status = solutionStatus(filter, work.time, work.warnings, context.workingSettings.main.kinematicsModel);
  if (result.status != RtkStatus::None) context.deadReckTimer.Restart();
  result.valid = !context.deadReckTimer.Expired();
  if (!result.valid) context.log.Print("Too large DEAD_RECK interval\n");
  return result.valid;
}

RtkEpochResult noSolution(const EpochWork& work) { return {.time = work.time}; }

RtkEpochResult giveUp(RtkContext& context, const EpochWork& work) {
  ResetRtk(context, ResetType::WholeFilter, ResetReason::FilterFailed);
  return noSolution(work);
}

}  // namespace

RtkEpochResult processRtkEpoch(RtkContext& context, const RtkEpoch& epoch) {
  EpochWork work(epoch);
  openEpoch(context, work);
  if (!initBaseline(context, work)) return noSolution(work);

  modelErrors(context, work);
  screenElevations(context, work);
  const CarrierFlags flags = screenCarriers(context, work);
  if (!projectEpoch(context, work, flags)) return noSolution(work);
  advanceDeadReckoning(context, work);

  prepareObservations(context, epoch.network, work);
  if (!updateWithMeasurements(context, work)) return giveUp(context, work);
  checkPositionSigma(context, work);
  describeGeometry(context, work);

  const FixOutcome fix = fixAmbiguities(context, work);
  if (fix == FixOutcome::Singular) return giveUp(context, work);
  reviewEpoch(context, work, fix);

  if (!takeSolution(context, work)) return giveUp(context, work);
  scaleAccuracy(context, work);
  if (work.solutionBlock.status == RtkStatus::Fixed) UpdateGloInterChannelBias(context.rtkFilter, work.time);
  return work.solutionBlock;
}

}  // namespace plotvista::engine
