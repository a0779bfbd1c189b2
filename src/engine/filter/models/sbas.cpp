#include "engine/filter/models/sbas.h"

#include <algorithm>

#include "engine/filter/models/sbas_debug_records.h"

namespace plotvista::engine {
namespace {

constexpr double kMaxReportedAge = 999.9;  // s

SbasRequest RequestFor(const KfpSvTable& table) {
  SbasRequest request{.time = table.time, .receiver = EcefToLlh(table.receiver)};
  for (const KfpSvRecord& record : table.records) {
    request.satellites.push_back(
        {ToSvIndex(record.number), record.state.issue, record.direction, record.geometry.lineOfSight});
  }
  return request;
}

/// A long-term correction only holds for the ephemeris that it names.
bool MatchIssue(const KfpSvTable& table, KfpSvRecord& record, int issue, const EphemerisContainer& ephemerides,
                EngineLog log) {
  if (const auto state = ephemerides.ComputeSatellite(record.number, table.TransmitTime(record), issue)) {
    table.SetOrbit(record, *state);
    return true;
  }
  log.Print("SBA: Can not recompute orbit: was iod: %d newiod: %d\n", record.state.issue, issue);
  return false;
}

void KfpApplySbas(KfpSvRecord& record, const SbasCorrection& sbas) {
  record.UseModels();
  if (sbas.ionosphere) {
    record.correction = record.delays.troposphere - *sbas.ionosphere;
    record.flags.Clear(KfpCorrection::Klobuchar);
    record.flags.Set(KfpCorrection::SbasIonosphere);
  }
  if (sbas.fast || sbas.longTerm) {
    record.correction -= sbas.fast.value_or(0) + sbas.longTerm.value_or(0) + sbas.interGeoBias;
    record.flags.Set(KfpCorrection::SbasFast, sbas.fast.has_value());
    record.flags.Set(KfpCorrection::SbasLongTerm, sbas.longTerm.has_value());
  }
}

void DropWarnedOf(KfpSvTable& table, const SbasCorrections& corrections) {
  constexpr std::size_t kEnough = 5;
  for (std::size_t i = corrections.size(); i-- > 0;) {
    if (corrections[i].doNotUse && table.records.size() > kEnough) table.records.erase(table.records.begin() + i);
  }
}

}  // namespace

void KfpSbas(KfpSvTable& table, RawDataSource& source, bool useFastAndLong, EngineLog log) {
  SbasResult result = source.ComputeSbasCorrections(RequestFor(table));
  for (std::size_t i = 0; i < result.corrections.size(); ++i) {
    KfpSvRecord& record = table.records[i];
    SbasCorrection& sbas = result.corrections[i];
    if (sbas.recomputeOrbit && !MatchIssue(table, record, sbas.issue, source.Ephemerides(), log)) sbas.longTerm.reset();
    if (sbas.Any()) table.age = std::clamp(table.time - result.lastMessageTime, 0.0, kMaxReportedAge);
    if (!useFastAndLong) sbas.fast = sbas.longTerm = std::nullopt;
    KfpApplySbas(record, sbas);
  }
  LogSbasDebugRecords(table, result.corrections, log);
  DropWarnedOf(table, result.corrections);
}

}  // namespace plotvista::engine
