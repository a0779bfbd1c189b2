#include "engine/corrections/rtcm3/message_reader.h"

#include "engine/corrections/bits/bit_fields.h"
#include "engine/corrections/rtcm3/fields.h"
#include "engine/corrections/rtcm3/lock_time.h"

namespace plotvista::engine {
namespace {

using namespace rtcm3;

constexpr int kGlonassTimeBits = 27;
constexpr int kFrequencyChannelBits = 5;
constexpr int kGlonassAmbiguityBits = 7;
constexpr int kGlonassAmbiguityMilliseconds = 2;
constexpr Field kGlonassPseudorange{25, 0.02};

constexpr int kNetworkIdBits = 8;
constexpr int kSubnetworkIdBits = 4;
constexpr int kAuxStationCountBits = 5;
constexpr int kNetworkSatelliteCountBits = 4;
constexpr int kAmbiguityStatusBits = 2;
constexpr int kNonSyncCountBits = 3;
constexpr int kIodeBits = 8;
constexpr Field kLatitudeDifference{20, 25e-6};
constexpr Field kLongitudeDifference{21, 25e-6};
constexpr Field kHeightDifference{23, 0.001};
constexpr Field kNetworkTime{23, 0.1};
constexpr Field kCorrectionDifference{17, 0.0005};

double ReadUnsigned(BitReader& in, Field field) { return in.Unsigned(field.bits) * field.unit; }
double ReadSigned(BitReader& in, Field field) { return in.Scaled(field.bits, field.unit); }

std::optional<double> ReadPseudorange(BitReader& in, Field field) {
  const int steps = in.Unsigned(field.bits);
  if (steps == kNoPseudorange) return std::nullopt;
  return steps * field.unit;
}

std::optional<double> ReadDifference(BitReader& in, Field field) {
  const std::int64_t steps = in.Signed(field.bits);
  if (steps == LowestSigned(field.bits)) return std::nullopt;
  return static_cast<double>(steps) * field.unit;
}

Rtcm3Satellite ReadSatellite(BitReader& in, const Rtcm3Observations& message) {
  const bool glonass = message.IsGlonass();
  Rtcm3Satellite satellite;
  satellite.id = in.Unsigned(kSatelliteIdBits);
  satellite.l1.codeIndicator = in.Unsigned(1);
  if (glonass) satellite.frequencyChannel = in.Unsigned(kFrequencyChannelBits);
  satellite.pseudorange = ReadPseudorange(in, glonass ? kGlonassPseudorange : kGpsPseudorange);
  satellite.l1.phaserangeMinusPseudorange = ReadDifference(in, kPhaserange);
  satellite.l1.lock = in.Unsigned(kLockBits);
  if (message.number == kGpsL1L2) satellite.l1.lock = lockTimeFromIndicator(satellite.l1.lock);
  if (message.IsExtended()) {
    satellite.lightMilliseconds =
        glonass ? in.Unsigned(kGlonassAmbiguityBits) * kGlonassAmbiguityMilliseconds : in.Unsigned(kGpsAmbiguityBits);
    satellite.l1.cnr = ReadUnsigned(in, kCnr);
  }
  if (message.HasL2()) {
    satellite.l2.codeIndicator = in.Unsigned(kL2CodeIndicatorBits);
    satellite.l2MinusL1Pseudorange = ReadDifference(in, kL2Pseudorange);
    satellite.l2.phaserangeMinusPseudorange = ReadDifference(in, kPhaserange);
    satellite.l2.lock = in.Unsigned(kLockBits);
    if (message.IsExtended()) satellite.l2.cnr = ReadUnsigned(in, kCnr);
  }
  return satellite;
}

Rtcm3Observations ReadObservations(BitReader& in, int number) {
  Rtcm3Observations message{.number = number};
  message.stationId = in.Unsigned(kStationIdBits);
  message.timeMs = in.Unsigned(message.IsGlonass() ? kGlonassTimeBits : kGpsTimeBits);
  message.synchronous = in.Flag();
  const int count = in.Unsigned(kSatelliteCountBits);
  message.divergenceFree = in.Flag();
  message.smoothingInterval = in.Unsigned(kSmoothingIntervalBits);
  for (int i = 0; i < count; ++i) message.satellites.push_back(ReadSatellite(in, message));
  return message;
}

/// As far as the flag that says whether the epoch is complete.
Rtcm3Observations ReadMultipleSignalHeader(BitReader& in, int number) {
  constexpr int kTimeBits = 30;
  Rtcm3Observations message{.number = number};
  message.stationId = in.Unsigned(kStationIdBits);
  message.timeMs = in.Unsigned(kTimeBits);
  message.synchronous = in.Flag();
  return message;
}

Rtcm3Station decodeStationBlock(BitReader& in, int number) {
  Rtcm3Station message{.number = number};
  message.stationId = in.Unsigned(kStationIdBits);
  message.itrfYear = in.Unsigned(kItrfYearBits);
  message.gps = in.Flag();
  message.glonass = in.Flag();
  message.galileo = in.Flag();
  in.Skip(1);  // real or computed station
  message.position.x = ReadSigned(in, kCoordinate);
  in.Skip(kBitsBetweenCoordinates);
  message.position.y = ReadSigned(in, kCoordinate);
  in.Skip(kBitsBetweenCoordinates);
  message.position.z = ReadSigned(in, kCoordinate);
  if (number == kStationWithHeight) message.antennaHeight = ReadUnsigned(in, kAntennaHeight);
  return message;
}

Rtcm3Antenna::Text ReadCountedText(BitReader& in) {
  return in.ReadText<Rtcm3Antenna::Text>(in.Unsigned(kTextLengthBits));
}

Rtcm3Antenna decodeAntennaDescriptor(BitReader& in, int number) {
  Rtcm3Antenna message{.number = number};
  message.stationId = in.Unsigned(kStationIdBits);
  message.descriptor = ReadCountedText(in);
  message.setupId = in.Unsigned(kSetupIdBits);
  if (number == kAntennaWithSerial) message.serialNumber = ReadCountedText(in);
  return message;
}

Rtcm3AuxStation ReadAuxStation(BitReader& in) {
  return {.networkId = in.Unsigned(kNetworkIdBits),
          .subnetworkId = in.Unsigned(kSubnetworkIdBits),
          .auxStationCount = in.Unsigned(kAuxStationCountBits),
          .masterStationId = in.Unsigned(kStationIdBits),
          .auxStationId = in.Unsigned(kStationIdBits),
          .latitudeDifference = ReadSigned(in, kLatitudeDifference),
          .longitudeDifference = ReadSigned(in, kLongitudeDifference),
          .heightDifference = ReadSigned(in, kHeightDifference)};
}

Rtcm3NetworkSatellite ReadNetworkSatellite(BitReader& in, int number) {
  Rtcm3NetworkSatellite satellite{.id = in.Unsigned(kSatelliteIdBits),
                                  .ambiguityStatus = in.Unsigned(kAmbiguityStatusBits),
                                  .nonSyncCount = in.Unsigned(kNonSyncCountBits)};
  if (number != kNetworkIono) {
    satellite.geometric = static_cast<float>(ReadSigned(in, kCorrectionDifference));
    satellite.iode = in.Unsigned(kIodeBits);
  }
  if (number != kNetworkGeometric) satellite.ionospheric = static_cast<float>(ReadSigned(in, kCorrectionDifference));
  return satellite;
}

Rtcm3NetworkCorrections ReadNetworkCorrections(BitReader& in, int number) {
  Rtcm3NetworkCorrections message{.number = number,
                                  .networkId = in.Unsigned(kNetworkIdBits),
                                  .subnetworkId = in.Unsigned(kSubnetworkIdBits),
                                  .time = ReadUnsigned(in, kNetworkTime),
                                  .multipleMessage = in.Flag(),
                                  .masterStationId = in.Unsigned(kStationIdBits),
                                  .auxStationId = in.Unsigned(kStationIdBits)};
  const int count = in.Unsigned(kNetworkSatelliteCountBits);
  for (int i = 0; i < count; ++i) message.satellites.push_back(ReadNetworkSatellite(in, number));
  return message;
}

std::optional<Rtcm3Message> ReadFields(BitReader& in) {
  const int number = in.Unsigned(kMessageNumberBits);
  switch (number) {
    case kGpsL1:
    case kGpsL1Extended:
    case kGpsL1L2:
    case kGpsL1L2Extended:
    case kGlonassL1:
    case kGlonassL1Extended:
    case kGlonassL1L2:
    case kGlonassL1L2Extended: return ReadObservations(in, number);
    case kStation:
    case kStationWithHeight: return decodeStationBlock(in, number);
    case kAntenna:
    case kAntennaWithSerial: return decodeAntennaDescriptor(in, number);
    case kAuxStation: return ReadAuxStation(in);
    case kNetworkIono:
    case kNetworkGeometric:
    case kNetworkCombined: return ReadNetworkCorrections(in, number);
    default: break;
  }
  if (IsMultipleSignal(number)) return ReadMultipleSignalHeader(in, number);
  return std::nullopt;
}

}  // namespace

std::optional<Rtcm3Message> ReadRtcm3Message(ByteSpan body) {
  BitReader in(body);
  std::optional<Rtcm3Message> message = ReadFields(in);
  if (!in.Ok()) message.reset();
  return message;
}

}  // namespace plotvista::engine
