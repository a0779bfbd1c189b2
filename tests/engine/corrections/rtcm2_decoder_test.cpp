#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "engine/corrections/rtcm2/decoder.h"
#include "tests/engine/corrections/decoding.h"
#include "tests/support/rtcm/rtcm_streams.h"
#include "tests/support/shell_command.h"

namespace plotvista::engine {
namespace {

using namespace test;
using testing::ElementsAre;
using testing::FieldsAre;
using testing::HasSubstr;
using Encoder = Rtcm23Encoder;

std::optional<Rtcm23Message> TryRead(int type, const BitFields& fields) {
  Bytes body = PackFields(fields);
  body.resize((body.size() + 2) / 3 * 3);
  return Rtcm23MessageReader().Read({.type = type, .length = static_cast<int>(body.size() / 3)}, body);
}

template <typename Record>
Record Read(int type, const BitFields& fields) {
  return std::get<Record>(TryRead(type, fields).value());
}

std::vector<int> PrnsOf(ByteSpan stream) {
  std::vector<int> prns;
  for (const auto& message : DecodeRtcm23(stream, 1).All<Rtcm23Corrections>()) {
    for (const Rtcm23Correction& satellite : message.satellites) prns.push_back(satellite.prn);
  }
  return prns;
}

/// Type 9 messages of four words each, for satellites 1 to `count`, two of each time.
Encoder Beacon(int count, int idleBits = 0) {
  Encoder encoder;
  encoder.AddIdleBits(idleBits);
  for (int prn = 1; prn <= count; ++prn) {
    encoder.Add({.type = 9, .zCount = 6.0 * (prn / 2)}, Encoder::Correction(prn, 0x6666, 0x66, 0x66));
  }
  return encoder;
}

TEST(Rtcm23Decoder, ReadsCorrectionsAsGpsdecodeDoes) {
  const BitFields body =
      Encoder::Correction(32, -617, 21, 200) + BitFields{{1, 1}, {2, 2}, {7, 5}, {100, 16}, {-3, 8}, {9, 8}};
  Encoder encoder;
  for (int i = 0; i < 3; ++i)
    encoder.Add({.type = 1, .stationId = 17, .zCount = 3599.4, .sequence = 5, .health = 2}, body);

  const std::string report = RunCommand({"gpsdecode"}, std::string(AsText(encoder.Stream()))).output;
  EXPECT_THAT(report, HasSubstr(R"("station_id":17,"zcount":3599.4,"seqnum":5,"length":4,"station_health":2)"));
  EXPECT_THAT(report, HasSubstr(R"("udre":0,"iod":200,"prc":-12.340,"rrc":0.042)"));
  EXPECT_THAT(report, HasSubstr(R"("ident":7,"udre":2,"iod":9,"prc":32.000,"rrc":-0.096)"));

  const Rtcm23Corrections message = DecodeRtcm23(encoder.Stream()).All<Rtcm23Corrections>().at(0);
  EXPECT_THAT(message.header, FieldsAre(1, 17, testing::DoubleEq(3599.4), 5, 2, 4));
  EXPECT_THAT(message.satellites,
              ElementsAre(FieldsAre(0, 32, -12.34f, 0.042f, 200), FieldsAre(2, 7, 32.f, -0.096f, 9)));
}

TEST(Rtcm23Decoder, LosesNoMessageAtAnyBitOrPolarity) {
  for (int idleBits = 0; idleBits < 31; ++idleBits) {
    for (const bool inverted : {false, true}) {
      EXPECT_THAT(PrnsOf(Beacon(5, idleBits).Stream(inverted)), ElementsAre(1, 2, 3, 4, 5)) << idleBits << inverted;
    }
  }
}

TEST(Rtcm23Decoder, ADamagedOrMissingByteCostsOneMessage) {
  const Bytes clean = Beacon(4).Stream();
  for (std::size_t at = 20; at < 40; ++at) {
    Bytes damaged = clean;
    damaged[at] ^= 1 << at % 6;
    EXPECT_THAT(PrnsOf(damaged), ElementsAre(1, 3, 4)) << at;
    damaged.erase(damaged.begin() + at);
    EXPECT_THAT(PrnsOf(damaged), ElementsAre(1, 3, 4)) << at;
  }
}

TEST(Rtcm23Decoder, PassesOverSentencesAndForeignBytesInsideAMessage) {
  for (const std::string& text :
       {std::string("$GPGLL,4916.45,N,12311.12,W*31\r\n"), std::string("$DIRAD,RST\r\n"), std::string("$$SKabcdef"),
        std::string("$$Q1"), "$" + std::string(80, 'x'), "$P" + std::string(127, 'x'), std::string("\r\n\x80\xFF")}) {
    Bytes stream = Beacon(2).Stream();
    stream.insert(stream.begin() + 13, text.begin(), text.end());
    EXPECT_THAT(PrnsOf(stream), ElementsAre(1, 2)) << text;
  }
}

TEST(Rtcm23Decoder, GroupsMeasurementsByTimeAndKeepsOnlyGpsL1) {
  const BitFields glonass{{1, 3}, {4, 5}, {0, 40}};
  Encoder encoder;
  encoder.Add({.type = 18, .zCount = 0.6}, Encoder::MeasurementTime(400000) + Encoder::CarrierPhase(3, -1.5));
  encoder.Add({.type = 18, .zCount = 0.6}, Encoder::MeasurementTime(400000, 2) + Encoder::CarrierPhase(3, 99));
  encoder.Add({.type = 18, .zCount = 30}, Encoder::MeasurementTime(0) + glonass);
  encoder.Add({.type = 19, .zCount = 0.6}, Encoder::MeasurementTime(410000) + Encoder::Pseudorange(3, 8e7));
  encoder.Add({.type = 19, .zCount = 0.6}, Encoder::MeasurementTime(410001) + Encoder::Pseudorange(3, 2e7));
  encoder.Add({.type = 3, .zCount = 0.6}, {{1, 32}, {2, 32}, {3, 32}});

  RTCMBitStream stream;
  RTCM23Decoder decoder(stream);
  RTCM30MessageStore store;
  ASSERT_GT(stream.Push(encoder.Stream()), 0u);
  ASSERT_EQ(decoder.DecodeEpoch(store), DecodeStatus::Done);
  EXPECT_EQ(decoder.State(), RTCM23Decoder::EpochState::EndedByNextEpoch);
  EXPECT_EQ(std::get<Rtcm23CarrierPhases>(store.Take23(18).value()).satellites[0].phase, -1.5);
  EXPECT_EQ(std::get<Rtcm23Pseudoranges>(store.Take23(19).value()).satellites[0].pseudorange, 8e7);
  ASSERT_EQ(decoder.DecodeEpoch(store), DecodeStatus::Done);
  EXPECT_EQ(decoder.State(), RTCM23Decoder::EpochState::EndedByMessage);
  EXPECT_EQ(store.FirstPending23(), 3);
  EXPECT_EQ(decoder.DecodeEpoch(store), DecodeStatus::NeedInput);

  const Bytes noise(kRtcmSearchLimit, 0xD3);
  ASSERT_EQ(stream.Push(noise), noise.size());
  EXPECT_EQ(decoder.DecodeEpoch(store), DecodeStatus::WrongFormat);
  EXPECT_EQ(stream.Ahead().size(), noise.size());
}

TEST(Rtcm23Decoder, AttachesSbasMeasurementsOnceAndOnlyToTheirOwnTime) {
  Encoder encoder;
  const BitFields phases = Encoder::MeasurementTime(5000) + Encoder::CarrierPhase(3, 1);
  encoder.Add({.type = 59}, TextFields("S18") + Encoder::MeasurementTime(0) + Encoder::CarrierPhase(10, 7));
  encoder.Add({.type = 59}, TextFields("S19") + Encoder::MeasurementTime(0) + Encoder::Pseudorange(10, 4e7));
  encoder.Add({.type = 18}, phases);
  encoder.Add({.type = 1}, Encoder::Correction(1, 0, 0, 0));
  encoder.Add({.type = 18}, phases);
  encoder.Add({.type = 19, .zCount = 0.6}, Encoder::MeasurementTime(0) + Encoder::Pseudorange(3, 2e7));
  encoder.Add({.type = 1, .zCount = 0.6}, Encoder::Correction(1, 0, 0, 0));

  const auto decoded = DecodeRtcm23(encoder.Stream());
  const auto carriers = decoded.All<Rtcm23CarrierPhases>();
  ASSERT_EQ(carriers.size(), 2u);
  EXPECT_THAT(carriers[0].sbasSatellites, ElementsAre(FieldsAre(FieldsAre(false, false, false, 10), 0, 0, 7.0)));
  EXPECT_TRUE(carriers[1].sbasSatellites.empty());
  EXPECT_TRUE(decoded.All<Rtcm23Pseudoranges>().at(0).sbasSatellites.empty());
  EXPECT_TRUE(decoded.All<Rtcm23OtherMessage>().empty());
}

TEST(Rtcm23Messages, LeaveOutUnusableAndSurplusSatellites) {
  BitFields corrections = Encoder::Correction(1, -32768, 0, 0) + Encoder::Correction(2, 0, -128, 0);
  for (int prn = 3; prn <= 18; ++prn) corrections = corrections + Encoder::Correction(prn, prn, 0, 0);
  Encoder encoder;
  encoder.Add({.type = 1}, corrections);
  EXPECT_THAT(PrnsOf(encoder.Stream()), ElementsAre(3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16));

  BitFields phases = Encoder::MeasurementTime(600000);
  for (int prn = 1; prn <= 15; ++prn) phases = phases + Encoder::CarrierPhase(prn, 0);
  EXPECT_EQ(Read<Rtcm23CarrierPhases>(18, phases).satellites.back().signal.id, 14);

  BitFields area = TextFields("AdV") + BitFields{{0, 8}, {0xFFFFF0, 32}};
  for (int i = 0; i < 12; ++i)
    area = area + BitFields{{50, 8}, {1, 4}, {0b10, 2}, {-25, 10}, {50, 11}, {75, 10}, {-400, 11}};
  const auto message = Read<Rtcm23AreaCorrections>(59, area);
  EXPECT_EQ(message.satellites.front().prn, 5);
  EXPECT_EQ(message.satellites.back().prn, 16);
  EXPECT_THAT(message.satellites.back(), FieldsAre(16, 50, 1, -1.f, 0.5f, 3.f, -4.f));
}

TEST(Rtcm23Messages, RefuseImpossibleBodies) {
  EXPECT_FALSE(TryRead(18, Encoder::MeasurementTime(600001)));
  EXPECT_FALSE(TryRead(19, Encoder::MeasurementTime(0) + BitFields{{0, 24}}));
  EXPECT_FALSE(TryRead(59, TextFields("S18")));
  EXPECT_FALSE(TryRead(23, {{31, 8}, {0, 16}}));
  EXPECT_FALSE(TryRead(24, {{0, 48}, {0, 48}}));
  EXPECT_FALSE(Rtcm23MessageReader::Accepts({.type = 3, .length = 5}));
  EXPECT_FALSE(Rtcm23MessageReader::Accepts({.type = 1, .length = 0}));
  EXPECT_FALSE(Rtcm23MessageReader::Accepts({.type = 6, .length = 1}));
}

TEST(Rtcm23Messages, DescribeTheStation) {
  const auto offsets =
      Read<Rtcm23StationOffsets>(22, {{64, 8}, {0, 16}, {0b000100, 6}, {51200, 18}, {0, 16}, {-16, 8}});
  EXPECT_DOUBLE_EQ(offsets.l1Offset.x, 0.0025);
  EXPECT_DOUBLE_EQ(offsets.antennaHeight.value(), 2);
  EXPECT_DOUBLE_EQ(offsets.l2Offset.z, -0.01);

  const auto antenna = Read<Rtcm23Antenna>(
      23, BitFields{{0b011, 3}, {4, 5}} + TextFields("NONE") + BitFields{{6, 8}, {2, 8}} + TextFields("42"));
  EXPECT_THAT(antenna, FieldsAre(testing::_, true, "NONE", 6, "42"));

  const auto point =
      Read<Rtcm23ReferencePoint>(24, {{-38692975138, 38}, {0, 2}, {-1, 38}, {0, 2}, {5, 38}, {1, 2}, {15000, 18}});
  EXPECT_LT(Distance(point.position, {-3869297.5138, -0.0001, 0.0005}), 1e-8);
  EXPECT_DOUBLE_EQ(point.antennaHeight.value(), 1.5);
  EXPECT_EQ(Read<Rtcm23Text>(16, TextFields("Test\xAA\xAA")).text.View(), "Test");
}

TEST(Rtcm23Messages, CarryMeasurementCorrections) {
  const BitFields head = Encoder::MeasurementTime(0) + BitFields{{0, 3}, {12, 5}};
  EXPECT_THAT(Read<Rtcm23CarrierCorrections>(20, head + BitFields{{1, 3}, {30, 5}, {77, 8}, {-384, 24}}).satellites,
              ElementsAre(FieldsAre(testing::_, 1, 30, 77, -1.5)));
  EXPECT_THAT(
      Read<Rtcm23PseudorangeCorrections>(21, head + BitFields{{2, 4}, {1, 1}, {3, 3}, {77, 8}, {-25, 16}, {-4, 8}})
          .satellites,
      ElementsAre(FieldsAre(testing::_, false, 2, 3, 77, -8.0, -4)));
}

TEST(Rtcm23Decoder, RecoversFromRandomBitsAndRandomMessages) {
  std::mt19937 random(23);
  Encoder encoder;
  for (int i = 0; i < 3000; ++i) {
    BitFields body = i % 3 == 0 ? TextFields(std::array{"AdV", "S18", "S19"}[random() % 3]) : BitFields{};
    for (auto words = random() % 31; words > 0; --words) body.push_back({static_cast<std::int64_t>(random()), 24});
    encoder.Add({.type = i % 64, .zCount = 0.6 * (i / 4)}, body);
    encoder.AddIdleBits(static_cast<int>(random() % 3));
  }
  Bytes stream = encoder.Stream();
  for (int i = 0; i < 1000; ++i) stream[random() % stream.size()] = static_cast<std::uint8_t>(random());
  EXPECT_EQ(PrnsOf(Join({stream, Beacon(20).Stream()})).back(), 20);
}

}  // namespace
}  // namespace plotvista::engine
