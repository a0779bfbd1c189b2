#include "engine/host/rtk_loop/rover_preparation.h"

#include "base/angles.h"

namespace plotvista::engine {
namespace {

/// Stands for a polarity of 0, which as a carrier status would mean "not usable".
constexpr std::uint8_t kUnknownPolarityStatus = 5;

const RawSignal& CarrierSource(const RoverSatMeasurement& measured, Band band) {
  return band == Band::L1 ? measured.ca : measured.l2p;
}

std::optional<double> AnyTravelTime(const RoverSatMeasurement& measured) {
  for (const RawSignal* signal : {&measured.ca, &measured.l1p, &measured.l2p}) {
    if (signal->travelTime != 0) return signal->travelTime;
  }
  return std::nullopt;
}

}  // namespace

void RoverPreparation::PrepareRoverEpoch(const RoverRawEpoch& raw, const BaseEpoch& base, RoverEpoch& rover) {
  rover.time = ToWeekMs(raw.time.seconds);
  rover.satellites.Clear();
  rover.sets = {};
  for (const RoverSatMeasurement& measured : raw.satellites) {
    if (!IsWanted(measured)) continue;
    if (measured.number.IsGlonass()) {
      channels_.SetChannel(ToSvIndex(measured.number), ephemerides_.GetGloChannel(measured.number));
    }
    if (CodeSource(measured, Band::L1).travelTime == 0) continue;
    if (const auto state = StateLikeBase(measured, raw.time, base)) AddSatellite(measured, *state, rover);
  }
}

bool RoverPreparation::IsWanted(const RoverSatMeasurement& measured) const {
  if (measured.number.IsGlonass() && !configuration_.main.useGlonass) return false;
  if (measured.number.IsSbas() && !configuration_.main.useSbas) return false;
  return !measured.state.position.IsZero();
}

/// Orbit and clock errors only cancel between two stations that use the same ephemeris.
std::optional<SatelliteState> RoverPreparation::StateLikeBase(const RoverSatMeasurement& measured, GpsTime time,
                                                              const BaseEpoch& base) const {
  const SvIndex sv = ToSvIndex(measured.number);
  const int issue = base.satellites.Has(sv) ? base.satellites[sv].issue : kNoIssue;
  if (issue < 0 || issue == measured.state.issue) return measured.state;
  const std::optional<double> travelTime = AnyTravelTime(measured);
  return travelTime ? ephemerides_.ComputeSatellite(measured.number, time.Minus(*travelTime), issue) : std::nullopt;
}

void RoverPreparation::AddSatellite(const RoverSatMeasurement& measured, const SatelliteState& state,
                                    RoverEpoch& rover) const {
  const SvIndex sv = ToSvIndex(measured.number);
  const bool added = rover.satellites.Add(
      {.sv = sv,
       .signal = {ConvertSignal(measured, state, Band::L1), ConvertSignal(measured, state, Band::L2)},
       .azimuth = ToRadians(measured.azimuthDegrees),
       .elevation = ToRadians(measured.elevationDegrees),
       .satPosition = state.position});
  if (!added) return;
  for (const Band band : kBands) {
    rover.sets.code[band].Set(sv, CodeSource(measured, band).travelTime != 0);
    rover.sets.carrier[band].Set(sv, CarrierSource(measured, band).carrierPhase != 0);
  }
}

RoverSignal RoverPreparation::ConvertSignal(const RoverSatMeasurement& measured, const SatelliteState& state,
                                            Band band) const {
  const RawSignal& code = CodeSource(measured, band);
  const RawSignal& carrier = CarrierSource(measured, band);
  RoverSignal signal{.codeCorrection = code.smoothingCorrection,
                     .lockCount = code.smoothingCount,
                     .snr = code.snr,
                     .slipCount = measured.slipCount[band],
                     .warnCount = measured.warnCount[band],
                     .flags = carrier.warnings};
  if (configuration_.extra.IsSet(Extra::LockIndicatorMode)) {
    signal.carrierStatus = carrier.polarity != 0 ? carrier.polarity : kUnknownPolarityStatus;
  }

  const double clock = state.clockOffset * kSpeedOfLight;
  // With a base station the group delay cancels.
  const double l1Delay = configuration_.ppTst.roverOnly ? state.groupDelay * kSpeedOfLight : 0;
  const double delay = band == Band::L1 ? l1Delay : l1Delay * kGpsBandRatioSquared;
  if (code.travelTime != 0) signal.code = code.travelTime * kSpeedOfLight + clock - delay;
  if (carrier.carrierPhase != 0) {
    signal.carrier = carrier.carrierPhase + clock * channels_.CyclesPerMetre(ToSvIndex(measured.number), band) -
                     delay * GpsFrequency(band) / kSpeedOfLight;
  }
  return signal;
}

const RawSignal& RoverPreparation::CodeSource(const RoverSatMeasurement& measured, Band band) const {
  if (band == Band::L2) return measured.l2p;
  return configuration_.dataIn.useP1Slot ? measured.l1p : measured.ca;
}

}  // namespace plotvista::engine
