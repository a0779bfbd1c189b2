#include "engine/rtk/epoch/screening.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

constexpr int kSettledLockCount = 60;

constexpr double kBestSnr = 55;  ///< dB-Hz
/// What the critical ratio's factor gains at the SNR that `Extra::CriticalRatioSnr` names, and at most.
constexpr double kWeakSignalRatioGain = 0.5;

void logCarriers(EngineLog log, Band band, SvSet satellites, const char* code) {
  for (const SvIndex sv : satellites) log.Print("carr%d#%d: %s\n", BandNumber(band), sv.DisplayNumber(), code);
}

void dropUnusableCarriers(EngineLog log, Band band, EpochWork& work) {
  SvSet unusable;
  for (const SvIndex sv : work.sets.carrier[band]) {
    unusable.Set(sv, work.rover.satellites[sv].signal[band].carrierStatus == 0);
  }
  work.sets.carrier[band] -= unusable;
  logCarriers(log, band, unusable, "pl");
}

void findWarnings(const RtkContext& context, Band band, EpochWork& work) {
  for (const SvIndex sv : work.sets.carrier[band]) {
    const RoverSignal& signal = work.rover.satellites[sv].signal[band];
    const bool questionable = signal.flags.QuestionablePhase();
    const bool weak = signal.snr != 0 && signal.snr < context.workingSettings.supp.nonCoherentSnr;
    if (questionable || work.slipWarnings[band].Test(sv)) {
      logCarriers(context.log, band, {sv}, questionable ? "qu" : "cs");
    }
    if (weak) logCarriers(context.log, band, {sv}, "snr");
    work.warnings[band].Set(sv, questionable || weak);
  }
}

/// Fills the work's two kinds of warnings, and returns the losses of lock.
PerBand<SvSet> readReceiverFlags(const RtkContext& context, EpochWork& work) {
  PerBand<SvSet> losses;
  for (const Band band : kBands) {
    const auto changes = continuityChanges(context.slipMonitor, work.base, work.rover, band, work.sets.carrier[band]);
    losses[band] = changes.lossesOfLock;
    if (context.workingSettings.supp.slipWarningMode != kIgnoreSlipWarning) {
      work.slipWarnings[band] = changes.slipWarnings;
    }
    findWarnings(context, band, work);
  }
  return losses;
}

void dropBrokenAmbiguities(RtkContext& context, const EpochWork& work, const PerBand<SvSet>& losses) {
  RtkFilter& filter = context.rtkFilter;
  for (const Band band : kBands) {
    for (const SvIndex sv : losses[band]) {
      logCarriers(context.log, band, {sv}, "lc");
      dropAmbiguity(filter, band, sv);
    }
  }
  if (context.workingSettings.supp.slipWarningMode == kDropOnSlipWarning) {
    for (const Band band : kBands) {
      const SvSet slipped = work.sets.carrier[band] & (work.slipWarnings[band] - work.warnings[band]);
      for (const SvIndex sv : slipped) dropAmbiguity(filter, band, sv);
    }
  }
  syncCommonAmbiguityStates(filter.states, filter.fixed);
}

void limitSatellites(RtkFilter& filter, SvSet observed) {
  const SvSet withStates = filter.states.layout.stateSvs();
  if ((observed | withStates).Count() <= kMaxEpochSatellites) return;
  filter.log.Print("[Too many satellites (remove old states)\n");
  expireStates(filter, withStates - observed);
}

bool areMostLocksYoung(const RoverEpoch& rover) {
  int youngMinusOld = 0;
  for (const Band band : kBands) {
    const SvSet withCode = rover.sets.code.l1 & rover.sets.code[band];
    for (const SvIndex sv : withCode) {
      youngMinusOld += rover.satellites[sv].signal[band].lockCount < kSettledLockCount ? 1 : -1;
    }
  }
  return youngMinusOld > 0;
}

void trackSbasOrbits(RtkContext& context, EpochWork& work) {
  SvSet& codes = work.rover.sets.code.l1;
  const SvSet geostationary = codes & kSbasSatellites & work.base.satellites.Present();
  for (const SvIndex sv : geostationary) {
    context.sbasGeoSlots.Update(work.time, sv, work.base.satellites[sv].issue, work.rover.satellites[sv].satPosition,
                                context.basePosition.frame.origin, context.baseline.frame.origin);
    if (context.sbasGeoSlots.IsUsable(sv, context.extra)) continue;
    context.log.Print("RemoveSbas: %d\n", sv.Value());
    codes.Reset(sv);
  }
}

void logSbasErrors(const RtkContext& context) {
  if (!context.log.Enabled()) return;
  for (const SvIndex sv : kSbasSatellites) {
    const auto error = context.sbasGeoSlots.GetError(sv);
    if (error) context.log.Print("outSbasErr[%d]: %.6f\n", sv.DisplayNumber(), *error);
  }
}

}  // namespace

void screenSbasSatellites(RtkContext& context, EpochWork& work) {
  context.log.Print("\n\nSbasProcessing--------------------------------\n");
  context.sbasGeoSlots.ExpireOld(work.time);
  if (!context.extra.IsSet(Extra::NoSbasGeoTracking)) {
    trackSbasOrbits(context, work);
    logSbasErrors(context);
  }
  context.log.Print("EndOfSbasProcessing--------\n\n");
  work.KeepCommonObservations();
}

void screenElevations(RtkContext& context, EpochWork& work) {
  applyElevationMask(work.rover, context.workingSettings.main.elevationMask);
  work.KeepCommonObservations();

  context.snrStatistics.signalStatsUpdate(work.rover);
  const auto [meanSnr, slipRatio, lowCount] = context.snrStatistics.Smoothed();
  context.log.Print("SNR: %u %.3f %.3f %.3f\n", work.time, meanSnr, slipRatio, lowCount);

  ExtraParams& extra = context.extra;
  if (!extra.IsSet(Extra::CriticalRatioSnr)) return;
  const double factor = 1 + kWeakSignalRatioGain * (kBestSnr - meanSnr) / (kBestSnr - extra[Extra::CriticalRatioSnr]);
  context.log.Print("SNRI: %.3f\n", factor);
  // In this order 0 / 0 gives 1.
  extra[Extra::CriticalRatioFactor] = std::min(std::max(1.0, factor), 1 + kWeakSignalRatioGain);
}

CarrierFlags screenCarriers(RtkContext& context, EpochWork& work) {
  const RtkWorkingSettings& settings = context.workingSettings;
  for (const Band band : kBands) dropUnusableCarriers(context.log, band, work);
  PerBand<SvSet> losses = settings.useSupplementaryData ? readReceiverFlags(context, work) : PerBand<SvSet>{};

  const CarrierFlags flags = {
      .carriers = work.sets.carrier,
      .warnings = work.warnings,
      .slipWarnings = settings.supp.slipWarningMode == kInflateOnSlipWarning ? work.slipWarnings : PerBand<SvSet>{},
      .youngLocks = areMostLocksYoung(work.rover),
  };

  // The ionosphere-free carrier takes L1's place, and is as good as the worse of its two.
  if (settings.main.ionoFreeOnly) {
    for (PerBand<SvSet>* sets : {&losses, &work.warnings, &work.slipWarnings}) sets->l1 |= sets->l2;
  }
  dropBrokenAmbiguities(context, work, losses);
  limitSatellites(context.rtkFilter, work.sets.Any());
  return flags;
}

}  // namespace plotvista::engine
