#include "engine/streams/intake/epoch_reduction.h"

#include <cmath>

#include "base/angles.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {
namespace {

void Drop(BaseEpoch& epoch, SvIndex sv) {
  epoch.satellites.Remove(sv);
  epoch.sets.Remove({sv});
}

void AddToRanges(BaseEpoch& epoch, SvIndex sv, double metres) {
  BaseSignal& signal = epoch.satellites[sv].signal.l1;
  signal.code += metres;
  if (epoch.sets.carrier.l1.Test(sv)) signal.carrier += metres * kL1CyclesPerMetre;
}

}  // namespace

void EpochReduction::RestoreMilliseconds(BaseEpoch& epoch) const {
  for (const SvIndex sv : epoch.sets.code.l1) {
    if (const auto state = StateOrDrop(epoch, sv)) {
      const double missing = ExpectedRange(*state) - epoch.satellites[sv].signal.l1.code;
      AddToRanges(epoch, sv, std::round(missing / kMetresPerMillisecond) * kMetresPerMillisecond);
    }
  }
}

void EpochReduction::SubtractRanges(BaseEpoch& epoch) const {
  for (const SvIndex sv : epoch.satellites.Present() - epoch.sets.code.l1) Drop(epoch, sv);
  for (const SvIndex sv : epoch.sets.code.l1) {
    if (const auto state = StateOrDrop(epoch, sv)) {
      epoch.satellites[sv].issue = state->issue;
      AddToRanges(epoch, sv, -ExpectedRange(*state));
    } else {
      log_.EngineLogRtcm("\n\tError CSC Sv = %d, Time = %u\n", sv.Value(), epoch.time);
    }
  }
}

/// The reduced code no longer tells the travel time, which makes no difference to an elevation.
void EpochReduction::ApplyAntennaCalibration(BaseEpoch& epoch, const AntennaCalibration& antenna) const {
  if (!antenna.IsSet()) return;
  LocalFrame frame;
  frame.SetOrigin(station_);
  for (const SvIndex sv : epoch.sets.code.l1) {
    const auto state = StateOrDrop(epoch, sv);
    if (!state || !epoch.sets.carrier.l1.Test(sv)) continue;
    const double elevation = computeAzimuthElevation(frame.rotation, station_, state->position).elevation;
    epoch.satellites[sv].signal.l1.carrier += antenna.PhaseCorrection(ToDegrees(elevation)) * kL1CyclesPerMetre;
  }
}

std::optional<SatelliteState> EpochReduction::StateOrDrop(BaseEpoch& epoch, SvIndex sv) const {
  const GpsTime transmitTime = time_.Minus(epoch.satellites[sv].signal.l1.code / kSpeedOfLight);
  const std::optional<SatelliteState> state = ephemerides_.ComputeSatellite(ToSvNumber(sv), transmitTime);
  if (!state) Drop(epoch, sv);
  return state;
}

double EpochReduction::ExpectedRange(const SatelliteState& state) const {
  return Distance(state.position, station_) + SagnacTerm(state.position, station_) - kSpeedOfLight * state.clockOffset;
}

DgpsCorrectionSet buildType1aRecord(const BaseEpoch& epoch, GpsTime time, int stationId) {
  DgpsCorrectionSet set{.time = time, .stationId = stationId, .basePosition = epoch.stationPosition};
  const SvSet withCode = epoch.sets.code.l1 & kGpsSatellites;
  for (const SvIndex sv : withCode) {
    const BaseSatellite& satellite = epoch.satellites[sv];
    set.corrections.push_back({ToSvNumber(sv), -satellite.signal.l1.code, satellite.issue});
  }
  return set;
}

}  // namespace plotvista::engine
