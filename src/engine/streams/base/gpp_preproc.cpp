#include "engine/streams/base/gpp_preproc.h"

#include <algorithm>
#include <array>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr int kMaxGapMs = 60000;
constexpr double kMaxCarrierMinusCodeJump = 100;  // m

double L1Wavelength(SvNumber number) {
  if (!number.IsGlonass()) return kL1Wavelength;
  // By slot. They only serve to tell a GLONASS satellite's arcs apart, as none is ever sent.
  constexpr std::array<int, kSatellitesPerSystem> kChannels{7, 1, 12, 6, 7, 1,  4, 6,  0, 0,  0, 0,
                                                            0, 0, 0,  0, 5, 10, 3, 11, 5, 10, 3, 2};
  return kSpeedOfLight / GlonassFrequency(Band::L1, kChannels[number.Offset()]);
}

}  // namespace

GppEpoch GppPreproc::Preproc(const RoverRawEpoch& record) {
  GppEpoch epoch{.time = record.time.seconds, .position = record.position};
  for (const RoverSatMeasurement& measured : record.satellites) {
    const Arc& arc = FollowArc(measured, ToWeekMs(epoch.time));
    GppSatellite satellite{.number = measured.number, .elevationDegrees = measured.elevationDegrees};
    if (const std::optional<SatelliteState> state = StateOf(measured, record.time)) {
      satellite.state = *state;
      satellite.observables.l1 = {.travelTime = measured.ca.travelTime,
                                  .rangeCorrection = measured.ca.smoothingCorrection,
                                  .carrierPhase = measured.ca.carrierPhase,
                                  .snr = measured.ca.snr,
                                  .lockMs = arc.lockMs,
                                  .resetCount = arc.resetCount};
    }
    epoch.satellites.push_back(satellite);
  }
  log_.EngineLogRtcm("GppPreproc::Preproc -> End with %f(%zu)\n", epoch.time, epoch.satellites.size());
  return epoch;
}

const GppPreproc::Arc& GppPreproc::FollowArc(const RoverSatMeasurement& satellite, WeekMs time) {
  Arc& arc = arcs_[ToSvIndex(satellite.number)];
  const RawSignal& signal = satellite.ca;
  const double wavelength = L1Wavelength(satellite.number);
  const double code = signal.travelTime * kSpeedOfLight - signal.smoothingCorrection;
  const double lead = signal.carrierPhase * wavelength - code;
  const int gapMs = DifferenceMs(time, arc.lastTime);

  if (ArcIsBroken(arc, satellite, gapMs, lead - arc.wholeCycles)) {
    ++arc.resetCount;
    arc.lockMs = 0;
    arc.wholeCycles = std::round(lead / wavelength) * wavelength;
  } else {
    arc.lockMs += std::max(gapMs, 0);
  }
  arc.carrierMinusCode = lead - arc.wholeCycles;
  arc.smoothingCount = signal.smoothingCount;
  arc.lastTime = time;
  return arc;
}

bool GppPreproc::ArcIsBroken(const Arc& arc, const RoverSatMeasurement& satellite, int gapMs,
                             double carrierMinusCode) const {
  const int number = satellite.number.Value();
  const RawSignal& signal = satellite.ca;
  if (arc.resetCount == 0) {
    log_.EngineLogRtcm("GppPreproc::Preproc -> Sat %d iNumWaveLength %d\n", number, -1);
  } else if (gapMs > kMaxGapMs) {
    log_.EngineLogRtcm("GppPreproc::Preproc -> Sat %d DeltaTime %d\n", number, gapMs);
  } else if (signal.warnings.LossOfLock()) {
    log_.EngineLogRtcm("GppPreproc::Preproc -> Sat %d Loss Of Lock\n", number);
  } else if (signal.smoothingCount < arc.smoothingCount) {
    log_.EngineLogRtcm("GppPreproc::Preproc -> Sat %d SmCountOrig Prev %d New %d\n", number, arc.smoothingCount,
                       signal.smoothingCount);
  } else if (!(std::abs(carrierMinusCode - arc.carrierMinusCode) <= kMaxCarrierMinusCodeJump)) {
    log_.EngineLogRtcm("GppPreproc::Preproc -> Sat %d RangeMinusPhase Prev %.0f New %.0f\n", number,
                       arc.carrierMinusCode, carrierMinusCode);
  } else {
    return false;
  }
  return true;
}

std::optional<SatelliteState> GppPreproc::StateOf(const RoverSatMeasurement& satellite, GpsTime time) const {
  if (!satellite.state.position.IsZero()) return satellite.state;
  const GpsTime transmitTime = time.Minus(satellite.ca.travelTime);
  const std::optional<SatelliteState> state = ephemerides_.ComputeSatellite(satellite.number, transmitTime);
  if (!state) {
    log_.EngineLogRtcm("GppPreproc::Preproc -> Error CSC %02d on %d:%f\n", satellite.number.Value(), transmitTime.week,
                       transmitTime.seconds);
  }
  return state;
}

}  // namespace plotvista::engine
