#include "engine/filter/models/sbas_debug_records.h"

#include <array>
#include <string_view>

#include "base/bytes.h"
#include "base/checksums.h"

namespace plotvista::engine {
namespace {

constexpr std::size_t kMaxEntries = 12;
constexpr std::size_t kMaxRecordSize = 384;
constexpr std::string_view kLineEnd = "\r\n";

enum DebugFlag : std::uint8_t { kTroposphere = 1, kKlobuchar = 2, kSbasIonosphere = 4, kLongTerm = 8, kFast = 16 };

struct Entry {
  const KfpSvRecord* record;
  const SbasCorrection* sbas;
};
using Entries = BoundedVector<Entry, kMaxEntries>;

Entries UsedEntries(const KfpSvTable& table, const SbasCorrections& applied) {
  std::array<Entry, kSatellitesPerSystem> byPrn{};
  for (std::size_t i = 0; i < applied.size(); ++i) {
    const KfpSvRecord& record = table.records[i];
    if (applied[i].fast || applied[i].longTerm) byPrn[record.number.Offset()] = {&record, &applied[i]};
  }
  Entries entries;
  for (const Entry& entry : byPrn) {
    if (entry.record) entries.push_back(entry);
  }
  return entries;
}

void WriteCorrections(ByteWriter& out, const KfpSvRecord& record, const SbasCorrection& sbas) {
  out.U8((sbas.fast ? kFast : 0) | (sbas.longTerm ? kLongTerm : 0) | (sbas.ionosphere ? kSbasIonosphere : kKlobuchar) |
         kTroposphere);
  out.Fill(4);
  for (const double metres : {sbas.fast.value_or(0), sbas.longTerm.value_or(0), sbas.ionosphere.value_or(0),
                              sbas.ionosphere ? 0 : -record.delays.ionosphere, -record.delays.troposphere}) {
    out.F32(static_cast<float>(metres));
  }
  out.Fill(2);
}

void WriteBiasAndIssue(ByteWriter& out, const KfpSvRecord&, const SbasCorrection& sbas) {
  out.F32(sbas.fast ? static_cast<float>(sbas.interGeoBias) : 0);
  out.I32(sbas.longTerm ? sbas.issue : 0);
  out.Fill(1);
}

void LogRecord(std::string_view header, GpsTime time, const Entries& entries,
               void (&writeEntry)(ByteWriter&, const KfpSvRecord&, const SbasCorrection&), EngineLog log) {
  std::array<std::uint8_t, kMaxRecordSize> buffer;
  ByteWriter out(buffer, ByteOrder::Big);
  out.Append(AsBytes(header));
  out.U32(ToWeekMs(time.seconds));
  out.U8(static_cast<std::uint8_t>(entries.size()));
  out.Fill(1);
  for (const auto& [record, sbas] : entries) {
    out.U8(static_cast<std::uint8_t>(record->number.Value()));
    writeEntry(out, *record, *sbas);
  }
  out.U16(WordSum16(out.Written().subspan(header.size()), ByteOrder::Big));
  out.Append(AsBytes(kLineEnd));
  out.Append(AsBytes("$DUROV,ACK*3D\r\n"));

  log.EngineLogBytes(LogChannel::RawOutput, AsBytes(kLineEnd));
  log.EngineLogBytes(LogChannel::RawOutput, out.Written());
}

}  // namespace

void LogSbasDebugRecords(const KfpSvTable& table, const SbasCorrections& applied, EngineLog log) {
  if (!log.Enabled(LogChannel::RawOutput)) return;
  const Entries entries = UsedEntries(table, applied);
  LogRecord("$DUROV,ZZ3,", table.time, entries, WriteCorrections, log);
  LogRecord("$DUROV,ZY3,", table.time, entries, WriteBiasAndIssue, log);
}

}  // namespace plotvista::engine
