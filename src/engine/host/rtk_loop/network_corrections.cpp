#include "engine/host/rtk_loop/network_corrections.h"

namespace plotvista::engine {
namespace {

constexpr int kOldestCorrectionMs = 16000;
constexpr double kOldestElevationSeconds = 60;
constexpr int kFewestNetworkSatellites = 5;

void Begin(NetworkCorrectionBlock& block, NetworkKind kind) {
  block.kind = kind;
  block.allSet = block.ionoSet = block.geoSet = {};
}

void Add(NetworkCorrectionBlock& block, SvIndex sv, const NetworkCorrection& correction) {
  block.allSet.Set(sv);
  block.ionoSet.Set(sv, correction.ionospheric.has_value());
  block.geoSet.Set(sv, correction.geometric.has_value());
  block.iono[sv] = correction.ionospheric.value_or(0);
  block.geo[sv] = correction.geometric.value_or(0);
}

void AttachMasterAuxiliary(RtkEpoch& pair, const NetworkRtkStore& network) {
  const bool useIono = network.IonoCorrectionAge(pair.rover.time) < kOldestCorrectionMs;
  const bool useGeometric = network.GeometricCorrectionAge(pair.rover.time) < kOldestCorrectionMs;
  Begin(pair.network, useIono || useGeometric ? NetworkKind::Mac : NetworkKind::None);
  for (const SvIndex sv : pair.base.satellites.Present() & pair.rover.sets.code.l1 & kGpsSatellites) {
    const bool covered =
        (useIono && network.HasIonoCorrection(sv)) || (useGeometric && network.HasGeometricCorrection(sv));
    if (!covered) continue;
    NetworkCorrection correction = network.ApplyToSatellite(sv);
    if (!useIono) correction.ionospheric.reset();
    if (!useGeometric) correction.geometric.reset();
    Add(pair.network, sv, correction);
  }
}

bool IsFresh(const IonoModel& area, double now) {
  return area.CorrectionsAge(now) < ToSeconds(WeekMs{kOldestCorrectionMs}) &&
         area.EpochAge(now) < kOldestElevationSeconds;
}

void AttachArea(RtkEpoch& pair, const IonoModel& area) {
  Begin(pair.network, NetworkKind::Fkp);
  for (const BaseSatellite& satellite : pair.base.satellites) {
    const SvIndex sv = satellite.sv;
    if (area.HasSvElevation(sv) && area.HasSvData(sv)) {
      Add(pair.network, sv, area.ComputeCorrection(sv, satellite.issue));
    }
  }
}

}  // namespace

void AttachNetworkCorrections(RtkEpoch& pair, const NetworkRtkStore& network, const IonoModel& area, EngineLog log) {
  AttachMasterAuxiliary(pair, network);
  if (pair.network.allSet.Count() >= kFewestNetworkSatellites || !IsFresh(area, ToSeconds(pair.rover.time))) return;
  log.Print("Process fkp.....\n");
  AttachArea(pair, area);
}

}  // namespace plotvista::engine
