#include "wire/binary_messages.h"

#include <gtest/gtest.h>

#include <numeric>

#include "base/checksums.h"

namespace plotvista {
namespace {

/// A message whose data byte n has the value n + 1, so that a field's value tells its offset.
Bytes CountingMessage(ReceiverMessageType type) {
  const ReceiverMessageKind& kind = MessageKindOf(type);
  Bytes data(kind.dataSize);
  std::iota(data.begin(), data.end(), 1);
  Bytes message;
  ByteWriter out(message, ByteOrder::Big);
  out.Append(AsBytes(std::string(kind.header) + ","));
  out.Append(data);
  kind.checksum == ChecksumKind::WordSum ? out.U16(WordSum16(data, ByteOrder::Big)) : out.U8(XorBytes(data));
  out.Append(AsBytes("\r\n"));
  return message;
}

template <typename Message>
Message Counting() {
  return ParseBinaryMessage<Message>(CountingMessage(Message::kType)).value();
}

/// Where in a counting message these fields came from.
template <typename... Field>
std::vector<int> Offsets(Field... field) {
  return {std::bit_cast<std::array<std::uint8_t, sizeof field>>(field).back() - 1 ...};
}

TEST(BinaryMessages, FieldsLieAtTheirOffsets) {
  const auto [header, signal] = Counting<McaMessage>();
  EXPECT_EQ(Offsets(header.sequenceTag, header.remaining, header.satellite, header.elevation, header.halfAzimuth,
                    header.channel, signal.warning, signal.goodBad, signal.polarity, signal.signalToNoise,
                    signal.phaseQuality, signal.fullPhase, signal.rawRange, signal.doppler, signal.smoothing.count),
            (std::vector{0, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 20, 28, 32}));

  const auto mpc = Counting<MpcMessage>();
  EXPECT_EQ(Offsets(mpc.signals[0].warning, mpc.signals[1].warning, mpc.signals[2].fullPhase),
            (std::vector{7, 36, 70}));

  const auto mbn = Counting<MbnMessage>();
  EXPECT_EQ(Offsets(mbn.remaining, mbn.satellite, mbn.channel, mbn.polarity, mbn.goodBad, mbn.warning,
                    mbn.signalToNoise, mbn.transmitFraction, mbn.doppler, mbn.fullPhase, mbn.elevation, mbn.azimuth),
            (std::vector{1, 2, 3, 8, 9, 10, 11, 12, 20, 24, 36, 38}));

  const auto pbn = Counting<PbnMessage>();
  EXPECT_EQ(Offsets(pbn.siteName[0], pbn.position[0], pbn.clockOffset, pbn.velocity[0], pbn.clockDrift, pbn.pdop),
            (std::vector{4, 8, 32, 36, 48, 52}));

  const auto snv = Counting<SnvMessage>();
  EXPECT_EQ(Offsets(snv.timeOfWeek, snv.tgd, snv.iodc, snv.toc, snv.af2, snv.af1, snv.af0, snv.iode, snv.deltaN, snv.m0,
                    snv.eccentricity, snv.sqrtA, snv.toe, snv.cic, snv.crc, snv.cis, snv.crs, snv.cuc, snv.cus,
                    snv.omega0, snv.omega, snv.i0, snv.omegaDot, snv.iDot, snv.accuracy, snv.health, snv.prnIndex),
            (std::vector{2,  6,  10, 14, 18, 22, 26, 30,  34,  38,  46,  54,  62, 66,
                         70, 74, 78, 82, 86, 90, 98, 106, 114, 118, 122, 124, 128}));

  const auto sng = Counting<SngMessage>();
  EXPECT_EQ(Offsets(sng.day, sng.referenceTime, sng.frequencyOffset, sng.clockBias, sng.position[0], sng.velocity[0],
                    sng.acceleration[0], sng.systemClockTerm, sng.issue, sng.health, sng.frequencyChannel, sng.slot),
            (std::vector{4, 6, 10, 14, 18, 42, 54, 66, 74, 76, 77, 79}));

  const auto snw = Counting<SnwMessage>();
  EXPECT_EQ(Offsets(snw.accuracy, snw.referenceTime, snw.position[0], snw.velocity[0], snw.acceleration[0],
                    snw.clockBias, snw.clockDrift, snw.timeOfWeek, snw.weekLowByte, snw.prnIndex),
            (std::vector{1, 2, 6, 30, 42, 54, 58, 62, 66, 67}));

  const auto ion = Counting<IonMessage>();
  EXPECT_EQ(Offsets(ion.alpha[0], ion.beta[0], ion.utcReferenceTime, ion.leapSeconds), (std::vector{0, 16, 48, 60}));
}

template <typename Message>
void ExpectRoundTrip(std::size_t size) {
  Bytes message;
  AppendBinaryMessage(message, Counting<Message>());
  EXPECT_EQ(message.size(), size);
  EXPECT_EQ(IdentifyMessage(message), Message::kType);
  EXPECT_TRUE(PassesChecksum(Message::kType, message));
  EXPECT_EQ(ParseBinaryMessage<Message>(message), Counting<Message>());
  message[size - 6] ^= 0x10;
  EXPECT_FALSE(PassesChecksum(Message::kType, message));
  message.pop_back();
  EXPECT_FALSE(ParseBinaryMessage<Message>(message));
}

TEST(BinaryMessages, EncodedMessagesComeBackAndDamageIsSeen) {
  ExpectRoundTrip<McaMessage>(50);
  ExpectRoundTrip<MpcMessage>(108);
  ExpectRoundTrip<MbnMessage>(55);
  ExpectRoundTrip<PbnMessage>(69);
  ExpectRoundTrip<SnvMessage>(145);
  ExpectRoundTrip<SngMessage>(95);
  ExpectRoundTrip<SnwMessage>(83);
  ExpectRoundTrip<IonMessage>(89);
}

TEST(BinaryMessages, SmoothingIsSignAndMagnitude) {
  Bytes message;
  AppendBinaryMessage(message, McaMessage{.signal = {.smoothing = {200, -0x123}}});
  EXPECT_EQ(ByteReader(ByteSpan(message).subspan(kPayloadOffset + 32), ByteOrder::Big).U32(), 0xC8800123);
  EXPECT_FLOAT_EQ(ParseBinaryMessage<McaMessage>(message)->signal.smoothing.Metres(), -2.91f);
}

TEST(BinaryMessages, OlderMeasurementsConvert) {
  const McaMessage mca = ToMcaMessage({.transmitFraction = 0.9375, .elevation = 4550, .azimuth = 271});
  EXPECT_EQ(mca.signal.rawRange, 0.0625);
  EXPECT_EQ(mca.header.elevation, 45);
  EXPECT_EQ(mca.header.halfAzimuth, 135);
}

TEST(BinaryMessages, FileBlocksAreLittleEndianWithAFullWeek) {
  EXPECT_EQ(ToFileBlock(Counting<SnvMessage>())[126], 128);

  const SnwMessage snw{.issue = 7, .velocity = {1.5f}, .clockDrift = 0.25f, .timeOfWeek = 600000, .weekLowByte = 0xFF};
  const EphemerisFileBlock block = ToFileBlock(snw, snw.WeekNear(2560));
  ByteReader in(block, ByteOrder::Little);
  EXPECT_EQ(in.U16(), 2559);
  EXPECT_EQ(in.U32(), 600000u);
  EXPECT_EQ(in.U8(), 7);
  in.Seek(36);
  EXPECT_EQ(in.F64(), 1.5);
  in.Seek(88);
  EXPECT_EQ(in.F32(), 0.25f);
}

}  // namespace
}  // namespace plotvista
