#include "wire/binary_messages.h"

#include <cassert>
#include <concepts>
#include <cstdlib>

#include "base/checksums.h"

namespace plotvista {
namespace {

/// Bytes that carry nothing: skipped when read, zero when written.
struct Unused {
  std::size_t size;
};

constexpr int kSmoothingCountShift = 24;
constexpr std::uint32_t kSmoothingSign = 1u << 23;
constexpr std::uint32_t kSmoothingMagnitude = kSmoothingSign - 1;

// A field's type gives its width and form, so one list of fields serves both directions.

template <std::integral Integer>
void Transfer(ByteReader& in, Integer& field) {
  field = static_cast<Integer>(in.Unsigned(sizeof field));
}
void Transfer(ByteReader& in, float& field) { field = in.F32(); }
void Transfer(ByteReader& in, double& field) { field = in.F64(); }
void Transfer(ByteReader& in, Unused unused) { in.Skip(unused.size); }
void Transfer(ByteReader& in, Flags<SignalWarning>& field) { field = Flags<SignalWarning>::FromBits(in.U8()); }
void Transfer(ByteReader& in, CodeSmoothing& field) {
  const std::uint32_t word = in.U32();
  const auto magnitude = static_cast<std::int32_t>(word & kSmoothingMagnitude);
  field = {static_cast<std::uint8_t>(word >> kSmoothingCountShift), word & kSmoothingSign ? -magnitude : magnitude};
}

template <std::integral Integer>
void Transfer(ByteWriter& out, Integer field) {
  out.Unsigned(static_cast<std::uint64_t>(field), sizeof field);
}
void Transfer(ByteWriter& out, float field) { out.F32(field); }
void Transfer(ByteWriter& out, double field) { out.F64(field); }
void Transfer(ByteWriter& out, Unused unused) { out.Fill(unused.size); }
void Transfer(ByteWriter& out, Flags<SignalWarning> field) { out.U8(field.ToBits()); }
void Transfer(ByteWriter& out, CodeSmoothing field) {
  const std::uint32_t magnitude = std::abs(field.centimetres) & kSmoothingMagnitude;
  out.U32(std::uint32_t{field.count} << kSmoothingCountShift | (field.centimetres < 0 ? kSmoothingSign : 0) |
          magnitude);
}

template <typename Element, std::size_t Size>
void Transfer(auto& io, std::array<Element, Size>& field) {
  for (Element& element : field) Transfer(io, element);
}

void Fields(auto& io, auto&&... fields) { (Transfer(io, fields), ...); }

void Layout(auto& io, MeasurementHeader& m) {
  Fields(io, m.sequenceTag, m.remaining, m.satellite, m.elevation, m.halfAzimuth, m.channel);
}

void Layout(auto& io, SignalMeasurement& m) {
  Fields(io, m.warning, m.goodBad, m.polarity, m.signalToNoise, m.phaseQuality, m.fullPhase, m.rawRange, m.doppler,
         m.smoothing);
}

void Layout(auto& io, McaMessage& m) {
  Layout(io, m.header);
  Layout(io, m.signal);
}

void Layout(auto& io, MpcMessage& m) {
  Layout(io, m.header);
  for (SignalMeasurement& signal : m.signals) Layout(io, signal);
}

void Layout(auto& io, MbnMessage& m) {
  Fields(io, Unused{1}, m.remaining, m.satellite, m.channel, Unused{4}, m.polarity, m.goodBad, m.warning,
         m.signalToNoise, m.transmitFraction, m.doppler, m.fullPhase, Unused{4}, m.elevation, m.azimuth);
}

void Layout(auto& io, PbnMessage& m) {
  Fields(io, m.millisecondsOfWeek, m.siteName, m.position, m.clockOffset, m.velocity, m.clockDrift, m.pdop);
}

void LayoutWithoutPrn(auto& io, SnvMessage& m) {
  Fields(io, m.week, m.timeOfWeek, m.tgd, m.iodc, m.toc, m.af2, m.af1, m.af0);
  Fields(io, m.iode, m.deltaN, m.m0, m.eccentricity, m.sqrtA, m.toe, m.cic, m.crc, m.cis, m.crs, m.cuc, m.cus);
  Fields(io, m.omega0, m.omega, m.i0, m.omegaDot, m.iDot, m.accuracy, m.health, m.fitInterval);
}

void Layout(auto& io, SnvMessage& m) {
  LayoutWithoutPrn(io, m);
  Fields(io, m.prnIndex, Unused{1});
}

void Layout(auto& io, SngMessage& m) {
  Fields(io, m.frameTime, m.day, m.referenceTime, m.frequencyOffset, m.clockBias, m.position, m.velocity,
         m.acceleration, m.systemClockTerm, m.issue, m.flags, m.health, m.frequencyChannel, Unused{1}, m.slot);
}

void Layout(auto& io, SnwMessage& m) {
  Fields(io, m.issue, m.accuracy, m.referenceTime, m.position, m.velocity, m.acceleration, m.clockBias, m.clockDrift,
         m.timeOfWeek, m.weekLowByte, m.prnIndex);
}

void Layout(auto& io, IonMessage& m) {
  Fields(io, m.alpha, m.beta, m.utcA1, m.utcA0, m.utcReferenceTime, m.utcReferenceWeek, m.leapSecondsBeforeEvent,
         m.leapEventWeek, m.leapEventDay, m.leapSeconds, m.week, m.timeOfWeek, m.receivedWeek, m.receivedTime);
}

}  // namespace

template <typename Message>
std::optional<Message> ParseBinaryMessage(ByteSpan message) {
  const ReceiverMessageKind& kind = MessageKindOf(Message::kType);
  if (message.size() != kind.MessageSize() || !AsText(message).starts_with(kind.header)) return std::nullopt;
  ByteReader in(message.subspan(kPayloadOffset, kind.dataSize), ByteOrder::Big);
  Message fields;
  Layout(in, fields);
  assert(in.Ok() && in.Remaining() == 0);
  return fields;
}

template <typename Message>
void AppendBinaryMessage(Bytes& stream, const Message& message) {
  const ReceiverMessageKind& kind = MessageKindOf(Message::kType);
  ByteWriter out(stream, ByteOrder::Big);
  out.Append(AsBytes(kind.header));
  out.U8(',');
  Message fields = message;
  Layout(out, fields);
  const ByteSpan data = out.Written().last(kind.dataSize);
  if (kind.checksum == ChecksumKind::WordSum) {
    out.U16(WordSum16(data, ByteOrder::Big));
  } else {
    out.U8(XorBytes(data));
  }
  out.Append(AsBytes(kMessageEnd));
}

template std::optional<McaMessage> ParseBinaryMessage(ByteSpan);
template std::optional<MpcMessage> ParseBinaryMessage(ByteSpan);
template std::optional<MbnMessage> ParseBinaryMessage(ByteSpan);
template std::optional<PbnMessage> ParseBinaryMessage(ByteSpan);
template std::optional<SnvMessage> ParseBinaryMessage(ByteSpan);
template std::optional<SngMessage> ParseBinaryMessage(ByteSpan);
template std::optional<SnwMessage> ParseBinaryMessage(ByteSpan);
template std::optional<IonMessage> ParseBinaryMessage(ByteSpan);
template void AppendBinaryMessage(Bytes&, const McaMessage&);
template void AppendBinaryMessage(Bytes&, const MpcMessage&);
template void AppendBinaryMessage(Bytes&, const MbnMessage&);
template void AppendBinaryMessage(Bytes&, const PbnMessage&);
template void AppendBinaryMessage(Bytes&, const SnvMessage&);
template void AppendBinaryMessage(Bytes&, const SngMessage&);
template void AppendBinaryMessage(Bytes&, const SnwMessage&);
template void AppendBinaryMessage(Bytes&, const IonMessage&);

McaMessage ToMcaMessage(const MbnMessage& message) {
  return {.header = {.remaining = message.remaining,
                     .satellite = message.satellite,
                     .elevation = static_cast<std::uint8_t>(message.elevation / 100),
                     .halfAzimuth = static_cast<std::uint8_t>(message.azimuth / 2),
                     .channel = message.channel},
          .signal = {.warning = message.warning,
                     .goodBad = message.goodBad,
                     .polarity = message.polarity,
                     .signalToNoise = message.signalToNoise,
                     .fullPhase = message.fullPhase,
                     .rawRange = 1.0 - message.transmitFraction,
                     .doppler = message.doppler}};
}

EphemerisFileBlock ToFileBlock(const SnvMessage& message) {
  EphemerisFileBlock block{};
  ByteWriter out(block, ByteOrder::Little);
  SnvMessage fields = message;
  LayoutWithoutPrn(out, fields);
  return block;
}

EphemerisFileBlock ToFileBlock(const SnwMessage& message, int week) {
  EphemerisFileBlock block{};
  ByteWriter out(block, ByteOrder::Little);
  Fields(out, static_cast<std::uint16_t>(week), message.timeOfWeek, message.issue, message.accuracy,
         message.referenceTime);
  for (const double component : message.position) out.F64(component);
  for (const double component : message.velocity) out.F64(component);
  for (const double component : message.acceleration) out.F64(component);
  Fields(out, message.clockBias, message.clockDrift);
  return block;
}

}  // namespace plotvista
