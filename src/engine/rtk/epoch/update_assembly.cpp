#include "engine/rtk/epoch/update_assembly.h"

#include "engine/rtk/observe/weights.h"
#include "engine/rtk/update/design_rows.h"
#include "engine/rtk/update/measurement_update.h"

namespace plotvista::engine {
namespace {

// Values of `SuppSettings::carrierCombination`.
constexpr int kPresetDecorrelation = 1;
constexpr int kComputedDecorrelation = 2;

/// The errors that a satellite's two carriers share, L1 cycles^2.
struct SharedVariances {
  double ionosphere = 0;  ///< As L1 sees it.
  double geometric = 0;   ///< Orbit and troposphere.
};

/// Of a combination of both bands, which holds only a share of the range.
void scaleCoefficients(Observation& observation, double share) {
  observation.lineOfSight *= share;
  observation.clock *= share;
  observation.tropoMapping *= share;
}

/// The four batches of one epoch. Each must be built just before its update, since the one before moves the clock term.
class UpdateAssembly {
 public:
  UpdateAssembly(RtkContext& context, EpochWork& work)
      : context_(context),
        filter_(context.rtkFilter),
        main_(context.workingSettings.main),
        supp_(context.workingSettings.supp),
        work_(work),
        sets_(work.sets),
        weights_(buildWeightConfig(context.workingSettings)),
        factors_(adaptiveNoiseFactors(context)) {}

  bool Run() {
    DifferenceCodes();
    RemoveChannelBiases();
    const bool codeDue = IsOnPeriod(work_.time, main_.codeDecimation);
    if (main_.useL1Code && codeDue && !UpdateCode(Band::L1)) return false;
    if (main_.useL1Carrier && !UpdateCarrierL1()) return false;
    if (main_.useL2Code && codeDue && !UpdateCode(Band::L2)) return false;
    return !main_.useL2Carrier || UpdateCarrierL2();
  }

 private:
  void DifferenceCodes() {
    differenceCode1AndGeometry(work_.rover, work_.base);
    differenceCode2(work_.rover, work_.base, sets_.code.l2);
  }

  void RemoveChannelBiases() {
    for (const Band band : kBands) {
      for (const SvIndex sv : sets_.carrier[band] & kGlonassSatellites) {
        work_.rover.satellites[sv].signal[band].carrier -= channelBias(filter_, band, sv);
      }
    }
  }

  void DifferenceCarriers(Band band) {
    differenceCarrier(work_.rover, work_.base, band, sets_.carrier[band], filter_.glonassChannels);
  }

  /// Only a satellite with an L1 code has a modelled range.
  template <typename Build>
  ObservationBatch Batch(SvSet satellites, Build build) const {
    ObservationBatch batch{.time = work_.time};
    const SvSet modelled = satellites & work_.rover.sets.code.l1;
    for (const SvIndex sv : modelled) {
      const RoverSatellite& satellite = work_.rover.satellites[sv];
      Observation observation{.sv = sv, .lineOfSight = satellite.lineOfSight, .tropoMapping = satellite.wetMapping};
      build(satellite, observation);
      batch.observations.push_back(observation);
    }
    return batch;
  }

  bool Finish(const UpdateResult& update, UpdateSummary& summary) {
    context_.baseline.clockTerm += update.clockTerm;
    summary.count = update.accepted;
    return !update.singular;
  }

  // ---- Observed minus modelled.

  double ModelledRange(const RoverSatellite& satellite) const { return context_.baseline.clockTerm + satellite.range; }

  /// Metres.
  double ReducedCode(const RoverSatellite& satellite, Band band) const {
    return satellite.signal[band].code - ModelledRange(satellite);
  }

  /// Cycles of the band.
  double ReducedCarrier(const RoverSatellite& satellite, Band band) const {
    const double l1Cycles = ModelledRange(satellite) * kL1CyclesPerMetre;
    return satellite.signal[band].carrier - (band == Band::L1 ? l1Cycles : l1Cycles / BandRatio(satellite.sv));
  }

  // ---- Codes.

  bool UpdateCode(Band band) {
    if (main_.ionoFreeOnly) sets_.code.l1 &= sets_.code.l2;
    ObservationBatch batch = Batch(sets_.code[band], [&](const RoverSatellite& satellite, Observation& observation) {
      observation.value = ReducedCode(satellite, band);
      observation.variance = CodeVariance(satellite, band, band);
      if (main_.ionoFreeOnly) MakeCodeIonoFree(satellite, observation);
      RemoveCodeBias(band, observation);
    });
    batch.varianceScale = factors_.code[band];
    return Finish((band == Band::L1 ? updateCodeCA : updateCodeP)(filter_, batch), work_.solutionBlock.code[band]);
  }

  /// A code that the receiver doubts is logged under the band of the `update`: 's' suspect, 'b' bad.
  double CodeVariance(const RoverSatellite& satellite, Band band, Band update) const {
    const auto [variance, quality] = codeVariance(weights_, satellite, band);
    if (quality != 0) {
      context_.log.Print("code%d#%d: %c\n", BandNumber(update), satellite.sv.DisplayNumber(), quality == 1 ? 's' : 'b');
    }
    return variance;
  }

  void MakeCodeIonoFree(const RoverSatellite& satellite, Observation& observation) const {
    const double l2Share = 1 / Square(BandRatio(satellite.sv));
    scaleCoefficients(observation, 1 - l2Share);
    observation.value -= l2Share * ReducedCode(satellite, Band::L2);
    observation.variance += Square(l2Share) * CodeVariance(satellite, Band::L2, Band::L1);
  }

  void RemoveCodeBias(Band band, Observation& observation) const {
    const SvIndex sv = observation.sv;
    CodeCorrection bias;
    if (sv.IsSbas() && band == Band::L1) bias = context_.sbasCalibrator.GetCorrection(sv);
    if (sv.IsGlonass()) bias = context_.gloCalibrators[band].GetCorrection(sv, filter_.glonassChannels);
    observation.value -= bias.correction;
    observation.variance += bias.variance * kL1CyclesPerMetreSquared;
  }

  // ---- Carriers.

  double CarrierVariance(const RoverSatellite& satellite, Band band) const {
    return flaggedCarrierVariance(weights_, satellite, band, work_.warnings[band], work_.slipWarnings[band]);
  }

  SharedVariances Shared(const RoverSatellite& satellite) const {
    const double cyclesPerPpm = context_.ModelLength() * kPpm * kL1CyclesPerMetre;
    double ionosphere = supp_.decorrIonospherePpm * cyclesPerPpm;
    if (supp_.decorrWeightIonoByElevation) ionosphere /= filter_.scales.ionoWeight[satellite.sv];
    return {Square(ionosphere),
            Square(supp_.decorrTroposphereSigma * satellite.wetTropo) + Square(supp_.decorrOrbitPpm * cyclesPerPpm)};
  }

  /// Raises the variance of a satellite that the network left out, and takes out a fixed integer.
  void CompleteCarrier(Band band, Observation& observation) const {
    if (filter_.scales.covarScale[observation.sv] > 1) observation.variance *= supp_.covarianceScaleWithoutFkp;
    observation.value -= fixedPart(filter_, band, observation.sv);
  }

  void RememberContinuity(Band band) { rememberContinuity(context_.slipMonitor, work_.base, work_.rover, band); }

  bool UpdateCarrierL1() {
    SvSet& satellites = sets_.carrier.l1;
    if (main_.ionoFreeOnly) {
      satellites &= sets_.carrier.l2;
      DifferenceCarriers(Band::L2);
      RememberContinuity(Band::L2);
    }
    DifferenceCarriers(Band::L1);
    RememberContinuity(Band::L1);
    // A new ambiguity starts from the code.
    satellites &= ambiguitySvs(filter_, Band::L1) | work_.base.sets.code.l1;

    ObservationBatch batch = Batch(satellites, [&](auto&... arguments) { BuildCarrierL1(arguments...); });
    batch.startAmbiguities = work_.base.sets.code.l1.Any();
    batch.varianceScale = factors_.carrierL1;
    return Finish(updateCarrierL1(filter_, batch), work_.solutionBlock.carrier.l1);
  }

  void BuildCarrierL1(const RoverSatellite& satellite, Observation& observation) const {
    observation.code = ReducedCode(satellite, Band::L1);
    observation.value = ReducedCarrier(satellite, Band::L1);
    observation.variance = CarrierVariance(satellite, Band::L1);
    if (main_.ionoFreeOnly) MakeCarrierIonoFree(satellite, observation);
    if (supp_.carrierCombination == kPresetDecorrelation || supp_.carrierCombination == kComputedDecorrelation) {
      const SharedVariances shared = Shared(satellite);
      observation.variance += shared.geometric + shared.ionosphere;
    }
    CompleteCarrier(Band::L1, observation);
  }

  void MakeCarrierIonoFree(const RoverSatellite& satellite, Observation& observation) const {
    const double l2Share = 1 / BandRatio(satellite.sv);
    scaleCoefficients(observation, 1 - Square(l2Share));
    observation.code -= Square(l2Share) * ReducedCode(satellite, Band::L2);
    observation.value -= l2Share * ReducedCarrier(satellite, Band::L2);
    observation.variance += Square(l2Share) * CarrierVariance(satellite, Band::L2);
  }

  SvSet CommonCodes(Band band) const { return work_.rover.sets.code[band] & work_.base.sets.code[band]; }

  bool UpdateCarrierL2() {
    DifferenceCarriers(Band::L2);
    RememberContinuity(Band::L2);
    const SvSet withCode = CommonCodes(Band::L1) | CommonCodes(Band::L2);
    SvSet& satellites = sets_.carrier.l2;
    satellites &= work_.rover.sets.code.l2 & (ambiguitySvs(filter_, Band::L2) | withCode);
    for (const SvIndex sv : satellites) {
      const PerBand<RoverSignal>& signal = work_.rover.satellites[sv].signal;
      context_.sbfFilter.sbfUpdate(sv, signal.l1.carrier - signal.l2.carrier * BandRatio(sv));
    }

    ObservationBatch batch =
        Batch(satellites & sets_.carrier.l1, [&](auto&... arguments) { BuildCombination(arguments...); });
    batch.startAmbiguities = withCode.Any();
    return Finish(updateCarrierL2(filter_, batch), work_.solutionBlock.carrier.l2);
  }

  /// L2 - alpha * L1. The computed alpha leaves it uncorrelated with the L1 carrier, which the filter has had already.
  void BuildCombination(const RoverSatellite& satellite, Observation& observation) const {
    const SvIndex sv = satellite.sv;
    const double gamma = Square(BandRatio(sv));
    const auto [ionosphere, geometric] = Shared(satellite);
    const double variance1 = CarrierVariance(satellite, Band::L1) + geometric + ionosphere;
    const double variance2 = gamma * CarrierVariance(satellite, Band::L2) + geometric + Square(gamma) * ionosphere;
    const double covariance = geometric + gamma * ionosphere;
    const double alpha =
        supp_.carrierCombination == kComputedDecorrelation ? covariance / variance1 : supp_.presetAlpha;

    for (const Band band : kBands) {
      if (CommonCodes(band).Test(sv)) observation.code = ReducedCode(satellite, band);
    }
    const double l1Carrier = ReducedCarrier(satellite, Band::L1) - fixedPart(filter_, Band::L1, sv);
    observation.l2Carrier = ReducedCarrier(satellite, Band::L2);
    observation.value = observation.l2Carrier * BandRatio(sv) - alpha * l1Carrier;
    observation.variance = Square(alpha) * variance1 + variance2 - 2 * alpha * covariance;
    observation.alpha = alpha;
    scaleCoefficients(observation, 1 - alpha);
    CompleteCarrier(Band::L2, observation);
  }

  RtkContext& context_;
  RtkFilter& filter_;
  const MainSettings& main_;
  const SuppSettings& supp_;
  EpochWork& work_;
  ObservationSets& sets_;
  const WeightConfig weights_;
  const NoiseFactors factors_;
};

}  // namespace

NoiseFactors adaptiveNoiseFactors(const RtkContext& context) {
  if (!context.workingSettings.supp.rAdaptation) return {};
  const HealthMonitor& health = context.healthStatistic;
  return {.code = {health.code.l1.Value(), health.code.l2.Value()},
          .carrierL1 = context.extra.IsSet(Extra::NoCarrierAdaptation) ? 0 : health.carrier.l1.Value()};
}

bool updateWithMeasurements(RtkContext& context, EpochWork& work) { return UpdateAssembly(context, work).Run(); }

}  // namespace plotvista::engine
