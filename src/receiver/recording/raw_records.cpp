#include "receiver/recording/raw_records.h"

#include <bit>
#include <cmath>

#include "base/checksums.h"
#include "base/text.h"
#include "engine/corrections/bits/bit_fields.h"
#include "surveydata/site_id.h"

namespace plotvista {
namespace {

using engine::BitWriter;

constexpr std::string_view kMeasurementTag = "VFIL";
constexpr std::string_view kEphemerisTag = "EFIL";
constexpr std::string_view kTextTag = "DRC ";

constexpr int kFileFormat = 3;
constexpr std::size_t kHeaderTextSize = 10;
constexpr std::size_t kReceiverIdSize = 42;

constexpr int kMeasurementBodyKind = 9;
constexpr int kMeasurementVersion = 14;
constexpr std::size_t kLongestMeasurementBody = 362;
constexpr int kCycleFractions = 2000;
constexpr int kDopplerDivisor = 10;
constexpr int kCentimetresPerMetre = 100;

constexpr std::size_t kLongestText = 248;

/// The bytes count as signed.
std::uint16_t RawHeaderChecksum(ByteSpan header) {
  int check = 0xCACA;
  for (const std::uint8_t byte : header) check -= static_cast<std::int8_t>(byte);
  return static_cast<std::uint16_t>(check);
}

Bytes WithRecordHeader(std::string_view tag, ByteSpan body) {
  Bytes record;
  ByteWriter out(record, ByteOrder::Little);
  out.Append(AsBytes(tag));
  out.U16(static_cast<std::uint16_t>(body.size()));
  out.U16(RawHeaderChecksum(record));
  out.Append(body);
  return record;
}

void PutDouble(BitWriter& bits, double value) {
  const auto pattern = std::bit_cast<std::int64_t>(value);
  bits.PutBits(pattern >> 32, 32);
  bits.PutBits(pattern, 32);
}

void PutPhase(BitWriter& bits, double cycles) {
  double whole = 0;
  const double fraction = std::modf(std::abs(cycles), &whole);
  bits.PutBits(cycles < 0, 1);
  bits.PutBits(std::llround(whole), 28);
  bits.PutBits(std::llround(fraction * kCycleFractions), 11);
}

void PutMeasurement(BitWriter& bits, const Measurement& measurement) {
  const SignalMeasurement& signal = measurement.signal;
  bits.PutBits(measurement.satellite, 5);
  bits.PutBits(measurement.channel, 6);
  bits.PutBits(signal.warning.ToBits(), 8);
  PutDouble(bits, signal.rawRange);
  bits.PutBits(signal.doppler / kDopplerDivisor, 25);
  bits.PutBits(signal.signalToNoise, 8);
  PutPhase(bits, signal.fullPhase);
  bits.PutBits(0, 7);  // reserved
  bits.PutBits(signal.smoothing.centimetres, 14);
  bits.PutBits(signal.smoothing.count, 8);
}

void PutReceiverSolution(BitWriter& bits, const MeasurementEpoch& epoch) {
  const PbnMessage& solution = epoch.solution;
  bits.PutBits(solution.millisecondsOfWeek, 30);
  bits.PutBits(epoch.week, 11);
  bits.PutChars({solution.siteName.data(), solution.siteName.size()});
  for (const double metres : solution.position) bits.PutBits(std::llround(metres * kCentimetresPerMetre), 31);
  for (const double speed : solution.velocity) bits.PutBits(std::llround(speed * kCentimetresPerMetre), 21);
  bits.PutBits(std::llround(solution.clockOffset), 22);
  bits.PutBits(epoch.WholePdop(), 9);
}

}  // namespace

Bytes BuildRawFileHeaderRecord(int week, std::string_view version, std::string_view receiverId) {
  Bytes body;
  ByteWriter out(body, ByteOrder::Little);
  out.Text("Version:", kHeaderTextSize);
  out.U8(kFileFormat);
  out.Text("QANTREL3", kHeaderTextSize);
  out.Text("UNKNOWN", kHeaderTextSize);
  out.Text(version, kHeaderTextSize);
  out.U16(1);
  out.I32(week);
  out.U8(1);
  out.Text(receiverId, kReceiverIdSize);
  return WithRecordHeader(kMeasurementTag, body);
}

Bytes BuildRawMeasurementRecord(const MeasurementEpoch& epoch) {
  std::array<std::uint8_t, kLongestMeasurementBody> buffer;
  BitWriter bits(buffer);
  bits.PutBits(kMeasurementVersion, 4);
  bits.PutBits(std::ssize(epoch.measurements), 6);
  for (const Measurement& measurement : epoch.measurements) PutMeasurement(bits, measurement);
  PutReceiverSolution(bits, epoch);

  Bytes body;
  ByteWriter out(body, ByteOrder::Big);
  out.U16(kMeasurementBodyKind);
  const std::size_t summedFrom = out.Size();
  out.Append(bits.Written());
  out.Fill(out.Size() % 2);
  out.U16(WordSum16(out.Written().subspan(summedFrom), ByteOrder::Big));
  return WithRecordHeader(kMeasurementTag, body);
}

Bytes BuildRawEphemerisRecord(std::uint8_t identifier, const EphemerisFileBlock& block) {
  Bytes body;
  ByteWriter out(body, ByteOrder::Little);
  out.U8(0);
  out.U8(identifier);
  out.Append(block);
  return WithRecordHeader(kEphemerisTag, body);
}

EphemerisFileBlock BuildEphemerisBlock(SnvMessage ephemeris) {
  // The file has one issue of data, in both places, and no fit interval.
  ephemeris.iodc = static_cast<std::int16_t>(ephemeris.iode);
  ephemeris.iode = static_cast<std::uint8_t>(ephemeris.iode);
  ephemeris.health = static_cast<std::int8_t>(ephemeris.health);
  ephemeris.fitInterval = 0;
  return ToFileBlock(ephemeris);
}

std::optional<Bytes> BuildRawTextRecord(std::string_view note, std::optional<double> secondsOfWeek) {
  std::string text = secondsOfWeek ? Format("%14.7f\r\n", *secondsOfWeek) : "";
  text += note;
  text.append(text.size() % 2, '\0');
  if (text.size() > kLongestText) return std::nullopt;

  Bytes record;
  ByteWriter out(record, ByteOrder::Big);
  out.Append(AsBytes(kTextTag));
  out.U8(static_cast<std::uint8_t>(text.size() / 2));
  out.Append(AsBytes(text));
  out.U16(WordSum16(AsBytes(text), ByteOrder::Big));
  return record;
}

bool IsRawMeasurementRecord(ByteSpan record) {
  constexpr std::size_t kKindOffset = 9;  // Where the file header, which has the same tag, has a letter.
  return AsText(record).starts_with(kMeasurementTag) && record[kKindOffset] == kMeasurementBodyKind;
}

bool IsRawTextRecord(ByteSpan record) { return AsText(record).starts_with(kTextTag); }

bool IsRawSiteRecord(ByteSpan record) {
  return IsRawTextRecord(record) && AsText(record).find("%FTR=") != std::string_view::npos;
}

std::string FormatSiteNote(const RawSite& site, std::string_view description, const AntennaSetup& antenna) {
  std::string note = Format("%%FTR=%d,%s,", site.moving, site.name.c_str()).append(description).append("\r\n");
  if (site.onInitialiserBar) note += Format("%%INB=%s\r\n", site.name.c_str());

  const bool slant = antenna.heightType == AntennaHeightType::Slant;
  return note + Format("%%ANT=%07.3f,%05.3f,%07.3f,,\r\n", slant ? antenna.height : 0, antenna.TapedRadius(),
                       slant ? 0 : antenna.height);
}

std::string FormatAntennaNote(std::string_view antennaName) { return "%ANI=" + std::string(antennaName) + "\r\n"; }

}  // namespace plotvista
