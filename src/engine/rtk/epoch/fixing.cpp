#include "engine/rtk/epoch/fixing.h"

#include <algorithm>
#include <limits>

#include "base/angles.h"
#include "engine/rtk/ambiguity/resolver.h"
#include "engine/rtk/models/glo_inter_channel_bias.h"

namespace plotvista::engine {
namespace {

constexpr double kReferenceElevation = ToRadians(20);

// The lock counts from which a carrier is searched.
constexpr double kSingleBandLockCount = 30;
constexpr double kDualBandLockCount = 10;

template <typename Predicate>
SvSet carriersWhere(const RoverEpoch& rover, Predicate holds) {
  SvSet chosen;
  for (const SvIndex sv : rover.sets.carrier.l1) chosen.Set(sv, holds(rover.satellites[sv]));
  return chosen;
}

/// The satellites whose lock indicator at the base is below what `Extra::LockIndicatorMode` asks for.
SvSet freshlyLockedAtBase(const BaseEpoch& base, double mode) {
  constexpr double kStrictMode = 1;
  constexpr double kLenientMode = 2;
  constexpr int kStrictIndicator = 5;
  constexpr int kLenientIndicator = 2;
  if (mode != kStrictMode && mode != kLenientMode) return {};

  const int least = mode == kStrictMode ? kStrictIndicator : kLenientIndicator;
  SvSet fresh;
  for (const BaseSatellite& satellite : base.satellites) {
    fresh.Set(satellite.sv, satellite.signal.l1.lockIndicator < least);
  }
  return fresh;
}

void addFixingWarnings(const RtkContext& context, EpochWork& work) {
  const MainSettings& main = context.workingSettings.main;
  const auto mask = static_cast<float>(ToRadians(main.fixingElevationMask));
  SvSet excluded = carriersWhere(work.rover, [&](const auto& satellite) { return satellite.elevation < mask; });
  if (!main.allowGlonassFix) excluded |= kGlonassSatellites;

  const SvSet fresh = freshlyLockedAtBase(work.base, context.extra[Extra::LockIndicatorMode]);
  for (const Band band : kBands) work.warnings[band] |= excluded | (fresh & work.base.sets.carrier[band]);
  UpdateGloBiasStatus(context.rtkFilter, work.warnings);
}

void updateYoungLocks(RtkContext& context, const RoverEpoch& rover) {
  const bool dualBand =
      std::ranges::all_of(kBands, [&](Band band) { return ambiguitySvs(context.rtkFilter, band).Any(); });
  const double limit =
      std::trunc(context.extra.ValueOr(Extra::YoungLockLimit, dualBand ? kDualBandLockCount : kSingleBandLockCount));
  for (const Band band : kBands) {
    for (const SvIndex sv : rover.sets.carrier.l1) {
      context.youngLocks[band].Set(sv, rover.satellites[sv].signal[band].lockCount < limit);
    }
  }
}

void logFloatBaseline(const RtkContext& context, WeekMs time) {
  if (!context.workingSettings.main.flyingRtk) return;
  const Vector3 baseline = readBaselineAndClock(context.rtkFilter.states).baseline;
  context.log.Print("FLY: Epoch %d %.1f    %.6f %.6f %.6f\n", context.epochCounter, ToSeconds(time), baseline.x,
                    baseline.y, baseline.z);
}

FixOutcome search(RtkContext& context, EpochWork& work, SvSet highSatellites) {
  const ResolverEpoch epoch = {
      .orbitVariance = context.orbitVariances.Values(),
      .baselineKm = work.baselineKm,
      .interval =
          std::max(context.epochIntervalEstimate.meanEpochInterval(), context.workingSettings.main.searchDecimation),
      .elapsedMs = ElapsedMs(context.firstEpochTimeMs.value_or(work.time), work.time),
      .rms = work.positionSigma,
      .dop = work.solutionBlock.dop.position,
      .highSatellites = highSatellites,
      .youngLocks = context.youngLocks,
      .warnings = work.warnings,
      .localAxes = context.baseline.frame.rotation,
  };
  const double delay = std::min<double>(context.extra[Extra::DelayedValidationEpochs], std::numeric_limits<int>::max());
  const Resolution resolution = resolveAmbiguities(context.rtkFilter, context.workingSettings, context.extra, epoch,
                                                   context.healthValue, delay >= 1 ? &context.delayedFix : nullptr);
  if (resolution.outcome == FixOutcome::Stored) context.delayedFixCountdown = static_cast<int>(delay);
  work.solutionBlock.ambiguityRatio = resolution.ratio;
  return resolution.outcome;
}

FixOutcome searchOrWait(RtkContext& context, EpochWork& work) {
  const SvSet high =
      carriersWhere(work.rover, [](const auto& satellite) { return satellite.elevation > kReferenceElevation; });
  if (context.delayedFixCountdown == 0) return search(context, work, high);
  if (--context.delayedFixCountdown > 0) return FixOutcome::NotFixed;
  return applyStoredFix(context.rtkFilter, context.extra, context.delayedFix, high, context.healthValue);
}

}  // namespace

FixOutcome fixAmbiguities(RtkContext& context, EpochWork& work) {
  addFixingWarnings(context, work);
  updateYoungLocks(context, work.rover);
  logFloatBaseline(context, work.time);
  if (!IsOnPeriod(work.time, context.workingSettings.main.searchDecimation)) return FixOutcome::NotFixed;

  RtkFilter& filter = context.rtkFilter;
  const FixOutcome outcome = searchOrWait(context, work);
  filter.contrast.FeedZero(filter.lastEpochTime);
  if (outcome == FixOutcome::TooFewCandidates) inflateAmbiguityVariances(filter.states);
  return outcome;
}

}  // namespace plotvista::engine
