#include "engine/corrections/rtcm2/message_reader.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "engine/corrections/rtcm2/measurement_bodies.h"
#include "engine/corrections/rtcm2/station_bodies.h"

namespace plotvista::engine {
namespace {

using namespace rtcm2;

/// A known type and the lengths it can have, in words.
struct Rtcm23MessageRule {
  int type;
  int shortest = 1;
  int longest = kMaxLength;
};

constexpr std::array<Rtcm23MessageRule, 16> kRtcm23MessageTable{{
    {kCorrections},
    {kDeltaCorrections},
    {kStation, 4, 4},
    {kPartialCorrections},
    {kText, 1, 30},
    {kCarrierPhases},
    {kPseudoranges},
    {kCarrierCorrections},
    {kPseudorangeCorrections},
    {kStationOffsets, 1, 20},
    {kAntenna},
    {kReferencePoint},
    {kProprietary48},
    {kProprietary49},
    {kProprietary50},
    {kProprietary},
}};

/// Moves the satellites of `sbas` into `message` when both are of one station and time, and drops them otherwise.
template <typename Record>
bool AttachSbas(Record& sbas, Record& message) {
  constexpr double kSameZCount = 0.1;              // s
  constexpr double kSameTimeOfMeasurement = 0.01;  // s
  const bool belongs = sbas.header.stationId == message.header.stationId &&
                       std::abs(sbas.header.zCount - message.header.zCount) < kSameZCount &&
                       std::abs(sbas.timeOfMeasurement - message.timeOfMeasurement) < kSameTimeOfMeasurement;
  if (belongs) message.sbasSatellites = sbas.satellites;
  sbas.satellites.clear();
  return belongs;
}

}  // namespace

bool Rtcm23MessageReader::Accepts(const Rtcm23Header& header) {
  const auto rule = std::ranges::find(kRtcm23MessageTable, header.type, &Rtcm23MessageRule::type);
  return rule != kRtcm23MessageTable.end() && header.length >= rule->shortest && header.length <= rule->longest;
}

std::optional<Rtcm23Message> Rtcm23MessageReader::Read(const Rtcm23Header& header, ByteSpan body) {
  BitReader in(body);
  std::optional<Rtcm23Message> message = RunHandler(header, in);
  if (!in.Ok()) message.reset();
  return message;
}

std::optional<Rtcm23Message> Rtcm23MessageReader::RunHandler(const Rtcm23Header& header, BitReader& in) {
  switch (header.type) {
    case kCorrections:
    case kDeltaCorrections:
    case kPartialCorrections: return ReadCorrectionsBody(header, in);
    case kStation: return ReadStationBody(header, in);
    case kText: return ReadTextBody(header, in);
    case kCarrierPhases: return ReadCarrierPhases(header, in);
    case kPseudoranges: return ReadPseudoranges(header, in);
    case kCarrierCorrections: return ReadCarrierCorrectionsBody(header, in);
    case kPseudorangeCorrections: return ReadPseudorangeCorrectionsBody(header, in);
    case kStationOffsets: return ReadStationOffsetsBody(header, in);
    case kAntenna: return ReadAntennaBody(header, in);
    case kReferencePoint: return ReadReferencePointBody(header, in);
    case kProprietary: return ReadProprietary(header, in);
    default: return Rtcm23OtherMessage{header};
  }
}

std::optional<Rtcm23Message> Rtcm23MessageReader::ReadCarrierPhases(const Rtcm23Header& header, BitReader& in) {
  std::optional<Rtcm23CarrierPhases> message = ReadCarrierPhasesBody(header, in);
  if (!message) return std::nullopt;
  if (AttachSbas(sbasPhases_, *message)) {
    log_.EngineLogRtcm("Found SBAS for this mess Sats %d\n", static_cast<int>(message->sbasSatellites.size()));
  } else {
    log_.EngineLogRtcm("Some mistake For 18 %f.%f.%d For S18 %f.%f.%d\n", header.zCount, message->timeOfMeasurement,
                       header.stationId, sbasPhases_.header.zCount, sbasPhases_.timeOfMeasurement,
                       sbasPhases_.header.stationId);
  }
  return message;
}

std::optional<Rtcm23Message> Rtcm23MessageReader::ReadPseudoranges(const Rtcm23Header& header, BitReader& in) {
  std::optional<Rtcm23Pseudoranges> message = ReadPseudorangesBody(header, in);
  if (message && AttachSbas(sbasPseudoranges_, *message)) log_.EngineLogRtcm("Found SBAS for this mess Sats\n");
  return message;
}

std::optional<Rtcm23Message> Rtcm23MessageReader::ReadProprietary(const Rtcm23Header& header, BitReader& in) {
  using Identifier = BoundedText<3>;
  const auto identifier = in.ReadText<Identifier>(Identifier::kCapacity);
  if (identifier == "AdV") return ReadAreaCorrectionsBody(header, in);

  if (identifier == "S18") {
    const std::optional<Rtcm23CarrierPhases> part = ReadCarrierPhasesBody(header, in);
    if (!part) return std::nullopt;
    sbasPhases_ = *part;
    log_.EngineLogRtcm("dec mess18 %d  Z count %f seq %d len %d MeasTime %f\n", header.type, header.zCount,
                       header.sequence, header.length, part->timeOfMeasurement);
  } else if (identifier == "S19") {
    const std::optional<Rtcm23Pseudoranges> part = ReadPseudorangesBody(header, in);
    if (!part) return std::nullopt;
    sbasPseudoranges_ = *part;
    log_.EngineLogRtcm("19dec mess %d  Z count %f seq %d len %d MeasTime %f\n", header.type, header.zCount,
                       header.sequence, header.length, part->timeOfMeasurement);
  }
  return Rtcm23OtherMessage{header};
}

}  // namespace plotvista::engine
