#include "engine/source/input/raw_message_decoder.h"

#include <algorithm>

namespace plotvista::engine {
namespace {

using enum ReceiverMessageType;

/// The messages of an epoch come in this order.
bool BelongsToEpoch(ReceiverMessageType type) { return type == Mca || type == Mpc || type == Mbn || type == Pbn; }
static_assert(Mca < Mpc && Mpc < Mbn && Mbn < Pbn);

/// Of an intact message of that type.
template <typename Message>
Message FieldsOf(const RawMessage& message) {
  return ParseBinaryMessage<Message>(message.bytes).value_or(Message{});
}

RawSignal ToRawSignal(const SignalMeasurement& signal) {
  return {.travelTime = signal.rawRange,
          .carrierPhase = signal.fullPhase,
          .smoothingCorrection = signal.smoothing.Metres(),
          .smoothingCount = signal.smoothing.count,
          .snr = signal.signalToNoise,
          .warnings = {signal.warning.ToBits()},
          .polarity = signal.polarity};
}

}  // namespace

bool RawMessageDecoder::Step(EngineInputRing& ring) {
  EngineInputRing::Block buffer;
  const ByteSpan block = ring.ReadBlock(buffer);
  Push(block);
  return !block.empty();
}

void RawMessageDecoder::Push(ByteSpan bytes) {
  while (!bytes.empty()) {
    bytes = bytes.subspan(framer_.Push(bytes));
    while (const std::optional<RawMessage> message = framer_.Next()) Handle(*message);
  }
}

/// Even a damaged message tells by its header where in an epoch the stream is.
void RawMessageDecoder::Handle(const RawMessage& message) {
  if (BelongsToEpoch(message.type)) CheckEpochBoundary(message.type);
  if (message.intact) Convert(message);
  if (message.type == Pbn) CheckEpochBoundary(Pbn);
}

/// Ends the epoch unless a message of this type can continue it. Nothing follows a PBN.
void RawMessageDecoder::CheckEpochBoundary(ReceiverMessageType type) {
  const bool repeats = epoch_.lastType == type && type != Pbn && !epoch_.lastOfType;
  const bool advances = epoch_.lastType && type > *epoch_.lastType;
  if (!repeats && !advances) DeliverEpoch();
  epoch_.lastType = type;
  epoch_.lastOfType = false;
}

void RawMessageDecoder::DeliverEpoch() {
  if (epoch_.hasTime) output_.AddRawData(epoch_.record);
  ephemerides_.Deliver();
  epoch_ = {};
}

void RawMessageDecoder::Convert(const RawMessage& message) {
  switch (message.type) {
    case Mca: return ConvertMca(FieldsOf<McaMessage>(message));
    case Mpc: return ConvertMpc(FieldsOf<MpcMessage>(message));
    case Mbn: return ConvertMbn(FieldsOf<MbnMessage>(message));
    case Pbn: return ConvertPbn(FieldsOf<PbnMessage>(message));
    case Snv: return ephemerides_.Add(FieldsOf<SnvMessage>(message));
    case Sng: return ephemerides_.Add(FieldsOf<SngMessage>(message));
    case Snw: return ephemerides_.Add(FieldsOf<SnwMessage>(message));
    case Ion: return ephemerides_.Add(FieldsOf<IonMessage>(message));
    case Sba: return HandleSbaText(AsText(message.bytes));
    default: return;
  }
}

void RawMessageDecoder::ConvertMca(const McaMessage& message) {
  CheckTimeTag(message.header.sequenceTag * kSequenceTagMilliseconds);
  AcceptSatellite(message.header, message.signal);
}

void RawMessageDecoder::ConvertMpc(const MpcMessage& message) {
  CheckTimeTag(message.header.sequenceTag * kSequenceTagMilliseconds);
  const auto& [ca, l1p, l2p] = message.signals;
  AcceptSatellite(message.header, ca, l1p, l2p);
}

/// It bears no time tag, so it goes with whichever PBN follows.
void RawMessageDecoder::ConvertMbn(const MbnMessage& message) {
  const McaMessage converted = ToMcaMessage(message);
  AcceptSatellite(converted.header, converted.signal);
}

void RawMessageDecoder::ConvertPbn(const PbnMessage& message) {
  if (message.millisecondsOfWeek < 0) return;
  CheckTimeTag(message.millisecondsOfWeek % kSequencePeriodMilliseconds);
  RoverRawEpoch& record = epoch_.record;
  record.time.seconds = ToSeconds(static_cast<WeekMs>(message.millisecondsOfWeek));
  record.position = {message.position[0], message.position[1], message.position[2]};
  record.velocity = {message.velocity[0], message.velocity[1], message.velocity[2]};
  record.clockDrift = message.clockDrift;
  epoch_.hasTime = true;
}

void RawMessageDecoder::HandleSbaText(std::string_view text) {
  if (const auto data = SbaDatRecord(text)) {
    if (const auto message = ParseSbaDat(*data)) output_.AddSbasDat(*message);
  } else if (const auto information = SbaInfRecord(text)) {
    if (const auto message = ParseSbaInf(*information)) output_.AddSbasInf(*message);
  }
}

/// Measurements under another tag belong to an epoch whose PBN was lost.
void RawMessageDecoder::CheckTimeTag(int tag) {
  if (epoch_.timeTag && *epoch_.timeTag != tag) epoch_.record.satellites.clear();
  epoch_.timeTag = tag;
}

/// Ignores a number that names no satellite, a repeated satellite, and those after the 24th.
void RawMessageDecoder::AcceptSatellite(const MeasurementHeader& header, const SignalMeasurement& ca,
                                        const SignalMeasurement& l1p, const SignalMeasurement& l2p) {
  epoch_.lastOfType = header.remaining == 0;
  auto& satellites = epoch_.record.satellites;
  const std::optional<SvNumber> number = MapReceiverSatelliteNumber(header.satellite);
  if (!number || std::ranges::count(satellites, *number, &RoverSatMeasurement::number) > 0) return;
  satellites.push_back({.number = *number,
                        .elevationDegrees = static_cast<std::int8_t>(header.elevation),
                        .azimuthDegrees = 2 * header.halfAzimuth,
                        .ca = ToRawSignal(ca),
                        .l1p = ToRawSignal(l1p),
                        .l2p = ToRawSignal(l2p)});
}

}  // namespace plotvista::engine
