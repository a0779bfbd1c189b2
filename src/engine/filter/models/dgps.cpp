#include "engine/filter/models/dgps.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

/// A correction only holds for the ephemeris with which the station made it.
bool MatchIssue(const KfpSvTable& table, KfpSvRecord& record, int issue, const EphemerisContainer& ephemerides,
                EngineLog log) {
  if (issue == record.state.issue) return true;
  log.Print("Correct Iod[%d] %d -> %d\n", record.number.Value(), record.state.issue, issue);
  const auto state = ephemerides.ComputeSatellite(record.number, table.TransmitTime(record), issue);
  if (!state) return false;
  log.Print("Ok\n");
  table.SetOrbit(record, *state);
  return true;
}

/// What the station measured beyond the models.
struct Residuals {
  int count = 0;
  double sum = 0;
  double squares = 0;

  void Add(double residual) {
    ++count;
    sum += residual;
    squares += Square(residual);
  }
  double Mean() const { return sum / count; }
  double Variance() const { return std::abs(squares / count - Square(Mean())); }
};

}  // namespace

bool KfpDgps(KfpSvTable& table, const DgpsSelection& selection, const EphemerisContainer& ephemerides,
             const AtmosphereModels& models, EngineLog log) {
  const auto correctionOf = [&](const KfpSvRecord& record) { return selection.Find(record.number); };
  if (std::ranges::count_if(table.records, correctionOf) < kMinCorrectedSatellites) return false;

  const ReceiverSky baseSky(models, selection.basePosition.value_or(table.receiver), table.time.seconds);
  Residuals residuals;
  for (KfpSvRecord& record : table.records) {
    const DgpsCorrection* correction = correctionOf(record);
    if (!correction || !MatchIssue(table, record, correction->issue, ephemerides, log)) continue;
    const double groupDelay = selection.containsGroupDelay ? record.state.groupDelay * kSpeedOfLight : 0;
    const double residual = -correction->metres - groupDelay - baseSky.DelaysOf(record.state.position).Total();
    record.correction = residual + record.delays.Total();
    record.flags = KfpCorrection::Dgps;
    residuals.Add(residual);
  }
  if (residuals.count == 0) return false;
  table.dgpsVariance = residuals.Variance();
  log.Print("mean2: %.3f\n", std::sqrt(table.dgpsVariance));

  if (residuals.count < kMinCorrectedSatellites) {
    for (KfpSvRecord& record : table.records) record.UseModels();
    return false;
  }
  for (KfpSvRecord& record : table.records) {
    if (!record.flags.Has(KfpCorrection::Dgps)) record.correction += residuals.Mean();
  }
  table.station = selection.stationId;
  table.age = selection.age;
  return true;
}

}  // namespace plotvista::engine
