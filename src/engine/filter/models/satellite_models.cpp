#include "engine/filter/models/satellite_models.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

bool IsUsable(const RoverSatMeasurement& satellite, const KfpMasks& masks) {
  return satellite.number.IsGps() && satellite.elevationDegrees >= masks.kfpElevationMask &&
         satellite.ca.snr >= masks.kfpSnrMask && satellite.ca.travelTime != 0 && !satellite.state.position.IsZero();
}

/// 0 unless both delays were modelled.
double Growth(double before, double now) { return before != 0 && now != 0 ? now - before : 0; }

}  // namespace

int CountUsableSatellites(const RoverRawEpoch& epoch, const KfpMasks& masks) {
  return static_cast<int>(std::ranges::count_if(
      epoch.satellites, [&](const RoverSatMeasurement& satellite) { return IsUsable(satellite, masks); }));
}

ReceiverSky::ReceiverSky(const AtmosphereModels& models, const Vector3& receiver, double secondsOfWeek)
    : models_(models), secondsOfWeek_(secondsOfWeek) {
  frame_.SetOrigin(receiver);
  zenith_ = StandardZenithDelays(frame_.position);
}

AzimuthElevation ReceiverSky::DirectionOf(const Vector3& satellite) const {
  return computeAzimuthElevation(frame_.rotation, frame_.origin, satellite);
}

SlantDelays ReceiverSky::DelaysOf(const Vector3& satellite) const {
  return {.ionosphere = KlobucharSlantDelay(DirectionOf(satellite)), .troposphere = KfpTroposphere(satellite)};
}

double ReceiverSky::KfpTroposphere(const Vector3& satellite) const {
  const DryWet mapping = ChaoMappedTropo(satellite, frame_.origin, Distance(satellite, frame_.origin), models_.cutoffs);
  return zenith_.dry * mapping.dry + zenith_.wet * mapping.wet;
}

double ReceiverSky::KlobucharSlantDelay(AzimuthElevation direction) const {
  const double obliquity = KlobucharObliquity(direction.elevation);
  return obliquity * KlobucharDelay(models_.klobuchar, secondsOfWeek_, frame_.position.latitude,
                                    frame_.position.longitude, direction.elevation, direction.azimuth);
}

KfpSvTable KfpSatelliteModels(const RoverRawEpoch& epoch, const Vector3& receiver, const KfpMasks& masks,
                              const AtmosphereModels& models) {
  KfpSvTable table{.time = epoch.time, .receiver = receiver};
  const ReceiverSky sky(models, receiver, epoch.time.seconds);
  for (const RoverSatMeasurement& satellite : epoch.satellites) {
    if (!IsUsable(satellite, masks) || table.Find(satellite.number)) continue;
    KfpSvRecord record{.number = satellite.number,
                       .signal = satellite.ca,
                       .reportedElevationDegrees = satellite.elevationDegrees,
                       .direction = sky.DirectionOf(satellite.state.position),
                       .delays = sky.DelaysOf(satellite.state.position)};
    table.SetOrbit(record, satellite.state);
    record.UseModels();
    table.records.push_back(record);
  }
  return table;
}

void DeriveDelayRates(KfpSvTable& table, const KfpSvTable& previous, bool sameKlobuchar) {
  const double interval = FoldIntoHalfWeek(table.time.seconds - previous.time.seconds);
  if (interval <= 0) return;
  for (KfpSvRecord& record : table.records) {
    const KfpSvRecord* last = previous.Find(record.number);
    if (!last) continue;
    const double ionosphere = sameKlobuchar ? Growth(last->delays.ionosphere, record.delays.ionosphere) : 0;
    record.delayRate = (Growth(last->delays.troposphere, record.delays.troposphere) - ionosphere) / interval;
  }
}

void LogCorrections(const KfpSvTable& table, EngineLog log) {
  if (!log.Enabled()) return;
  log.Print("\n");
  for (const KfpSvRecord& record : table.records) {
    using enum KfpCorrection;
    const auto mark = [&](KfpCorrection flag, const char* text, const char* otherwise = "") {
      return record.flags.Has(flag) ? text : otherwise;
    };
    log.Print("%02d -> I: %9.4f  T: %9.4f     C: %9.4f  D: %9.4f%s", record.number.Value(), record.delays.ionosphere,
              record.delays.troposphere, record.correction, record.delayRate, mark(Dgps, "  DGPS"));
    if (record.flags.HasAny(kAllSbasCorrections)) {
      log.Print("  sbas%s%s%s", mark(SbasIonosphere, " I", "  "), mark(SbasFast, " F", "  "),
                mark(SbasLongTerm, " L", "  "));
    }
    log.Print("%s%s\n", mark(Klobuchar, "  Klobuchar"), mark(Troposphere, "  (+Tropo)"));
  }
}

}  // namespace plotvista::engine
