#include "engine/rtk/filter/rtk_filter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace plotvista::engine {
namespace {

/// A released ambiguity is as sure as its common state, but for this; cycles^2.
constexpr double kRefloatVariance = 1e-4;

std::uint32_t toAgeLimit(double seconds) {
  // Below the greatest age, so that `SvAgeTable::Expire` can pass it.
  constexpr double kLongestSeconds = FixAgeTable::kNever / 1000;
  return static_cast<std::uint32_t>(std::clamp(seconds, 0.0, kLongestSeconds)) * 1000;
}

void applyTuning(FilterTuning& tuning, const MainSettings& main, const SuppSettings& supp) {
  tuning.kinematicModel = ToDynamicsModel(main.kinematicsModel).value_or(tuning.kinematicModel);
  if (main.clockModel >= 0 && main.clockModel < ClockTable::kModelCount) tuning.clockModel = main.clockModel;
  tuning.ambiguityFixingStrategy = main.fixingStrategy;
  tuning.josephUpdate = supp.josephUpdate;
  tuning.outlierIsolation = {supp.maxOutliersToIsolate, static_cast<float>(supp.outlierThresholdFactor)};
  tuning.slipIsolation = {supp.maxSlipsToIsolate, static_cast<float>(supp.slipThresholdFactor)};

  tuning.ionosphereEstimation = main.ionosphereEstimation;
  tuning.ionosphereForCode = supp.ionosphereForCode;
  tuning.ionoPpmFactor = supp.ionospherePpm;
  tuning.ppmByElevation = supp.weightPpmByElevation;
  tuning.ionoCorrelationTime = supp.ionosphereCorrelationTime;

  tuning.troposphereEstimation = main.troposphereEstimation;
  tuning.troposphereForCode = supp.troposphereForCode;
  tuning.tropoLengthPpm = supp.troposphereLengthPpm;
  tuning.tropoAltitudePpm = supp.troposphereHeightPpm;
  tuning.tropoCorrelationTime = supp.troposphereCorrelationTime;

  tuning.codeBiasEstimation = main.codeBiasEstimation;
  tuning.codeBiasSigma = supp.codeBiasSigma;
  tuning.codeBiasDrift = supp.codeBiasDrift;

  tuning.phaseCenterEstimation = main.phaseCenterEstimation;
  tuning.phaseCenterOffset = supp.phaseCenterOffset;
  tuning.phaseCenterSigma = supp.phaseCenterSigma;
  tuning.phaseCenterDrift = supp.phaseCenterDrift;

  tuning.ambiguityDrift = supp.independentAmbiguityDrift;
  tuning.commonAmbiguityDrift = supp.commonAmbiguityDrift;
  tuning.gloCommonAmbiguityDrift = supp.glonassGpsAmbiguityDrift;
}

void applyAgeLimits(RtkFilter& filter, const SuppSettings& supp) {
  for (const Band band : kBands) {
    filter.ambiguityAges[band].limit = toAgeLimit(supp.maxAmbiguityAge);
    filter.skipCounts[band].maximum = static_cast<std::uint8_t>(supp.maxCarrierSkipCount);
  }
  filter.ionoAges.limit = toAgeLimit(supp.maxIonosphereAge);
  filter.codeBiasAge.limit = toAgeLimit(supp.maxCodeBiasAge);
  filter.phaseCenterAge.limit = toAgeLimit(supp.maxPhaseCenterAge);
}

void applyFixAgeRule(FixAgeTable& table, const ExtraParams& extra) {
  if (!extra.IsSet(Extra::FixAgeMode)) return;
  table.takesOneBand = true;
  table.mode = FixAgeTable::Mode::Falling;
  for (const auto mode : {FixAgeTable::Mode::Ignored, FixAgeTable::Mode::Step}) {
    if (std::trunc(extra[Extra::FixAgeMode]) == static_cast<int>(mode)) table.mode = mode;
  }
  table.tauMax = extra[Extra::FixAgeTauMax];
  table.tauMin = extra[Extra::FixAgeTauMin];
  table.limit = toAgeLimit(extra[Extra::FixAgeLimit]);
}

void refloatAmbiguity(RtkFilter& filter, Band band, SvIndex sv) {
  FilterStateSpace& space = filter.states;
  const AmbiguityGroup group = GroupOf(band, sv);
  assert(space.layout.hasCommon[group]);
  logStateChange(space, StateChange::Refloated, AmbiguityKind(band), sv);
  const double common = space.stateValues[space.layout.CommonIndex(group)];
  const double value = common * commonStateFactor(filter, sv) + fixedOffset(filter, band, sv);
  if (insertAmbiguityState(space, band, sv, value, kRefloatVariance)) {
    space.covariance.SumStates(space.layout.AmbiguityIndex(band, sv), space.layout.CommonIndex(group));
  }
  filter.fixed[band].Reset(sv);
}

}  // namespace

RtkFilter::RtkFilter(StackAllocator& arena, EngineLog engineLog)
    : allocator(arena), log(engineLog), states(arena, engineLog), ratioSmoothing(engineLog, 1) {
  applyAgeLimits(*this, SuppSettings{});
  resetFilter(*this, kResetEverything);
}

void RtkFilter::changeDyn(DynamicsModel model) {
  log.Print("DDD: Rtk changeDyn to %d\n", static_cast<int>(model));
  tuning.kinematicModel = model;
}

void RtkFilter::setAdapt(DynamicsModel model) {
  log.Print("DDD: Rtk set adapt to to %d\n", static_cast<int>(model));
  kinematicModels.SetAdaptive(model);
}

void RtkFilter::chooseIntervalModel() {
  intervalModel = std::max(tuning.kinematicModel, std::exchange(lastModel, tuning.kinematicModel));
}

void applyFilterSettings(RtkFilter& filter, const MainSettings& main, const SuppSettings& supp,
                         const ExtraParams& extra) {
  applyTuning(filter.tuning, main, supp);
  filter.tuning.extraBaselineLength = extra[Extra::ExtraBaselineLength];
  filter.tuning.sbasHalfCycles = extra.IsSet(Extra::SbasHalfCycles);
  filter.ratioSmoothing.SetInterval(supp.ratioSmoothingEpochs);
  applyAgeLimits(filter, supp);
  applyFixAgeRule(filter.fixAges, extra);
}

void resetFilter(RtkFilter& filter, ResetMask mask) {
  resetSubFilter(filter.states, mask);
  if (!mask.Empty()) filter.contrast.Reset();
  filter.epochsSinceReset = 1;
  filter.ionoAges.Reset();

  for (const Band band : kBands) {
    if (!mask.Has(AmbiguityPart(band))) continue;
    filter.fixed[band].Clear();
    filter.ambiguityAges[band].Reset();
  }
  if (mask.Has(ResetPart::Atmosphere)) filter.fixAges.Forget(SvSet::All());
  if (mask.Has(ResetPart::Biases)) {
    filter.codeBiasAge.Close();
    filter.phaseCenterAge.Close();
  }
  if (mask.HasAny({ResetPart::L1Ambiguities, ResetPart::L2Ambiguities})) resetSearchHistory(filter);
  if (mask == kResetEverything) {
    for (const Band band : kBands) filter.skipCounts[band].counts.Fill(0);
    filter.lastEpochTime.reset();
  }
  syncCommonAmbiguityStates(filter.states, filter.fixed);
}

void softResetFilter(RtkFilter& filter) {
  refloatFixedAmbiguities(filter, {SvSet::All(), SvSet::All()});
  resetSearchHistory(filter);
  filter.fixAges.Forget(SvSet::All());
  inflateAmbiguityVariances(filter.states);
  decorrelatePosClock(filter.states);
}

void resetSearchHistory(RtkFilter& filter) {
  filter.ratioSmoothing.Reset();
  filter.stability.Reset();
  filter.contrast.Reset();
}

double cyclesPerInteger(const RtkFilter& filter, Band band, SvIndex sv) {
  return filter.tuning.sbasHalfCycles && band == Band::L1 && sv.IsSbas() ? 0.5 : 1.0;
}

double fixedOffset(const RtkFilter& filter, Band band, SvIndex sv) {
  const double cycles = filter.fixedValues[band][sv] * cyclesPerInteger(filter, band, sv);
  return cycles * (kL1Frequency / filter.glonassChannels.Frequency(sv, band));
}

double commonStateFactor(const RtkFilter& filter, SvIndex sv) {
  return sv.IsGlonass() ? GlonassFrequency(Band::L1, 0) / filter.glonassChannels.Frequency(sv, Band::L1) : 1;
}

double channelBias(const RtkFilter& filter, Band band, SvIndex sv) {
  return filter.gloChannelBiases[band].Bias(filter.glonassChannels.Channel(sv));
}

void refloatFixedAmbiguities(RtkFilter& filter, const PerBand<SvSet>& satellites) {
  for (const Band band : kBands) {
    for (const SvIndex sv : satellites[band] & filter.fixed[band]) refloatAmbiguity(filter, band, sv);
  }
  syncCommonAmbiguityStates(filter.states, filter.fixed);
}

void dropAmbiguity(RtkFilter& filter, Band band, SvIndex sv) {
  removeAmbiguityState(filter.states, band, sv);
  filter.fixed[band].Reset(sv);
}

void expireStates(RtkFilter& filter, SvSet satellites) {
  for (const Band band : kBands) filter.ambiguityAges[band].Expire(satellites);
  filter.ionoAges.Expire(satellites);
}

SvSet updateSvs(const RtkFilter& filter, WeekMs time) {
  SvSet used;
  for (const Band band : kBands) {
    used |= filter.codeBlocks[band].SatellitesAt(time) | filter.carrierBlocks[band].SatellitesAt(time);
  }
  return used;
}

double baselineLengthSquared(const RtkFilter& filter) {
  return SquaredNorm(readBaselineStates(filter.states)) +
         Square(filter.tuning.extraBaselineLength) * kL1CyclesPerMetreSquared;
}

double ionosphereVariance(const RtkFilter& filter, SvIndex sv, double lengthSquared) {
  const double variance = Square(filter.scales.covarScale[sv] * filter.tuning.ionoPpmFactor * kPpm) * lengthSquared;
  return filter.tuning.ppmByElevation ? variance / filter.scales.ionoWeight[sv] : variance;
}

double ionoStateVariance(const RtkFilter& filter, SvIndex sv, double lengthSquared) {
  constexpr double kFloor = Square(0.001) * kL1CyclesPerMetreSquared;
  return ionosphereVariance(filter, sv, lengthSquared) + kFloor;
}

void removeIonoStates(RtkFilter& filter, SvSet satellites) {
  for (const SvIndex sv : satellites) removeIonoState(filter.states, sv);
  filter.fixAges.Forget(~filter.states.layout.ionoStates);
}

void updateTropoScale(RtkFilter& filter, double lengthKm, double heightDifference) {
  constexpr double kLargestTerm = 0.2;  // Metres.
  FilterTuning& tuning = filter.tuning;
  if (tuning.tropoLengthPpm < 0 || tuning.tropoAltitudePpm < 0) return;
  if (tuning.tropoLengthPpm == 0 && tuning.tropoAltitudePpm == 0) return;

  const double byLength = lengthKm * 1000 * kPpm * tuning.tropoLengthPpm;
  const double byHeight = heightDifference * kPpm * tuning.tropoAltitudePpm;
  filter.log.Print("TropoLen: %.6f  Alt: %.6f\n", byLength, byHeight);
  tuning.troposphereSigma = (std::min(byLength, kLargestTerm) + std::min(byHeight, kLargestTerm)) * kL1CyclesPerMetre;
}

}  // namespace plotvista::engine
