#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "engine/corrections/rtcm3/decoder.h"
#include "engine/corrections/rtcm3/message_reader.h"
#include "tests/engine/corrections/decoding.h"
#include "tests/support/rtcm/rtcm_streams.h"

namespace plotvista::engine {
namespace {

using namespace test;
using testing::ElementsAre;

Bytes Observations(int number, std::uint32_t timeMs, bool synchronous = false) {
  Rtcm3Observations message{.number = number, .timeMs = timeMs, .synchronous = synchronous};
  message.satellites.push_back({.id = 5, .pseudorange = 1000});
  return Rtcm3FrameOf(message);
}

Bytes Damaged(Bytes frame) {
  frame.back() ^= 1;
  return frame;
}

std::vector<std::vector<int>> NumbersOf(const Decoded<Rtcm3Message>& decoded) {
  std::vector<std::vector<int>> numbers;
  for (const auto& epoch : decoded.epochs) {
    std::ranges::transform(epoch, std::back_inserter(numbers.emplace_back()), MessageNumber);
  }
  return numbers;
}

template <typename Record>
Record Read(const BitFields& fields) {
  return std::get<Record>(ReadRtcm3Message(PackFields(fields)).value());
}

// The example of RTCM 10403, section 4.2.
TEST(Rtcm3Decoder, ReadsAndWritesThePublishedFrames) {
  const Bytes frame{0xD3, 0x00, 0x13, 0x3E, 0xD7, 0xD3, 0x02, 0x02, 0x98, 0x0E, 0xDE, 0xEF, 0x34,
                    0xB4, 0xBD, 0x62, 0xAC, 0x09, 0x41, 0x98, 0x6F, 0x33, 0x36, 0x0B, 0x98};
  const Rtcm3Station station = DecodeRtcm3(Join({frame, Observations(1002, 0)}), 1).All<Rtcm3Station>().at(0);
  EXPECT_EQ(station.stationId, 2003);
  EXPECT_LT(Distance(station.position, {1114104.5999, -4850729.7108, 3975521.4643}), 1e-8);
  EXPECT_EQ(Rtcm3FrameOf(station), frame);
  EXPECT_THAT(Rtcm3Frame(Bytes{}), ElementsAre(0xD3, 0, 0, 0x47, 0xEA, 0x4B));
  EXPECT_EQ(Rtcm3Frame(Bytes(1023)).size(), 1029u);
  EXPECT_EQ(Rtcm3Frame(Bytes(1024)).size(), 0u);
}

TEST(Rtcm3Decoder, EndsAnEpochAtItsLastMessageOrElseAtTheNextTime) {
  const Bytes station = Rtcm3FrameOf(Rtcm3Station{.number = 1005});
  const Bytes stream = Join({Observations(1004, 1000, true), station, Observations(1002, 1000, true),
                             Observations(1001, 2000), station, Observations(1003, 3000)});
  EXPECT_THAT(NumbersOf(DecodeRtcm3(stream, 1)),
              ElementsAre(ElementsAre(1002, 1004, 1005), ElementsAre(1001), ElementsAre(1003, 1005)));
}

TEST(Rtcm3Decoder, AnotherSystemsMessageOfTheStationEndsItsGpsEpoch) {
  const auto other = [](int number, int stationId, bool moreFollow) {
    const int timeBits = number < 1071 ? 27 : 30;
    return Rtcm3Frame(BitFields{{number, 12}, {stationId, 12}, {7605000, timeBits}, {moreFollow, 1}, {0, 60}});
  };
  const Bytes open = Observations(1004, 1000, true);
  const std::pair<Bytes, std::size_t> cases[] = {
      {other(1012, 0, false), 1}, {other(1087, 0, false), 1}, {Join({other(1012, 0, true), other(1127, 0, false)}), 1},
      {other(1012, 0, true), 0},  {other(1012, 5, false), 0}, {other(1230, 0, false), 0}};
  for (const auto& [following, epochs] : cases) {
    EXPECT_EQ(DecodeRtcm3(Join({other(1012, 0, false), open, following}), 1).epochs.size(), epochs);
  }
}

TEST(Rtcm3Decoder, StaysInsideCheckedFramesAndSearchesAllOtherBytes) {
  const Bytes good = Observations(1002, 1000);
  const ByteSpan body = RTCM30Transport::BodyOf(good);
  const Bytes tooShort = Rtcm3Frame(body.first(body.size() - 1));
  const Bytes tooLong = Rtcm3Frame(Join({Bytes(body.begin(), body.end()), Observations(1001, 9000)}));
  const Bytes stream = Join({tooShort, tooLong, {0xD3}, Observations(1003, 2000), Bytes(1029)});
  EXPECT_THAT(NumbersOf(DecodeRtcm3(stream)), ElementsAre(ElementsAre(1002), ElementsAre(1003)));
}

TEST(Rtcm3Decoder, GivesUpAStreamOfNoiseOrDamageAndLeavesItsBytes) {
  const Bytes bad = Damaged(Rtcm3Frame(Bytes(5)));
  for (const Bytes& rubbish : {Bytes(kRtcmSearchLimit, 'x'), Join({bad, bad, bad, bad, bad})}) {
    RTCMBitStream stream;
    RTCM30Decoder decoder(stream);
    RTCM30MessageStore store;
    ASSERT_EQ(stream.Push(ByteSpan(rubbish).first(rubbish.size() - 1)), rubbish.size() - 1);
    EXPECT_EQ(decoder.DecodeEpoch(store), DecodeStatus::NeedInput);
    ASSERT_EQ(stream.Push(ByteSpan(rubbish).last(1)), 1u);
    EXPECT_EQ(decoder.DecodeEpoch(store), DecodeStatus::WrongFormat);
    EXPECT_EQ(stream.Ahead().size(), rubbish.size());
  }
}

TEST(Rtcm3Decoder, CountsOneDamagedFrameOnceHoweverManyPreamblesItHolds) {
  const Bytes falseStart{0xD3, 0, 0, 1, 2, 3};
  const Bytes bad = Damaged(Rtcm3Frame(Join(std::vector(8, falseStart))));
  const auto decoded = DecodeRtcm3(Join({Observations(1002, 0), bad, Observations(1002, 1000)}));
  EXPECT_EQ(decoded.epochs.size(), 2u);
  EXPECT_EQ(decoded.formatFailures, 0);
}

TEST(Rtcm3Messages, AreKeptOrPassedOnOnceTheyAreRead) {
  struct : NetworkMessageSink {
    void AddNetworkAuxStation(const Rtcm3AuxStation&) override { ++count; }
    void AddNetworkIono(const Rtcm3NetworkCorrections&) override { ++count; }
    void AddNetworkGeometric(const Rtcm3NetworkCorrections&) override { ++count; }
    void AddNetworkCombined(const Rtcm3NetworkCorrections&) override { ++count; }
    int count = 0;
  } network;
  RTCM30MessageStore store(&network);
  int kept = 0;
  for (int number = 0; number < 4096; ++number) {
    Bytes body = PackFields({{number, 12}, {0, 12}});
    body.resize(100);
    const auto message = ReadRtcm3Message(body);
    const auto* observations = message ? std::get_if<Rtcm3Observations>(&*message) : nullptr;
    if (!message || (observations && !observations->IsGps())) continue;  // Those only end an epoch.
    const int passedOn = network.count;
    store.Put30(*message);
    const bool isKept = store.Take30(number).has_value();
    EXPECT_TRUE(isKept || network.count > passedOn) << number;
    kept += isKept;
  }
  EXPECT_GE(kept, 8);
}

TEST(Rtcm3Messages, KeepMissingValuesApartFromZeroAndDropWhatDoesNotFit) {
  BitFields body{{1003, 12}, {7, 12}, {5000, 30}, {0, 1}, {26, 5}, {0, 4}};
  body = body +
         BitFields{{1, 6}, {0, 1}, {0x80000, 24}, {0x80000, 20}, {30, 7}, {0, 2}, {0x2000, 14}, {0x80000, 20}, {30, 7}};
  for (int id = 2; id <= 26; ++id) body = body + BitFields{{id, 6}, {0, 52}, {0, 43}};
  const auto message = Read<Rtcm3Observations>(body);
  ASSERT_EQ(message.satellites.size(), 24u);
  const Rtcm3Satellite& missing = message.satellites[0];
  EXPECT_FALSE(missing.pseudorange || missing.l1.phaserangeMinusPseudorange || missing.l2MinusL1Pseudorange ||
               missing.l2.phaserangeMinusPseudorange);
  EXPECT_EQ(missing.l1.lock, 36);
  EXPECT_EQ(missing.l2.lock, 30);
  EXPECT_EQ(message.satellites[23].id, 24);
  EXPECT_EQ(message.satellites[23].l1.phaserangeMinusPseudorange, 0.0);

  const auto antenna = Read<Rtcm3Antenna>(BitFields{{1008, 12}, {7, 12}, {40, 8}} + TextFields(std::string(40, 'A')) +
                                          BitFields{{9, 8}, {2, 8}} + TextFields("42"));
  EXPECT_EQ(antenna.descriptor.View(), std::string(31, 'A'));
  EXPECT_EQ(antenna.setupId, 9);
  EXPECT_EQ(antenna.serialNumber.View(), "42");
}

struct NetworkRecorder : NetworkMessageSink {
  void AddNetworkAuxStation(const Rtcm3AuxStation& message) override { station = message; }
  void AddNetworkIono(const Rtcm3NetworkCorrections& message) override { iono = message; }
  void AddNetworkGeometric(const Rtcm3NetworkCorrections& message) override { geometric = message; }
  void AddNetworkCombined(const Rtcm3NetworkCorrections& message) override { combined = message; }

  Rtcm3AuxStation station;
  Rtcm3NetworkCorrections iono, geometric, combined;
};

TEST(Rtcm3Messages, OfANetworkGoStraightToTheSink) {
  const auto corrections = [](int number, const BitFields& values) {
    return Rtcm3Frame(
        BitFields{
            {number, 12}, {3, 8}, {1, 4}, {6047999, 23}, {1, 1}, {17, 12}, {18, 12}, {1, 4}, {31, 6}, {1, 2}, {5, 3}} +
        values);
  };
  const Bytes station = Rtcm3Frame(
      BitFields{{1014, 12}, {3, 8}, {1, 4}, {4, 5}, {17, 12}, {18, 12}, {-4000, 20}, {8000, 21}, {-1500, 23}});
  NetworkRecorder network;
  DecodeRtcm3(Join({station, corrections(1015, {{-200, 17}}), corrections(1016, {{300, 17}, {77, 8}}),
                    corrections(1017, {{-400, 17}, {78, 8}, {500, 17}})}),
              100, &network);

  EXPECT_EQ(network.station.auxStationId, 18);
  EXPECT_DOUBLE_EQ(network.station.latitudeDifference, -0.1);
  EXPECT_DOUBLE_EQ(network.station.longitudeDifference, 0.2);
  EXPECT_DOUBLE_EQ(network.station.heightDifference, -1.5);
  EXPECT_DOUBLE_EQ(network.iono.time, 604799.9);
  EXPECT_THAT(network.iono.satellites, ElementsAre(testing::FieldsAre(31, 1, 5, 0.f, 0, -0.1f)));
  EXPECT_THAT(network.geometric.satellites, ElementsAre(testing::FieldsAre(31, 1, 5, 0.15f, 77, 0.f)));
  EXPECT_THAT(network.combined.satellites, ElementsAre(testing::FieldsAre(31, 1, 5, -0.2f, 78, 0.25f)));
}

TEST(Rtcm3Decoder, RecoversFromRandomBytesAndRandomMessages) {
  std::mt19937 random(3);
  const auto randomBytes = [&](std::size_t count) {
    Bytes bytes(count);
    std::ranges::generate(bytes, std::ref(random));
    return bytes;
  };
  std::vector<Bytes> parts;
  for (int i = 0; i < 2000; ++i) {
    parts.push_back(Rtcm3Frame(Join({PackFields({{1000 + i % 20, 12}}), randomBytes(random() % 500)})));
    parts.push_back(randomBytes(i % 100 == 0 ? 5000 : random() % 20));
  }
  parts.insert(parts.end(), {Observations(1002, 1234), Bytes(1029)});
  NetworkRecorder network;
  EXPECT_EQ(DecodeRtcm3(Join(parts), 20000, &network).All<Rtcm3Observations>().back().timeMs, 1234u);
}

}  // namespace
}  // namespace plotvista::engine
