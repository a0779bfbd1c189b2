#include "engine/corrections/rtcm3/message_writer.h"

#include <algorithm>
#include <cassert>
#include <cmath>

#include "engine/corrections/rtcm3/fields.h"

namespace plotvista::engine {
namespace {

using namespace rtcm3;

void PutLimited(BitWriter& out, double value, Field field) {
  out.PutBits(std::llround(std::clamp(value, 0.0, field.LargestUnsigned()) / field.unit), field.bits);
}

void PutDifference(BitWriter& out, std::optional<double> value, Field field) {
  const bool fits = value && std::abs(*value) <= field.LargestSigned();
  out.PutBits(fits ? std::llround(*value / field.unit) : LowestSigned(field.bits), field.bits);
}

void PutSigned38(BitWriter& out, double metres) {
  out.PutBits(std::llround(std::floor(metres / kCoordinate.unit + 0.5)), kCoordinate.bits);
}

void PutCountedText(BitWriter& out, std::string_view text) {
  out.PutBits(std::ssize(text), kTextLengthBits);
  out.PutChars(text);
}

void PutSatellite(BitWriter& out, const Rtcm3Satellite& satellite, const Rtcm3Observations& message) {
  out.PutBits(satellite.id, kSatelliteIdBits);
  out.PutBits(satellite.l1.codeIndicator, 1);
  if (satellite.pseudorange) {
    PutLimited(out, *satellite.pseudorange, kGpsPseudorange);
  } else {
    out.PutBits(kNoPseudorange, kGpsPseudorange.bits);
  }
  PutDifference(out, satellite.l1.phaserangeMinusPseudorange, kPhaserange);
  out.PutBits(satellite.l1.lock, kLockBits);
  if (message.IsExtended()) {
    out.PutBits(satellite.lightMilliseconds, kGpsAmbiguityBits);
    PutLimited(out, satellite.l1.cnr, kCnr);
  }
  if (message.HasL2()) {
    out.PutBits(satellite.l2.codeIndicator, kL2CodeIndicatorBits);
    PutDifference(out, satellite.l2MinusL1Pseudorange, kL2Pseudorange);
    PutDifference(out, satellite.l2.phaserangeMinusPseudorange, kPhaserange);
    out.PutBits(satellite.l2.lock, kLockBits);
    if (message.IsExtended()) PutLimited(out, satellite.l2.cnr, kCnr);
  }
}

}  // namespace

void WriteRtcm3Message(BitWriter& out, const Rtcm3Observations& message) {
  assert(!message.IsGlonass());
  out.PutBits(message.number, kMessageNumberBits);
  out.PutBits(message.stationId, kStationIdBits);
  out.PutBits(message.timeMs, kGpsTimeBits);
  out.PutBits(message.synchronous, 1);
  out.PutBits(std::ssize(message.satellites), kSatelliteCountBits);
  out.PutBits(message.divergenceFree, 1);
  out.PutBits(message.smoothingInterval, kSmoothingIntervalBits);
  for (const Rtcm3Satellite& satellite : message.satellites) PutSatellite(out, satellite, message);
}

void WriteRtcm3Message(BitWriter& out, const Rtcm3Station& message) {
  out.PutBits(message.number, kMessageNumberBits);
  out.PutBits(message.stationId, kStationIdBits);
  out.PutBits(message.itrfYear, kItrfYearBits);
  out.PutBits(message.gps, 1);
  out.PutBits(message.glonass, 1);
  out.PutBits(message.galileo, 1);
  out.PutBits(0, 1);  // a real station, not a computed one
  PutSigned38(out, message.position.x);
  out.PutBits(0, kBitsBetweenCoordinates);
  PutSigned38(out, message.position.y);
  out.PutBits(0, kBitsBetweenCoordinates);
  PutSigned38(out, message.position.z);
  if (message.number == kStationWithHeight) PutLimited(out, message.antennaHeight, kAntennaHeight);
}

void WriteRtcm3Message(BitWriter& out, const Rtcm3Antenna& message) {
  out.PutBits(message.number, kMessageNumberBits);
  out.PutBits(message.stationId, kStationIdBits);
  PutCountedText(out, message.descriptor);
  out.PutBits(message.setupId, kSetupIdBits);
  if (message.number == kAntennaWithSerial) PutCountedText(out, message.serialNumber);
}

}  // namespace plotvista::engine
