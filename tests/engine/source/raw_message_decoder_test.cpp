#include "engine/source/input/raw_message_decoder.h"

#include <gmock/gmock.h>

#include <random>

#include "tests/support/engine_log/captured_log.h"
#include "tools/sky/receiver_encoder.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::engine {
namespace {

using testing::ElementsAre;

struct Decoded : DataSource {
  std::vector<RoverRawEpoch> epochs;
  std::vector<EphemerisRecord> ephemerides;
  std::vector<IonoUtcBlock> ionoUtc;
  std::vector<SbaInfMessage> sbasInf;
  std::vector<SbaDatMessage> sbasDat;

  void AddRawData(const RoverRawEpoch& epoch) override { epochs.push_back(epoch); }
  void AddEphemeris(const EphemerisRecord& ephemeris) override { ephemerides.push_back(ephemeris); }
  void SetIonoUtc(const IonoUtcBlock& parameters) override { ionoUtc.push_back(parameters); }
  void AddSbasInf(const SbaInfMessage& message) override { sbasInf.push_back(message); }
  void AddSbasDat(const SbaDatMessage& message) override { sbasDat.push_back(message); }

  /// "second:satellite,satellite," for each epoch.
  std::string Summary() const {
    std::string text;
    for (const RoverRawEpoch& epoch : epochs) {
      text += std::to_string(std::lround(epoch.time.seconds)) + ":";
      for (const auto& satellite : epoch.satellites) text += std::to_string(satellite.number.Value()) + ",";
    }
    return text;
  }
};

template <typename Message>
std::string Wire(const Message& message) {
  Bytes bytes;
  AppendBinaryMessage(bytes, message);
  return std::string(AsText(bytes));
}

std::string Mca(int second, std::uint8_t satellite, std::uint8_t remaining = 1) {
  return Wire(McaMessage{
      {.sequenceTag = static_cast<std::uint16_t>(20 * second), .remaining = remaining, .satellite = satellite}});
}
std::string Mbn(std::uint8_t satellite) { return Wire(MbnMessage{.satellite = satellite}); }
std::string Pbn(int second) { return Wire(PbnMessage{.millisecondsOfWeek = 1000 * second}); }

std::string Damaged(std::string message) {
  message[kPayloadOffset + 3] ^= 1;
  return message;
}

Decoded Decode(const std::string& stream) {
  Decoded decoded;
  RawMessageDecoder(decoded).Push(AsBytes(stream));
  return decoded;
}

/// The epoch's messages, with noise, false starts and damaged or cut copies of other messages between them.
std::string WithNoise(const sky::EpochMessages& messages, std::mt19937& random) {
  std::string stream;
  const auto add = [&](const std::string& message) {
    for (auto count = random() % 30; count > 0; --count) stream += static_cast<char>(random());
    const std::string nuisances[] = {"$",
                                     "$DUROV,MC",
                                     "$DUROV,SBA,DAT,",
                                     "$GPGGA,1*00\r\n",
                                     Damaged(Wire(SnvMessage{})),
                                     Wire(IonMessage{}).substr(0, 40),
                                     ""};
    stream += nuisances[random() % std::size(nuisances)] + message;
  };
  add(EncodeTextMessage(*messages.pos));
  for (const McaMessage& message : messages.mca) {
    if (random() % 4 == 0) add(Damaged(Wire(message)));
    add(Wire(message));
  }
  add(Wire(*messages.pbn));
  for (const SnvMessage& message : messages.snv) add(Wire(message));
  for (const SbaDatMessage& message : messages.sbaDat) add(EncodeTextMessage(message));
  return stream;
}

/// The stand-in receiver begins with every satellite long in lock.
void ExpectSameMeasurements(const RoverRawEpoch& decoded, const sky::Epoch& recorded, bool first) {
  ASSERT_EQ(decoded.time.seconds, sky::SecondsOfWeek(recorded.time));
  ASSERT_EQ(decoded.satellites.size(), recorded.observations.size());
  for (const RoverSatMeasurement& satellite : decoded.satellites) {
    const auto observation = std::ranges::find(recorded.observations, satellite.number.Value(), &sky::Observation::prn);
    ASSERT_NE(observation, recorded.observations.end());
    ASSERT_NEAR(satellite.ca.travelTime * kSpeedOfLight, observation->l1.code, 1e-7);
    ASSERT_EQ(satellite.ca.carrierPhase, observation->l1.phase);
    ASSERT_EQ(satellite.ca.snr, std::lround(observation->l1.strength));
    ASSERT_TRUE(first || !observation->l1.lossOfLock || observation->l1.phase == 0 ||
                satellite.ca.warnings.LossOfLock());
  }
}

TEST(RawMessageDecoder, GivesBackARecordingFromANoisyStreamInAnyChunking) {
  sky::Station rover{.track = sky::StandAt(sky::PlaceAt(48, 11, 500))};
  for (int prn = 1; prn <= sky::kGpsSatelliteCount; ++prn) {
    rover.faults.slips.push_back({prn, std::chrono::seconds(20 + prn), 3, true});
    rover.faults.outages.push_back({prn, std::chrono::seconds(100 + prn), std::chrono::seconds(100 + 3 * prn)});
  }
  sky::Recording recording = sky::SimulatedSky().Record(rover, 250);
  for (const sky::Epoch& epoch : recording.epochs) {
    for (const int prn : {129, 137}) {
      const auto second = static_cast<std::uint8_t>(recording.sbasMessages.size());
      recording.sbasMessages.push_back(sky::MakeSbasMessage(epoch.time, prn, Bytes{0x53, 26 << 2, second, '$', '*'}));
    }
  }

  std::mt19937 random(1);
  sky::ReceiverEncoder receiver;
  std::string stream;
  std::vector<SbaDatMessage> sbasSent;
  for (const sky::Epoch& epoch : recording.epochs) {
    const auto messages = receiver.Compose(epoch, recording.navigation, recording.sbasMessages);
    stream += WithNoise(messages, random);
    sbasSent.insert(sbasSent.end(), messages.sbaDat.begin(), messages.sbaDat.end());
  }
  stream += std::string(200, '\n');  // Completes a cut message at the very end.
  ASSERT_EQ(sbasSent.size(), recording.sbasMessages.size());

  for (const std::size_t largestChunk : {1, 50, 100000}) {
    SCOPED_TRACE(largestChunk);
    Decoded decoded;
    RawMessageDecoder decoder(decoded);
    for (ByteSpan rest = AsBytes(stream); !rest.empty();) {
      const std::size_t size = std::min<std::size_t>(rest.size(), 1 + random() % largestChunk);
      decoder.Push(rest.first(size));
      rest = rest.subspan(size);
    }
    ASSERT_EQ(decoded.epochs.size(), recording.epochs.size());
    for (std::size_t i = 0; i < decoded.epochs.size(); ++i) {
      ASSERT_NO_FATAL_FAILURE(ExpectSameMeasurements(decoded.epochs[i], recording.epochs[i], i == 0)) << "epoch " << i;
    }
    EXPECT_TRUE(decoded.sbasDat == sbasSent);
  }
}

TEST(RawMessageDecoder, GroupsMessagesIntoEpochs) {
  const std::tuple<const char*, std::string, const char*> cases[] = {
      {"delivered at its PBN", Mca(1, 5) + Mca(1, 7, 0) + Pbn(1) + Mca(2, 5), "1:5,7,"},
      {"no measurements", Pbn(1) + Pbn(2), "1:2:"},
      {"repeated satellite", Mca(1, 5) + Mca(1, 5) + Pbn(1), "1:5,"},
      {"numbering", Mca(1, 33) + Mca(1, 70) + Mca(1, 121) + Mca(1, 0) + Mca(1, 250) + Pbn(1), "1:65,38,66,"},
      {"lost PBN", Mca(1, 5) + Mca(2, 7) + Pbn(2), "2:7,"},
      {"damaged PBN", Mca(1, 5) + Damaged(Pbn(1)) + Mca(2, 7) + Pbn(2), "2:7,"},
      {"another epoch's PBN", Mca(1, 5) + Pbn(2), "2:"},
      {"the half hour wraps", Mca(1, 5) + Pbn(1801), "1801:5,"},
      {"a message after the last", Mca(1, 5, 0) + Mca(1, 7) + Pbn(1), "1:7,"},
      {"cut measurement", Mca(1, 5) + Mca(1, 6).substr(0, 30) + Mca(1, 7) + Pbn(1), "1:5,7,"},
      {"MBN has no tag", Mbn(5) + Pbn(1) + Mbn(6) + Pbn(2), "1:5,2:6,"},
      {"negative time", Mca(1, 5) + Pbn(-1), ""},
      {"endless text", "$DUROV,SBA," + std::string(5000, 'x') + Mca(1, 5) + Pbn(1), "1:5,"},
  };
  for (const auto& [name, stream, summary] : cases) EXPECT_EQ(Decode(stream).Summary(), summary) << name;

  std::string crowd;
  for (std::uint8_t satellite = 1; satellite <= 40; ++satellite) crowd += Mca(1, satellite);
  EXPECT_EQ(Decode(crowd + Pbn(1)).epochs.at(0).satellites.size(), 24u);
}

TEST(RawMessageDecoder, ConvertsThreeSignalsAndTheOlderForm) {
  const SignalMeasurement l2{.warning = SignalWarning::PossibleSlip, .rawRange = 0.073, .smoothing = {200, -150}};
  const Decoded decoded =
      Decode(Wire(MpcMessage{{.satellite = 9, .elevation = 253, .halfAzimuth = 179},
                             {{{.rawRange = 0.071}, {.rawRange = 0.072}, l2}}}) +
             Wire(MbnMessage{.satellite = 10, .transmitFraction = 0.9375, .elevation = 4550, .azimuth = 271}) + Pbn(0));
  const RoverSatMeasurement& mpc = decoded.epochs.at(0).satellites[0];
  EXPECT_THAT((std::array{mpc.ca.travelTime, mpc.l1p.travelTime, mpc.l2p.travelTime}),
              ElementsAre(0.071, 0.072, 0.073));
  EXPECT_EQ(mpc.elevationDegrees, -3);
  EXPECT_EQ(mpc.azimuthDegrees, 358);
  EXPECT_EQ(mpc.l2p.smoothingCorrection, -1.5);
  EXPECT_EQ(mpc.l2p.smoothingCount, 200);
  EXPECT_TRUE(mpc.l2p.warnings.PossibleSlip());
  const RoverSatMeasurement& mbn = decoded.epochs.at(0).satellites[1];
  EXPECT_EQ(mbn.ca.travelTime, 0.0625);
  EXPECT_EQ(mbn.elevationDegrees, 45);
  EXPECT_EQ(mbn.azimuthDegrees, 270);
}

TEST(RawMessageDecoder, DatesTheOtherSystemsByGpsAndLosesNoEphemeris) {
  // 2026-12-26 is day 1091 of the period from 2024, and noon in Moscow is 09:00 UTC.
  const std::string navigation =
      Wire(SnvMessage{.week = 2450, .timeOfWeek = 600000, .prnIndex = 31}) +
      Wire(IonMessage{.alpha = {1e-8F}, .leapSeconds = 19}) + Wire(SnwMessage{.timeOfWeek = 100, .prnIndex = 9}) +
      Wire(SnvMessage{.week = 2450, .timeOfWeek = 600000, .prnIndex = 32}) +
      Wire(SngMessage{.frameTime = 43200, .day = 1091, .position = {1, 2, 3}, .frequencyChannel = -7, .slot = 3});
  EXPECT_EQ(Decode(navigation).ephemerides.size(), 2u) << "the last one waits for the epoch's end";

  const Decoded decoded = Decode(navigation + Mca(1, 5));
  ASSERT_EQ(decoded.ephemerides.size(), 3u);
  EXPECT_EQ(decoded.ephemerides[0].satellite, SvNumber(32));
  EXPECT_EQ(ToSvIndex(decoded.ephemerides[1].satellite).Prn(), 129);
  EXPECT_EQ(std::get<SbasEphemeris>(decoded.ephemerides[1].orbit).week, 2451);
  EXPECT_EQ(decoded.ephemerides[2].satellite, SvNumber(35));
  const auto& glonass = std::get<GloEphemeris>(decoded.ephemerides[2].orbit);
  EXPECT_EQ(glonass.week, 2450);
  EXPECT_EQ(glonass.timeOfWeek, 6 * kSecondsPerDay + 9 * 3600);
  EXPECT_EQ(glonass.position, (Vector3{1000, 2000, 3000}));
  EXPECT_EQ(glonass.leapSeconds, 19);
  EXPECT_EQ(decoded.ionoUtc.at(0).leapSeconds, 19);
  EXPECT_EQ(GlonassDayToGpsTime(1, 0, {}), (GpsTime{1042, 507600}));
}

TEST(RawMessageDecoder, TakesSbasTextOnlyWithItsChecksum) {
  const SbaInfMessage inUse{2, {120, 126}};
  const std::string text = EncodeTextMessage(inUse);
  const std::string withoutChecksum = text.substr(0, text.find('*')) + "\r\n";
  EXPECT_THAT(Decode(withoutChecksum + Damaged(text) + text).sbasInf, ElementsAre(inUse));
}

TEST(EngineInputRing, TheOtherWriterTakesOverOnlyFromASilentOne) {
  test::CapturedLog log;
  EngineInputRing ring(log.Log(), LogChannel::CorrectionBytes);
  const std::string secondary(33, 's');
  const auto writeSecondary = [&](int times) {
    while (times-- > 0) ring.WriteSecondary(AsBytes(secondary));
  };
  writeSecondary(30);
  ring.WritePrimary(AsBytes("p"));
  writeSecondary(31);
  for (int i = 0; i < 1000; ++i) ring.WritePrimary(AsBytes("-"));
  ring.WritePrimary(AsBytes("q"));

  std::array<std::uint8_t, 100> buffer{};
  EXPECT_EQ(AsText(ring.ReadBlock(buffer)), "p" + secondary + "q");
  EXPECT_FALSE(ring.HasData());
  EXPECT_EQ(log.Text(LogChannel::CorrectionBytes), "p" + secondary + "q");
  EXPECT_EQ(log.Text(LogChannel::Rtcm),
            "Switch rtcm source from Primary to Secondary\nSwitch rtcm source from Secondary to Primary\n");
}

}  // namespace
}  // namespace plotvista::engine
