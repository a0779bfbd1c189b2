#include "engine/corrections/rtcm2/station_bodies.h"

namespace plotvista::engine::rtcm2 {
namespace {

constexpr double kCentimetre = 0.01;
constexpr double kFineOffsetUnit = kCentimetre / 256;
constexpr double kL2OffsetUnit = kCentimetre / 16;
constexpr double kReferencePointUnit = 0.0001;
constexpr int kReferencePointBits = 38;
constexpr int kHeightBits = 18;
constexpr int kTextLengthBits = 5;
/// Alternating ones and zeros fill up the last word.
constexpr char kFill = '\xAA';

Rtcm23Antenna::Text ReadCountedText(BitReader& in) {
  return in.ReadText<Rtcm23Antenna::Text>(in.Unsigned(kTextLengthBits));
}

}  // namespace

Rtcm23Station ReadStationBody(const Rtcm23Header& header, BitReader& in) {
  return {header, in.ScaledVector(32, kCentimetre)};
}

Rtcm23Text ReadTextBody(const Rtcm23Header& header, BitReader& in) {
  const auto all = in.ReadText<decltype(Rtcm23Text::text)>(static_cast<int>(in.BitsAhead() / 8));
  return {header, all.View().substr(0, all.View().find(kFill))};
}

Rtcm23StationOffsets ReadStationOffsetsBody(const Rtcm23Header& header, BitReader& in) {
  Rtcm23StationOffsets message{.header = header, .l1Offset = in.ScaledVector(8, kFineOffsetUnit)};
  if (header.length > 1) {
    in.Skip(2);
    message.glonass = in.Flag();
    message.antennaTypeFollows = in.Flag();
    message.referencePointFollows = in.Flag();
    const bool hasHeight = !in.Flag();
    const int height = in.Unsigned(kHeightBits);
    if (hasHeight) message.antennaHeight = height * kFineOffsetUnit;
  }
  if (header.length > 2) message.l2Offset = in.ScaledVector(8, kL2OffsetUnit);
  return message;
}

Rtcm23Antenna ReadAntennaBody(const Rtcm23Header& header, BitReader& in) {
  in.Skip(1);
  Rtcm23Antenna message{.header = header, .referencePointFollows = in.Flag()};
  const bool hasSerialNumber = in.Flag();
  message.descriptor = ReadCountedText(in);
  message.setupId = in.Unsigned(8);
  if (hasSerialNumber) {
    in.Skip(3);
    message.serialNumber = ReadCountedText(in);
  }
  return message;
}

Rtcm23ReferencePoint ReadReferencePointBody(const Rtcm23Header& header, BitReader& in) {
  Rtcm23ReferencePoint message{.header = header};
  message.position.x = in.Scaled(kReferencePointBits, kReferencePointUnit);
  in.Skip(2);
  message.position.y = in.Scaled(kReferencePointBits, kReferencePointUnit);
  in.Skip(2);
  message.position.z = in.Scaled(kReferencePointBits, kReferencePointUnit);
  message.glonass = in.Flag();
  if (in.Flag()) message.antennaHeight = in.Unsigned(kHeightBits) * kReferencePointUnit;
  return message;
}

}  // namespace plotvista::engine::rtcm2
