#include "wire/text_messages.h"

#include <cmath>

#include "base/sentence.h"
#include "base/text.h"
#include "wire/text_scanner.h"

namespace plotvista {
namespace {

using enum ReceiverMessageType;

constexpr std::size_t kSbasHexDigits = 63;
constexpr int kLastSbasMessageType = 63;

/// A hexadecimal field of the almanac sentence: value = offset + count * 2^exponent.
struct AlmanacField {
  double AlmMessage::*value;
  int bits;
  bool isSigned;
  int exponent;
  double offset = 0;

  int Digits() const { return (bits + 3) / 4; }
  std::uint32_t Mask() const { return (1u << bits) - 1; }
};

constexpr AlmanacField kAlmanacFields[] = {
    {&AlmMessage::eccentricity, 16, false, -21},
    {&AlmMessage::referenceTime, 8, false, 12},
    {&AlmMessage::inclination, 16, true, -19, 0.3},
    {&AlmMessage::omegaDot, 16, true, -38},
    {&AlmMessage::sqrtA, 24, false, -11},
    {&AlmMessage::omega, 24, true, -23},
    {&AlmMessage::omega0, 24, true, -23},
    {&AlmMessage::m0, 24, true, -23},
    {&AlmMessage::af0, 11, true, -20},
    {&AlmMessage::af1, 11, true, -38},
};

/// What follows the header and its comma.
std::string_view FieldsOf(ReceiverMessageType type, std::string_view message) {
  return message.substr(std::min(message.size(), MessageKindOf(type).header.size() + 1));
}

std::optional<std::string_view> SbaRecord(std::string_view message, std::string_view kind) {
  std::string_view record = FieldsOf(Sba, message);
  if (!record.starts_with(kind)) return std::nullopt;
  record.remove_prefix(kind.size());
  if (record.ends_with(kMessageEnd)) record.remove_suffix(kMessageEnd.size());
  return record;
}

std::optional<int> ParseSbasPrn(std::string_view field) {
  const int number = ParseNumber<int>(field).value_or(0);
  const int prn = number < kFirstSbasPrn ? number + kSbasPrnOffset : number;
  if (prn < kFirstSbasPrn || prn > kLastSbasPrn) return std::nullopt;
  return prn;
}

bool ParseSbasBits(std::string_view field, MutableByteSpan bits) {
  if (field.size() < kSbasHexDigits) return false;
  for (std::size_t i = 0; i < kSbasHexDigits; ++i) {
    const std::size_t digit = std::string_view("0123456789ABCDEF").find(ToUpper(field[i]));
    if (digit == std::string_view::npos) return false;
    bits[i / 2] |= i % 2 == 0 ? digit << 4 : digit;
  }
  return true;
}

bool IsPossible(const CalendarTime& time) {
  constexpr int kLeapSecond = 60;
  return time.month >= 1 && time.month <= 12 && time.day >= 1 && time.day <= DaysInMonth(time.year, time.month) &&
         time.hour < 24 && time.minute < 60 && time.second <= kLeapSecond;
}

std::string FormatTimeOfDay(double seconds) {
  const auto hundredths = static_cast<int>(std::lround(seconds * 100));
  const int whole = hundredths / 100;
  return Format("%02d%02d%02d.%02d", whole / 3600, whole / 60 % 60, whole % 60, hundredths % 100);
}

std::string FormatAngle(double degrees, int degreeDigits, char negative, char positive) {
  constexpr long kPerMinute = 1000000;
  const long count = std::lround(std::abs(degrees) * 60 * kPerMinute);
  return Format("%0*ld%02ld.%06ld,%c", degreeDigits, count / kPerMinute / 60, count / kPerMinute % 60,
                count % kPerMinute, degrees < 0 ? negative : positive);
}

}  // namespace

std::optional<ZdaMessage> ParseZda(std::string_view message) {
  TextScanner in(FieldsOf(Zda, message));
  ZdaMessage zda;
  zda.utc.hour = in.ReadDecimalDigits(2);
  zda.utc.minute = in.ReadDecimalDigits(2);
  zda.utc.second = in.ReadDecimalDigits(2);
  zda.fraction = in.ReadFraction(2);
  in.NextField();
  zda.utc.day = in.ReadDecimalDigits(2);
  in.NextField();
  zda.utc.month = in.ReadDecimalDigits(2);
  in.NextField();
  zda.utc.year = in.ReadDecimalDigits(4);
  if (!IsPossible(zda.utc)) return std::nullopt;
  return zda;
}

PosMessage ParsePos(std::string_view message) {
  TextScanner in(FieldsOf(Pos, message));
  const auto next = [&in]() -> TextScanner& {
    in.NextField();
    return in;
  };
  PosMessage pos;
  if (!in.Rest().starts_with(',')) pos.mode = in.ReadCharacter();
  pos.satelliteCount = next().ReadDecimalDigits(2);
  pos.utcSecondsOfDay = next().ReadTimeOfDay();
  pos.latitude = next().ReadLatitude();
  pos.longitude = next().ReadLongitude();
  pos.altitude = next().ReadSignedNumber(5, 3);
  in.NextField();  // Always empty.
  pos.course = next().ReadFixedNumber(5, 3);
  pos.speed = next().ReadFixedNumber(5, 3);
  pos.verticalVelocity = next().ReadSignedNumber(5, 3);
  for (double* dop : {&pos.pdop, &pos.hdop, &pos.vdop, &pos.tdop}) *dop = next().ReadFixedNumber(2, 1);
  return pos;
}

AlmMessage ParseAlm(std::string_view message) {
  TextScanner in(FieldsOf(Alm, message));
  AlmMessage alm;
  for (int* number : {&alm.messageCount, &alm.messageNumber, &alm.prn}) {
    *number = in.ReadDecimalDigits(2);
    in.NextField();
  }
  alm.week = in.ReadDecimalDigits(4);
  in.NextField();
  alm.health = static_cast<int>(in.ReadHexDigits(2));
  for (const AlmanacField& field : kAlmanacFields) {
    in.NextField();
    auto count = static_cast<int>(in.ReadHexDigits(field.Digits()) & field.Mask());
    if (field.isSigned && count >> (field.bits - 1)) count -= 1 << field.bits;
    alm.*field.value = field.offset + std::ldexp(count, field.exponent);
  }
  return alm;
}

PrtMessage ParsePrt(std::string_view message) {
  TextScanner in(FieldsOf(Prt, message));
  const char port = in.ReadCharacter();
  in.NextField();
  return {port, in.ReadDecimalDigits(2)};
}

ObiMessage ParseObi(std::string_view message) {
  TextScanner in(FieldsOf(Obi, message));
  const double time = in.ReadTimeOfDay();
  in.NextField();
  return {time, in.ReadFixedNumber(4, 2)};
}

A2dMessage ParseA2d(std::string_view message) { return {TextScanner(FieldsOf(A2d, message)).ReadDecimalDigits(1)}; }

std::optional<std::string_view> SbaDatRecord(std::string_view message) { return SbaRecord(message, "DAT,"); }
std::optional<std::string_view> SbaInfRecord(std::string_view message) { return SbaRecord(message, "INF,"); }

std::optional<SbaDatMessage> ParseSbaDat(std::string_view record) {
  SentenceFields fields(record);
  const std::optional<int> prn = ParseSbasPrn(fields.NextNmeaField());
  const double time = TextScanner(fields.NextNmeaField()).ReadTimeOfDay();
  const int type = ParseNumber<int>(fields.NextNmeaField()).value_or(-1);
  const bool intact = ParseNumber<int>(fields.NextNmeaField()) == 0;
  if (!prn || type < 0 || type > kLastSbasMessageType || !intact) return std::nullopt;
  SbaDatMessage dat{*prn, static_cast<int>(time), type};
  if (!ParseSbasBits(fields.NextNmeaField(), dat.bits)) return std::nullopt;
  return dat;
}

std::optional<SbaInfMessage> ParseSbaInf(std::string_view record) {
  SentenceFields fields(record);
  SbaInfMessage inf{ParseNumber<int>(fields.NextNmeaField()).value_or(-1)};
  if (inf.count < 0 || inf.count > std::ssize(inf.prns)) return std::nullopt;
  for (int i = 0; i < inf.count; ++i) {
    const std::optional<int> prn = ParseSbasPrn(fields.NextNmeaField());
    if (!prn) return std::nullopt;
    inf.prns[i] = *prn;
    fields.NextNmeaField();  // Each satellite has two more fields, which we do not use.
    fields.NextNmeaField();
  }
  return inf;
}

std::string EncodeTextMessage(ReceiverMessageType type, std::string_view fields) {
  std::string message(MessageKindOf(type).header);
  if (!fields.empty()) message.append(",").append(fields);
  AppendNmeaChecksum(message);
  return message;
}

std::string EncodeTextMessage(const ZdaMessage& message) {
  const CalendarTime& utc = message.utc;
  const double seconds = (utc.hour * 60 + utc.minute) * 60 + utc.second + message.fraction;
  return EncodeTextMessage(Zda,
                           FormatTimeOfDay(seconds) + Format(",%02d,%02d,%04d,00,00", utc.day, utc.month, utc.year));
}

std::string EncodeTextMessage(const PosMessage& message) {
  std::string fields = Format("%c,%02d,", message.mode, message.satelliteCount);
  fields += FormatTimeOfDay(message.utcSecondsOfDay);
  if (!message.HasPosition()) return EncodeTextMessage(Pos, fields + ",,,,,,,,,,,,,");
  fields += ',' + FormatAngle(message.latitude, 2, 'S', 'N') + ',' + FormatAngle(message.longitude, 3, 'W', 'E');
  fields += Format(",%+010.3f,,%05.1f,%05.1f,%+06.1f", message.altitude, message.course, message.speed,
                   message.verticalVelocity);
  for (const double dop : {message.pdop, message.hdop, message.vdop, message.tdop}) {
    fields += Format(",%04.1f", std::min(dop, 99.9));
  }
  return EncodeTextMessage(Pos, fields);
}

std::string EncodeTextMessage(const AlmMessage& message) {
  std::string fields = Format("%02d,%02d,%02d,%04d,%02X", message.messageCount, message.messageNumber, message.prn,
                              message.week, message.health);
  for (const AlmanacField& field : kAlmanacFields) {
    const long count = std::lround(std::ldexp(message.*field.value - field.offset, -field.exponent));
    fields += Format(",%0*lX", field.Digits(), count & field.Mask());
  }
  return EncodeTextMessage(Alm, fields);
}

std::string EncodeTextMessage(const PrtMessage& message) {
  return EncodeTextMessage(Prt, Format("%c,%d", message.port, message.baudCode));
}

std::string EncodeTextMessage(const ObiMessage& message) {
  return EncodeTextMessage(Obi, FormatTimeOfDay(message.utcSecondsOfDay) + Format(",%07.2f", message.observationRange));
}

std::string EncodeTextMessage(const A2dMessage& message) {
  return EncodeTextMessage(A2d, Format("%d,0", message.antennaState));
}

std::string EncodeTextMessage(const SbaDatMessage& message) {
  std::string digits;
  for (const std::uint8_t byte : message.bits) digits += Format("%02X", byte);
  digits.resize(kSbasHexDigits);
  return EncodeTextMessage(
      Sba, Format("DAT,%d,%s,%02d,0,%s", message.prn - kSbasPrnOffset, FormatTimeOfDay(message.utcSecondsOfDay).c_str(),
                  message.messageType, digits.c_str()));
}

std::string EncodeTextMessage(const SbaInfMessage& message) {
  std::string fields = Format("INF,%d", message.count);
  for (int i = 0; i < message.count; ++i) fields += Format(",%d,0,0", message.prns[i] - kSbasPrnOffset);
  return EncodeTextMessage(Sba, fields);
}

}  // namespace plotvista
