#include "engine/rtk/epoch/atmosphere_modes.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr double kLongBaselineHysteresisKm = 2;
/// Without a base the whole troposphere is left, as if the base were above it. Metres.
constexpr double kRoverOnlyHeightDifference = 50000;

struct PpmRule {
  int number;
  double slope;
  double offset;
};

constexpr PpmRule kUsualPpmRule = {5, 0.5, 0.5};
constexpr PpmRule kOtherPpmRules[] = {{1, 0.1, 0.5}, {2, 0.2, 0.5}, {3, 0.3, 0.5}, {4, 0.4, 0.5},  {6, 0.6, 0.5},
                                      {7, 0.7, 0.5}, {8, 0.8, 0.5}, {9, 1.0, 0.5}, {10, 0.7, 0.2}, {11, 1.0, 0.2}};
constexpr double kLeastPpm = 0.1;
constexpr double kGreatestPpm = 10;

void removeBroadcastIonosphere(RtkContext& context, EpochWork& work) {
  const GlonassChannels& channels = context.rtkFilter.glonassChannels;
  const bool compensate = context.workingSettings.main.klobucharCompensation;
  KlobAdjustmentState& model = context.ionosphere;
  model.KlobAdjustment(context.klobuchar, context.baseline.frame, channels, context.extra, work.rover,
                       context.rtkFilter.scales);
  model.CollectMeasuredIono(channels, compensate, work.rover);
  if (context.workingSettings.roverOnly) return;
  model.ComputeKlobucharIono(context.klobuchar, context.basePosition.frame, channels, compensate, work.rover,
                             work.base);
}

void updateIonospherePpm(RtkContext& context, WeekMs time) {
  const double broadcast = zenithKlobucharDelay(context.klobuchar, time, context.baseline.frame.position);
  if (broadcast <= 0) return;

  const KlobCoefficients& fit = context.ionosphere.Coefficients();
  const double adjusted = fit.VerticalDelay(broadcast);
  const double ppm = ionospherePpmFor(adjusted, context.extra[Extra::IonospherePpmRule]);
  context.workingSettings.supp.ionospherePpm = context.rtkFilter.tuning.ionoPpmFactor = ppm;
  context.log.Print("KlobZen: %u    %.5f   %.5f  %.3f %.3f %.3lf  %.5f\n", time, broadcast, adjusted, fit.a, fit.b,
                    fit.c, ppm);
}

}  // namespace

void updateIonoMode(RtkFilter& filter, double lengthKm, const RtkWorkingSettings& settings) {
  const SuppSettings& supp = settings.supp;
  if (lengthKm > supp.ionosphereOffAboveKm + kLongBaselineHysteresisKm) filter.longBaseline = true;
  if (lengthKm < supp.ionosphereOffAboveKm - kLongBaselineHysteresisKm) filter.longBaseline = false;

  const bool possible = !filter.longBaseline && !settings.main.ionoFreeOnly;
  bool& estimated = filter.tuning.ionosphereEstimation;
  if (estimated && possible && lengthKm >= supp.ionosphereOffBelowKm) return;
  estimated = possible && lengthKm > supp.ionosphereOnAboveKm;
  if (!estimated) removeAllIonoStates(filter.states);
}

void updateTropoMode(RtkFilter& filter, double lengthKm, double heightDifference, const RtkWorkingSettings& settings) {
  const double lengthLimit = settings.supp.troposphereOffBelowKm;
  const double heightLimit = settings.supp.troposphereOffBelowHeight;
  bool& estimated = filter.tuning.troposphereEstimation;
  if (lengthKm < lengthLimit / 2 && heightDifference < heightLimit / 2) estimated = false;
  if (lengthKm > lengthLimit || heightDifference > heightLimit) estimated = true;
  if (!estimated) removeTropoState(filter.states);

  updateTropoScale(filter, lengthKm, heightDifference);
  if (settings.roverOnly) updateTropoScale(filter, 0, kRoverOnlyHeightDifference);
}

double ionospherePpmFor(double verticalDelay, double rule) {
  const PpmRule* const other = std::ranges::find(kOtherPpmRules, rule, &PpmRule::number);
  const PpmRule& chosen = other != std::end(kOtherPpmRules) ? *other : kUsualPpmRule;
  return std::clamp(chosen.slope * verticalDelay + chosen.offset, kLeastPpm, kGreatestPpm);
}

void modelAtmosphere(RtkContext& context, EpochWork& work) {
  const double climb = context.baseline.frame.position.height - context.basePosition.frame.position.height;
  updateIonoMode(context.rtkFilter, work.baselineKm, context.workingSettings);
  updateTropoMode(context.rtkFilter, work.baselineKm, std::abs(climb), context.workingSettings);
  removeBroadcastIonosphere(context, work);
  updateIonospherePpm(context, work.time);
}

}  // namespace plotvista::engine
