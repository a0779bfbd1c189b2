#include <gmock/gmock.h>

#include "receiver/internal/receiver_data_decoder.h"
#include "tests/support/receiver/test_link.h"

namespace plotvista {
namespace {

using testing::ElementsAre;
using Record = test::RecorderSpy::Record;

/// Ends when it has been read.
struct ScriptedSource : ReceiverByteSource {
  std::optional<std::size_t> Read(MutableByteSpan buffer) override {
    const std::size_t count = bytes.copy(reinterpret_cast<char*>(buffer.data()), buffer.size());
    bytes.erase(0, count);
    return count;
  }
  bool IsClosed() const override { return bytes.empty(); }
  Milliseconds Now() const override { return {}; }
  void Sleep(Milliseconds) override {}

  std::string bytes;
};

const PosMessage kStanding{.satelliteCount = 6, .latitude = 48, .longitude = 11};

McaMessage Mca(std::size_t remaining, std::uint8_t satellite, std::uint8_t channel) {
  return {{0, static_cast<std::uint8_t>(remaining), satellite, 40, 100, channel},
          {.goodBad = kMeasurementUsed, .signalToNoise = 45}};
}

PbnMessage Pbn(int second) { return {.millisecondsOfWeek = 1000 * second, .position = {4e6, 8e5, 4.7e6}, .pdop = 150}; }

struct Decoder : testing::Test, test::TestLink {
  template <typename Message>
  std::string Receive(const Message& message) {
    if constexpr (requires { Message::kType; }) {
      Bytes bytes;
      AppendBinaryMessage(bytes, message);
      source.bytes = AsText(bytes);
    } else {
      source.bytes = EncodeTextMessage(message);
    }
    std::string sent = source.bytes;
    reader.Run();
    return sent;
  }

  void ReceiveTime(WeekTime gps) { Receive(ZdaMessage{GpsTimeToCalendar(gps - 18)}); }

  void ReceiveEpoch(double second, std::vector<std::uint8_t> satellites = {1, 2, 3, 4}, PosMessage pos = kStanding,
                    PbnMessage pbn = Pbn(0)) {
    Receive(pos);
    std::uint8_t channel = 0;
    for (const std::uint8_t satellite : satellites) {
      ++channel;
      Receive(Mca(satellites.size() - channel, satellite, channel));
    }
    pbn.millisecondsOfWeek = static_cast<int>(std::lround(1000 * second));
    Receive(pbn);
  }

  ScriptedSource source;
  ReceiverMessageReader reader{source};
  ReceiverDataDecoder decoder{reader, engine, recorder};
};

TEST_F(Decoder, IgnoresEpochsUntilItHasACredibleTimeAndThenKeepsTheDeviceClock) {
  Receive(ZdaMessage{{2006, 5, 1}});
  ReceiveEpoch(561600);
  EXPECT_EQ(recorder.cycleCount, 0);
  EXPECT_EQ(GetGpsTime(), kStartTime);

  ReceiveTime({2460, 604799});
  EXPECT_EQ(GetGpsTime(), (WeekTime{2460, 604799}));
  ReceiveEpoch(0);
  EXPECT_EQ(recorder.cycles.Get().at(0).epoch.week, 2461);
  ReceiveTime({2461, 4});
  ReceiveEpoch(4);
  EXPECT_EQ(GetSystemTimeAsGps(), (WeekTime{2460, 604799 - 18})) << "a late message is no reason to set it anew";
  ReceiveTime({2461, 500});
  ReceiveEpoch(500);
  EXPECT_EQ(GetSystemTimeAsGps(), (WeekTime{2461, 500 - 18}));

  Receive(IonMessage{});
  EXPECT_EQ(GetUtcMinusGps(), -18);
  Receive(IonMessage{.leapSeconds = 19});
  EXPECT_EQ(GetUtcMinusGps(), -19);
}

TEST_F(Decoder, PublishesOnlyEpochsInOrderWithFourSatellites) {
  const struct {
    std::vector<std::size_t> countdown;
    std::size_t published;
  } cases[] = {{{3, 2, 1, 0}, 4},    {{5, 4, 2, 1}, 4},
               {{2, 1, 0}, 0},       {{3, 3, 2, 1, 0}, 0},
               {{3, 2, 1, 0, 0}, 0}, {{15, 14, 13, 12, 11, 10, 9, 8, 7, 6, 5, 4, 3, 2, 1, 0}, 14}};
  ReceiveTime(kStartTime);
  for (const auto& [countdown, published] : cases) {
    recorder.cycles.Set({});
    Receive(kStanding);
    for (const std::size_t remaining : countdown) Receive(Mca(remaining, 1 + remaining, remaining));
    Receive(Pbn(561600));
    Receive(Pbn(561601));
    const auto cycles = recorder.cycles.Get();
    ASSERT_EQ(cycles.size(), published > 0 ? 1U : 0U) << testing::PrintToString(countdown);
    if (published > 0) {
      EXPECT_EQ(cycles[0].epoch.measurements.size(), published);
    }
  }
}

TEST_F(Decoder, KeepsTheSatelliteListsAndChannelsCurrent) {
  ReceiveTime(kStartTime);
  ReceiveEpoch(561600, {5, 120, 32, 40, 41});
  ReceiverStatusRecord status = GetReceiverStatusRecord();
  EXPECT_THAT(status.gps, ElementsAre(SatelliteInView{5, 200, 40}, SatelliteInView{32, 200, 40}));
  EXPECT_THAT(status.sbas, ElementsAre(SatelliteInView{33, 200, 40}, SatelliteInView{40, 200, 40}));
  EXPECT_EQ(status.channels[1], (ChannelRecord{ChannelState::Used, 33, 45}));
  const MeasurementEpoch epoch = recorder.cycles.Get().at(0).epoch;
  EXPECT_EQ(epoch.measurements[1].satellite, 88);
  EXPECT_EQ(epoch.measurements[2].satellite, 32);
  EXPECT_EQ(epoch.measurements[3].satellite, 8);

  ReceiveEpoch(561601, {32, 7}, PosMessage{.satelliteCount = 2});
  status = GetReceiverStatusRecord();
  EXPECT_TRUE(status.gps.empty() && status.sbas.empty());
  EXPECT_EQ(status.FindChannelByPrn(32), &status.channels[0]);
  EXPECT_EQ(status.FindChannelByPrn(40), nullptr);
  EXPECT_EQ(GetTrackedSatelliteCount(), 2);
}

TEST_F(Decoder, AveragesFromTheFirstEpochAtRestUntilItMoves) {
  PosMessage walking = kStanding;
  walking.speed = 4;
  const std::pair<PosMessage, std::optional<int>> epochs[] = {
      {walking, {}}, {kStanding, 1}, {kStanding, 1}, {walking, {}}, {kStanding, 4}};
  int second = 0;
  for (const auto& [pos, start] : epochs) {
    ReceiveTime(WeekTime{2450} + second);
    ReceiveEpoch(second++, {1, 2, 3, 4}, pos);
    EXPECT_EQ(GetStationarySince(), start);
  }
  Receive(PosMessage{});
  EXPECT_FALSE(GetStationarySince());
}

TEST_F(Decoder, NoPositionNeitherInventsAFixNorTouchesASimulatedOne) {
  Receive(PbnMessage{.millisecondsOfWeek = 561601000});
  EXPECT_FALSE(GetCurrentFix());

  test::DeliverFix(test::Degrees(48, 11));
  SetStatus(Status::SimulatorRunning);
  Receive(PbnMessage{.millisecondsOfWeek = 561602000});
  EXPECT_TRUE(HasStatus(Status::PositionAvailable));
  EXPECT_EQ(GetCurrentFix()->time, kStartTime);

  ClearStatus(Status::SimulatorRunning);
  Receive(PbnMessage{.millisecondsOfWeek = 561603000});
  EXPECT_FALSE(HasStatus(Status::PositionAvailable));
  EXPECT_EQ(GetCurrentFix()->time, kStartTime + 3);
  EXPECT_EQ(GetCurrentFix()->position, test::Degrees(48, 11));
}

TEST_F(Decoder, WithFourSatellitesNoPositionOfTheReceiverLeavesANewOneOfTheEngine) {
  ReceiveTime(kStartTime);
  const auto keepsPositionAt = [this](int second, std::vector<std::uint8_t> satellites) {
    test::DeliverFix(test::Degrees(48, 11));
    ReceiveEpoch(kStartTime.seconds + second, std::move(satellites), {}, {});
    return HasStatus(Status::PositionAvailable);
  };
  EXPECT_TRUE(keepsPositionAt(1, {1, 2, 3, 4}));
  EXPECT_FALSE(keepsPositionAt(1, {1, 2, 3}));
  EXPECT_FALSE(keepsPositionAt(2, {1, 2, 3, 4}));
}

TEST_F(Decoder, RecordsOnceOnTheIntervalWithAnExternalAntenna) {
  const struct {
    bool recording;
    int antenna, interval;
    double second;
    bool due;
  } cases[] = {{true, 1, 5, 10, true},  {true, 1, 5, 10.2, false}, {true, 1, 5, 10.8, false}, {true, 1, 5, 11, false},
               {true, 0, 5, 15, false}, {true, 1, 0, 20, false},   {false, 1, 5, 25, false},  {true, 1, 2, 26, true}};
  ReceiveTime({2450, 0});
  for (const auto& [recording, antenna, interval, second, due] : cases) {
    recorder.recording = recording;
    WriteSettings(setting::RawDataInterval, interval);
    Receive(A2dMessage{antenna});
    ReceiveEpoch(second);
    EXPECT_EQ(recorder.cycles.Get().back().due, due) << second;
  }
  Receive(ObiMessage{0, 2.5});
  EXPECT_EQ(GetObiRecord().recordedSeconds, 7);
  EXPECT_EQ(GetObiRecord().observationRange, 2.5);

  decoder.ResetObiRecord();
  Receive(ObiMessage{0, 2.5});
  EXPECT_EQ(GetObiRecord().observationRange, 0);
  Receive(ObiMessage{0, 0.25});
  EXPECT_EQ(GetObiRecord().observationRange, 0.25);
}

TEST_F(Decoder, HandsSbasAndIonosphereMessagesToTheRecorderOnceTheWeekIsKnown) {
  const SnwMessage snw{.weekLowByte = 2450 % 256, .prnIndex = 3};
  recorder.recording = true;
  Receive(IonMessage{});
  ReceiveTime(kStartTime);
  ReceiveEpoch(561600);
  const std::string ion = Receive(IonMessage{.leapSeconds = 18});
  const std::string dat = Receive(SbaDatMessage{.prn = 123});
  Receive(snw);
  recorder.recording = false;
  Receive(snw);
  Receive(IonMessage{});

  EXPECT_THAT(recorder.records.Get(), ElementsAre(Record{"IREC", ion.substr(11, 76), 2450},
                                                  Record{"SBAS", dat.substr(15, dat.size() - 17), 2450},
                                                  Record{"D", std::string(AsText(ToFileBlock(snw, 2450))), 2450}));
  EXPECT_EQ(GetSatelliteRecord(3)->week, 2450);
  EXPECT_FALSE(GetSatelliteRecord(32));
}

TEST_F(Decoder, ResetsTheEngineAtTheTrialInterval) {
  ReceiveTime(kStartTime);
  Receive(kStanding);
  ReceiverRequests::Instance().engineResetInterval = 3;
  for (int epoch = 0; epoch < 7; ++epoch) Receive(kStanding);
  EXPECT_EQ(engine.resetCount, 3);
  EXPECT_EQ(BeepCount(), 3);
}

TEST(MeasurementEpoch, NeedsFiveSatellitesWithUnbrokenLockForRecording) {
  MeasurementEpoch epoch;
  epoch.measurements.resize(6);
  for (Measurement& measurement : epoch.measurements) measurement.signal.smoothing.count = 255;
  epoch.measurements[0].signal.warning = SignalWarning::PossibleSlip;
  EXPECT_FALSE(TooFewSatellitesForRecording(epoch, 1));
  EXPECT_FALSE(TooFewSatellitesForRecording(epoch, 600));
  epoch.measurements[1].signal.smoothing.count = 5;
  EXPECT_FALSE(TooFewSatellitesForRecording(epoch, 5));
  EXPECT_TRUE(TooFewSatellitesForRecording(epoch, 6)) << "was lost since the last epoch";
  epoch.measurements[1].signal.warning = SignalWarning::LossOfLock;
  EXPECT_TRUE(TooFewSatellitesForRecording(epoch, 1));
}

TEST(MeasurementEpoch, HasUnbrokenLockFromAReceiverThatDoesNotCountIt) {
  MeasurementEpoch epoch;
  epoch.measurements.resize(5);
  EXPECT_FALSE(TooFewSatellitesForRecording(epoch, 1));
  epoch.measurements[0].signal.warning = SignalWarning::LossOfLock;
  EXPECT_TRUE(TooFewSatellitesForRecording(epoch, 1));
}

}  // namespace
}  // namespace plotvista
