#include "engine/rtk/epoch/integrity.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

// A longer baseline is given more time to fix.
constexpr double kHealthLimit = 100;
constexpr double kHealthLimitPerKm = 7.5;
constexpr int kLeastSoundFix = 3;  ///< Satellites of a band.

void checkCarrierResiduals(RtkContext& context, double limit) {
  PerBand<double> norms;
  for (const Band band : kBands) {
    const ResidualRecord& residuals = context.updateStatistics.carrier[band];
    if (residuals.satellites.Any()) norms[band] = context.residualSmoothers[band].smoothValue(residuals.statistic);
  }
  for (const Band band : kBands) {
    if (norms[band] > limit) {
      context.log.Print("Too large carrier%d postfit RESID: %.3f\n", BandNumber(band), norms[band]);
      return ResetRtk(context, ResetType::Soft, ResetReason::LargeResiduals);
    }
  }
}

}  // namespace

void checkPositionSigma(RtkContext& context, EpochWork& work) {
  const SuppSettings& supp = context.workingSettings.supp;
  const double sigma = work.positionSigma = positionSigma(context.rtkFilter.states);
  const double growth = sigma - std::exchange(context.slipMonitor.degradationReference, sigma);
  if (sigma > supp.maxRms) {
    context.log.Print("Too large RMS: %.1f\n", sigma);
    requestDeferredReset(context, ResetType::PositionAndAmbiguities, ResetReason::LargeRms);
  } else if (growth > supp.maxPositionDegradation) {
    context.log.Print("Too large position degradation: %.2f\n", growth);
    ResetRtk(context, ResetType::Soft, ResetReason::PositionDegraded);
  }
}

void checkHealth(RtkContext& context, const EpochWork& work) {
  context.log.Print("Health: %.12lf\n", context.healthValue);
  const bool thinFix = std::ranges::any_of(kBands, [&](Band band) {
    const SvSet fixed = context.rtkFilter.fixed[band];
    return fixed.Any() && fixed.Count() < kLeastSoundFix;
  });
  if (thinFix || context.healthValue > kHealthLimit + kHealthLimitPerKm * work.baselineKm) {
    context.log.Print("[HEALTH FAILED...]\n");
    ResetRtk(context, ResetType::Soft, ResetReason::HealthFailed);
  }
}

void checkResiduals(RtkContext& context) {
  const RtkWorkingSettings& settings = context.workingSettings;
  const double limit = settings.supp.maxCarrierResidualNorm;
  const double limitWithIonosphere = limit + settings.supp.ionospherePpm * kPpm * context.ModelLength();
  checkCarrierResiduals(context, settings.main.ionosphereEstimation ? limit : limitWithIonosphere);

  const double ionosphere = context.updateStatistics.ionosphere.statistic;
  if (ionosphere > limitWithIonosphere) {
    context.log.Print("Too large iono estimation: %.3f\n", ionosphere);
    ResetRtk(context, ResetType::Soft, ResetReason::LargeResiduals);
  }
}

}  // namespace plotvista::engine
