#include "engine/rtk/observe/preparation.h"

#include "base/angles.h"

namespace plotvista::engine {
namespace {

struct SlantDelay {
  double modelled = 0;  ///< What is added to the range.
  double wet = 0;
  double wetMapping = 0;
};

SlantDelay slantDelay(const Vector3& satellite, const Vector3& receiver, double range, const DryWet& zenith,
                      const TroposphereModel& model) {
  const DryWet mapping = ChaoMappedTropo(satellite, receiver, range, model.cutoffs);
  const double wet = mapping.wet * zenith.wet;
  return {mapping.dry * zenith.dry + (model.wetCompensation ? wet : 0), wet, mapping.wet};
}

}  // namespace

void subtractCodeCorrections(RoverEpoch& rover) {
  for (const Band band : kBands) {
    for (const SvIndex sv : rover.sets.code[band]) {
      RoverSignal& signal = rover.satellites[sv].signal[band];
      signal.code -= signal.codeCorrection;
    }
  }
}

void applySnrMask(RoverEpoch& rover, int mask) {
  for (const Band band : kBands) {
    bool reported = false;
    SvSet weak;
    for (const SvIndex sv : rover.sets.code[band] | rover.sets.carrier[band]) {
      const int snr = rover.satellites[sv].signal[band].snr;
      reported |= snr != 0;
      weak.Set(sv, snr < mask);
    }
    if (!reported) continue;
    rover.sets.code[band] -= weak;
    rover.sets.carrier[band] -= weak;
  }
}

void applyElevationMask(RoverEpoch& rover, int maskDegrees) {
  for (const RoverSatellite& satellite : rover.satellites) {
    if (satellite.elevation < ToRadians(maskDegrees)) rover.sets.Remove({satellite.sv});
  }
}

void computeRanges(RoverEpoch& rover, const Vector3& receiver) {
  for (const SvIndex sv : rover.sets.code.l1) {
    RoverSatellite& satellite = rover.satellites[sv];
    const Vector3 path = receiver - satellite.satPosition;
    satellite.range = Norm(path);
    satellite.lineOfSight = path / satellite.range;
  }
}

void addSagnacTerm(RoverEpoch& rover, const Vector3& receiver) {
  for (const SvIndex sv : rover.sets.code.l1) {
    RoverSatellite& satellite = rover.satellites[sv];
    satellite.range += SagnacTerm(satellite.satPosition, receiver);
  }
}

void roverTroposphere(BaseRoverTable& table, RoverEpoch& rover, const LocalFrame& frame,
                      const TroposphereModel& model) {
  table.expireSvTimeSets(rover.time);
  const DryWet zenith = StandardZenithDelays(frame.position);
  for (const SvIndex sv : rover.sets.code.l1) {
    RoverSatellite& satellite = rover.satellites[sv];
    const SlantDelay delay = slantDelay(satellite.satPosition, frame.origin, satellite.range, zenith, model);
    satellite.range += delay.modelled;
    satellite.wetMapping = delay.wetMapping;
    satellite.wetTropo = delay.wet;
    table.rover.Store(sv, rover.time, delay.modelled);
  }
}

void baseTroposphere(BaseRoverTable& table, BaseEpoch& base, const RoverEpoch& rover, const Vector3& basePosition,
                     const DryWet& zenith, const TroposphereModel& model) {
  const SvSet shared = rover.sets.code.l1 & base.satellites.Present();
  for (const SvIndex sv : shared) {
    const Vector3& position = rover.satellites[sv].satPosition;
    const SlantDelay delay = slantDelay(position, basePosition, Distance(position, basePosition), zenith, model);
    base.satellites[sv].geometry += delay.modelled;
    base.satellites[sv].wetTropo = delay.wet;
    table.base.Store(sv, rover.time, delay.modelled);
  }
}

void applyAntennaCorrections(RoverEpoch& rover, const std::optional<AntennaInfoRecord>& roverAntennaInfo,
                             const std::optional<AntennaInfoRecord>& baseAntennaInfo, const GlonassChannels& channels) {
  if (!roverAntennaInfo && !baseAntennaInfo) return;
  for (RoverSatellite& satellite : rover.satellites) {
    const double elevation = ToDegrees(satellite.elevation);
    const double azimuth = ToDegrees(satellite.azimuth);
    for (const Band band : kBands) {
      const double metres = AntennaPhaseCenterCorrection(roverAntennaInfo, band, elevation, azimuth) -
                            AntennaPhaseCenterCorrection(baseAntennaInfo, band, elevation, azimuth);
      satellite.signal[band].code += metres;
      satellite.signal[band].carrier += metres * channels.CyclesPerMetre(satellite.sv, band);
    }
  }
}

void differenceCode1AndGeometry(RoverEpoch& rover, const BaseEpoch& base) {
  const SvSet shared = rover.sets.code.l1 & base.satellites.Present();
  for (const SvIndex sv : shared) {
    RoverSatellite& satellite = rover.satellites[sv];
    const BaseSatellite& atBase = base.satellites[sv];
    if (base.sets.code.l1.Test(sv)) satellite.signal.l1.code -= atBase.signal.l1.code;
    satellite.range -= atBase.geometry;
    satellite.wetTropo -= atBase.wetTropo;
  }
}

void differenceCode2(RoverEpoch& rover, const BaseEpoch& base, SvSet satellites) {
  for (const SvIndex sv : satellites) rover.satellites[sv].signal.l2.code -= base.satellites[sv].signal.l2.code;
}

void differenceCarrier(RoverEpoch& rover, const BaseEpoch& base, Band band, SvSet satellites,
                       const GlonassChannels& channels) {
  for (const SvIndex sv : satellites) {
    double& carrier = rover.satellites[sv].signal[band].carrier;
    carrier -= base.satellites[sv].signal[band].carrier;
    if (sv.IsGlonass()) carrier *= kL1Frequency / channels.Frequency(sv, Band::L1);
  }
  rover.sets.carrier[band] = satellites;
}

double zenithKlobucharDelay(const KlobucharParams& parameters, WeekMs time, const Llh& position) {
  return KlobucharDelay(parameters, ToSeconds(time), position.latitude, position.longitude, kHalfPi, 0);
}

}  // namespace plotvista::engine
