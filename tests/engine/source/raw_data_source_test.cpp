#include "engine/source/raw_data_source.h"

#include <gmock/gmock.h>

#include <ranges>
#include <thread>

#include "tests/support/engine_source/fed_source.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::engine {
namespace {

using namespace std::chrono_literals;
using testing::ElementsAre;
using testing::HasSubstr;

const sky::Ecef kPlace = sky::PlaceAt(48, 11, 500);
constexpr Vector3 kBase{4e6, 1e6, 4.8e6};

Vector3 ToVector(sky::Ecef v) { return {v.x, v.y, v.z}; }

/// A source past its warm-up, fed with made-up epochs.
class Queues : public testing::Test, public test::FedSource {
 protected:
  Queues() {
    for (int i = 0; i < 4; ++i) source->AddRawData(EpochAt(0));
    source->AddBaseCoord(kBase, 17);
  }

  static RoverRawEpoch EpochAt(double seconds) {
    RoverRawEpoch epoch{.time = {-1, seconds}};
    for (int prn = 1; prn <= 4; ++prn) epoch.satellites.push_back({.number = SvNumber(prn)});
    return epoch;
  }

  void SetWeek(int week, int seconds) {
    source->AddEphemeris({SvNumber(1), GpsEphemeris{.week = week, .timeOfWeek = seconds}});
  }

  void AddBase(int seconds, int station = 17) {
    BaseEpoch epoch{.time = static_cast<WeekMs>(1000 * seconds)};
    epoch.satellites.Add({});
    source->AddBaseData(epoch, station);
  }

  /// What each pass of the RTK loop gets: "r" and "b" with the time.
  std::vector<std::string> Passes() {
    std::vector<std::string> passes;
    for (; source->HasWork(EpochReader::Main); source->PopEarliest()) {
      RoverRawEpoch rover;
      BaseEpoch base;
      passes.push_back(std::string(source->CopyRoverFront(rover) ? "r" : "") +
                       (source->CopyBaseFront(base) ? "b" : "") +
                       std::to_string(std::lround(source->EarliestFrontTime().seconds)));
    }
    return passes;
  }
};

TEST_F(Queues, PairOnlyEqualTimesAlsoAcrossTheWeeksEnd) {
  SetWeek(2450, 604000);
  for (const int seconds : {604798, 604799, 0, 1, 2}) source->AddRawData(EpochAt(seconds));
  EXPECT_THAT(Passes(), ElementsAre());
  for (const int seconds : {604797, 604799, 1}) AddBase(seconds);
  EXPECT_THAT(Passes(), ElementsAre("b604797", "r604798", "rb604799", "r0", "rb1"));
  EXPECT_EQ(source->EarliestFrontTime(), (GpsTime{2451, 1}));
  EXPECT_EQ(shared.baseTime, 1);
}

TEST_F(Queues, GiveRtkNineEpochsAndKeepTheSlipOfADroppedOne) {
  for (int seconds = 1; seconds <= 11; ++seconds) {
    RoverRawEpoch epoch = EpochAt(seconds);
    if (seconds == 1) epoch.satellites[2].ca.warnings = {0x80};
    if (seconds <= 2) epoch.satellites[2].l2p.warnings = {0x40};
    source->AddRawData(epoch);
  }
  AddBase(3);
  RoverRawEpoch front;
  ASSERT_TRUE(source->CopyRoverFront(front));
  EXPECT_EQ(front.time.seconds, 3);
  EXPECT_EQ(front.satellites[2].slipCount, (PerBand<std::uint8_t>{1, 0}));
  EXPECT_EQ(front.satellites[2].warnCount, (PerBand<std::uint8_t>{0, 2}));
  EXPECT_EQ(front.satellites[1].slipCount.l1, 0);

  source->DiscardAll();
  EXPECT_FALSE(source->HasWork(EpochReader::Main));
  EXPECT_EQ(Take()->time.seconds, 1) << "the others lose nothing";
}

TEST_F(Queues, LoseOnlyTheOldestEpochsAtAnyRate) {
  for (int epoch = 0; epoch < 50 * 20; ++epoch) source->AddRawData(EpochAt(epoch / 20.0));
  AddBase(41);
  RoverRawEpoch front;
  EXPECT_TRUE(source->CopyRoverFront(front));
  EXPECT_NEAR(front.time.seconds, 41, 0.1);

  const auto& takeForBase = [&] { return source->TakeBaseStationEpoch(front) ? std::optional(front) : std::nullopt; };
  EXPECT_NEAR(Take().value().time.seconds, 40, 0.1);
  EXPECT_NEAR(takeForBase().value().time.seconds, 40, 0.1);
  int more = 0;
  while (Take() && takeForBase()) ++more;
  EXPECT_EQ(more, 198);
}

TEST_F(Queues, FollowOneBaseStation) {
  for (int seconds = 1; seconds <= 5; ++seconds) source->AddRawData(EpochAt(seconds));
  AddBase(1);
  AddBase(2, 23);
  source->AddBaseCoord(kBase, 17);
  EXPECT_THAT(Passes(), ElementsAre("rb1"));

  AddBase(2);
  source->AddBaseCoord(kBase, 23);
  AddBase(3, 23);
  EXPECT_THAT(Passes(), ElementsAre("r2", "rb3"));

  source->AddType59({}, {2450, 4}, 40);
  AddBase(4, 40);
  EXPECT_THAT(Passes(), ElementsAre("rb4"));
  EXPECT_EQ(source->BaseStationId(), 40);
}

TEST_F(Queues, HaveNoWeekBeforeTheFirstEphemeris) {
  source->AddRawData(EpochAt(500000));
  EXPECT_EQ(Take()->time.week, -1);
  EXPECT_FALSE(source->GetLastRoverTime().IsValid());
  SetWeek(2450, 499000);
  EXPECT_EQ(source->GetLastRoverTime(), (GpsTime{2450, 499000}));
  source->AddRawData(EpochAt(500001));
  EXPECT_EQ(source->GetLastRoverTime(), (GpsTime{2450, 500001}));
}

TEST_F(Queues, BiasOnlyMeasuredSbasRangesAndClearWhatCannotBeUsed) {
  SetWeek(2450, 0);
  RoverRawEpoch epoch = EpochAt(10);
  epoch.satellites[0].ca = {.travelTime = 0.07, .carrierPhase = 1};
  epoch.satellites[1] = {.number = SvNumber(65), .ca = {.travelTime = 0.13}};
  epoch.satellites[2] = {.number = SvNumber(66), .ca = {.carrierPhase = 1}};
  epoch.satellites[3] = {.number = SvNumber(67), .elevationDegrees = -1, .ca = {.travelTime = 0.13}};
  for (const int number : {65, 66, 67}) {
    source->AddEphemeris({SvNumber(number), SbasEphemeris{.week = 2450, .position = {4.2e7, 0, 0}}});
  }
  source->AddRawData(epoch);

  const auto satellites = Take()->satellites;
  EXPECT_EQ(satellites[0].ca.travelTime + satellites[0].ca.carrierPhase, 0) << "no ephemeris";
  EXPECT_EQ(satellites[0].state.issue, kNoIssue);
  EXPECT_NEAR((satellites[1].ca.travelTime - 0.13) * kSpeedOfLight, 44, 1e-6);
  EXPECT_EQ(satellites[2].ca.travelTime, 0);
  EXPECT_EQ(satellites[3].ca.travelTime, 0) << "below the horizon";
}

TEST_F(Queues, TakeOnlySoundCorrectionsAndParameters) {
  Rtcm23Corrections message{.header = {.type = 9, .stationId = 1024, .length = 2}};
  message.satellites.push_back({.prn = 5, .pseudorange = 2.5});
  source->AddType9(message, {2450, 10});
  EXPECT_FALSE(source->Dgps().GetDgpsCorrections({2450, 11}));
  message.header.stationId = 17;
  source->AddType9(message, {2450, 10});
  EXPECT_EQ(source->Dgps().GetDgpsCorrections({2450, 11}).value().basePosition, kBase);
  EXPECT_THAT(log.Text(), HasSubstr("Add type9 message 2450 10.0 baseId: 17\n"));

  source->SetIonoUtc({{.alpha = {0, 0, 0, 1e-7}}, 15});
  EXPECT_FALSE(source->GetIonoUtc());
  source->SetIonoUtc({{.beta = {9e4}}, 14});
  source->SetIonoUtc({});
  EXPECT_EQ(source->GetIonoUtc().value().leapSeconds, 14);
}

TEST_F(Queues, DateTheMessagesOfAllowedSbasSatellites) {
  SetWeek(2450, 208800);
  source->SetIonoUtc({{.beta = {9e4}}, 14});
  EngineConfiguration configuration;
  configuration.kfp.allowedSbasSatellites = {*SvIndex::FromSbasPrn(120)};
  source->Configure(configuration);

  source->AddSbasDat({.prn = 129, .utcSecondsOfDay = 35999});
  EXPECT_FALSE(source->ComputeSbasCorrections({}).lastMessageTime.IsValid());
  source->AddSbasDat({.prn = 120, .utcSecondsOfDay = 35999});
  EXPECT_EQ(source->ComputeSbasCorrections({}).lastMessageTime, (GpsTime{2450, 208813}));
}

TEST(RawDataSource, QueuesDatedEpochsWithTheirOrbitsAfterTheWarmUp) {
  const sky::SimulatedSky sky{.start = sky::kWeekEnd - 20s};
  sky::Station rover{.track = sky::StandAt(kPlace)};
  rover.faults.codeErrors = {{{.from = 39s}, 2e7}};
  const sky::Recording recording = sky.Record(rover, 40);
  const std::size_t warmUp = recording.epochs.front().observations.size();

  test::FedSource fed;
  for (std::size_t i = 0; i < recording.epochs.size(); ++i) {
    const sky::Instant time = recording.epochs[i].time;
    fed.Feed(recording.epochs[i], recording);
    const std::optional<RoverRawEpoch> epoch = fed.Take();
    ASSERT_EQ(epoch.has_value(), i >= warmUp) << i;
    if (!epoch) continue;
    ASSERT_EQ(epoch->time, (GpsTime{sky::WeekOf(time), sky::SecondsOfWeek(time)}));
    for (const RoverSatMeasurement& satellite : epoch->satellites) {
      const sky::Ephemeris& sent = *recording.navigation.Find(satellite.number.Value(), time);
      const auto truth = sky::ComputeSatellite(sent, time, -satellite.ca.travelTime - satellite.state.clockOffset);
      ASSERT_LT(Distance(satellite.state.position, ToVector(truth.position)), 0.005);
      ASSERT_EQ(satellite.state.issue, sent.iode);
    }
  }
  EXPECT_EQ(fed.badCodeCounts.back(), std::ssize(recording.epochs.back().observations));
  fed.badCodeCounts.pop_back();
  EXPECT_THAT(fed.badCodeCounts, testing::Each(0));
  EXPECT_FLOAT_EQ(fed.source->GetIonoUtc().value().klobuchar.beta[0], sky::kTypicalIonosphere.beta[0]);
}

/// The digits of the models estimated from this second of the recording on.
std::string ModelsFrom(std::size_t second, const sky::Recording& recording, test::FedSource& fed) {
  std::string models;
  for (std::size_t i = 0; i < recording.epochs.size(); ++i) {
    fed.Feed(recording.epochs[i], recording);
    const std::optional<RoverRawEpoch> epoch = fed.Take();
    if (i >= second) models += std::to_string(static_cast<int>(fed.source->GetDynamicsIndex(epoch.value().time)));
  }
  return models;
}

TEST(DynamicsEstimator, HoldsTheFastestMotionOfTheLastTenSeconds) {
  // Standing, walking from second 20, standing from 25, driving from 40, flying from 43, standing from 45.
  const auto track = [](double t) {
    const auto during = [t](double from, double until) { return std::clamp(t, from, until) - from; };
    return sky::Horizon(kPlace).Offset({0.5 * during(20, 25) + 5 * during(40, 43) + 101 * during(43, 45), 0, 0});
  };
  sky::Station rover{.track = track, .noise = sky::kNoNoise, .positionError = {}};
  const sky::SimulatedSky sky{.start = sky::kEphemerisChange - 36s, .broadcastError = 2};
  const int slipping = sky.Observe(rover, sky.start).observations.front().prn;
  rover.faults.slips = {{.prn = slipping, .at = 17s, .cycles = 1000, .flagged = true}};
  rover.faults.clockJumps = {{.at = 18s}};
  const sky::Recording recording = sky.Record(rover, 58);

  // Over a change of every ephemeris, in second 37, no motion is measured.
  test::FedSource fed;
  EXPECT_EQ(ModelsFrom(16, recording, fed),
            std::string(5, '1') + std::string(14, '2') + "112111444" + std::string(11, '5') + "111");
  EXPECT_THAT(fed.log.Text(), HasSubstr("DynEst: TOO HIGH Dynamic 6\n"));
}

TEST(DynamicsEstimator, ExpectsAWalkFromStandingWhileThereAreTooFewSatellites) {
  sky::Station rover{.track = sky::StandAt(kPlace), .noise = sky::kNoNoise};
  const sky::SimulatedSky sky;
  for (const sky::Observation& seen : sky.Observe(rover, sky.start).observations | std::views::drop(3)) {
    rover.faults.outages.push_back({.prn = seen.prn, .from = 30s});
  }
  const sky::Recording recording = sky.Record(rover, 45);

  test::FedSource fed;
  EXPECT_EQ(ModelsFrom(25, recording, fed), std::string(5, '1') + std::string(15, '2'));
}

TEST(DynamicsEstimator, DoesNotTakeASlippedCarrierForMotion) {
  constexpr int kSatellites = 6;
  sky::Station rover{.track = sky::StandAt(kPlace)};
  const sky::SimulatedSky sky;
  const auto seen = sky.Observe(rover, sky.start).observations;
  for (const sky::Observation& other : seen | std::views::drop(kSatellites)) {
    rover.faults.outages.push_back({.prn = other.prn});
  }
  for (int i = 0; i < kSatellites; ++i) {
    rover.faults.slips.push_back({.prn = seen[i].prn, .at = std::chrono::seconds(30 + i), .cycles = 5});
  }
  test::FedSource fed;
  EXPECT_EQ(ModelsFrom(28, sky.Record(rover, 40), fed), std::string(12, '1'));
}

TEST(DynamicsEstimator, DoesNotTakeASlipForAFlightWhereFewSatellitesHideIt) {
  for (const std::size_t satellites : {4, 5}) {
    sky::Station rover{.track = sky::StandAt(kPlace)};
    const sky::SimulatedSky sky;
    const auto seen = sky.Observe(rover, sky.start).observations;
    for (const sky::Observation& other : seen | std::views::drop(satellites)) {
      rover.faults.outages.push_back({.prn = other.prn});
    }
    rover.faults.slips = {{.prn = seen.front().prn, .at = 30s, .cycles = 300}};
    test::FedSource fed;
    EXPECT_THAT(ModelsFrom(28, sky.Record(rover, 40), fed), testing::Not(HasSubstr("5"))) << satellites;
  }
}

TEST(DynamicsEstimator, TellsMotionFromNoiseAlikeAtAnyRate) {
  struct Case {
    sky::Enu velocity;  // m/s
    double noise;       // m
    sky::Millis interval;
    DynamicsModel expected;
  };
  for (const auto& [velocity, noise, interval, expected] :
       {Case{{0, 0, 0.05}, 0.001, 200ms, DynamicsModel::Walking},
        Case{{0, 0, -0.05}, 0.001, 1s, DynamicsModel::Walking}, Case{{0.4, 0, 0}, 0.001, 200ms, DynamicsModel::Walking},
        Case{{0, 0, 1.5}, 0.001, 200ms, DynamicsModel::Automobile},
        Case{{0, 0, 1.5}, 0.001, 1s, DynamicsModel::Automobile},
        Case{{25, 0, 2.5}, 0.001, 1s, DynamicsModel::Automobile},
        Case{{0, 0, -5}, 0.001, 200ms, DynamicsModel::Aircraft}, Case{{0, 0, 5}, 0.001, 1s, DynamicsModel::Aircraft},
        Case{{}, 0.004, 200ms, DynamicsModel::QuasiStatic}, Case{{}, 0.004, 1s, DynamicsModel::QuasiStatic}}) {
    const sky::Station rover{.track =
                                 [v = velocity](double t) {
                                   return sky::Horizon(kPlace).Offset({v.east * t, v.north * t, v.up * t});
                                 },
                             .noise = {.phase = noise, .phaseMultipath = 0},
                             .positionError = {3, 3, 3}};
    const sky::Recording recording = sky::SimulatedSky().Record(rover, 100, interval);
    test::FedSource fed;
    for (std::size_t i = 0; i < recording.epochs.size(); ++i) {
      fed.Feed(recording.epochs[i], recording);
      const std::optional<RoverRawEpoch> epoch = fed.Take();
      if (i < 80) continue;
      ASSERT_EQ(fed.source->GetDynamicsIndex(epoch.value().time), expected)
          << velocity.east << " and " << velocity.up << " m/s, epoch " << i;
    }
  }
}

TEST(RawDataSourceThreads, SleepingConsumersGetEveryEpochAndStopWhenAsked) {
  const sky::Recording recording = sky::SimulatedSky().Record({.track = sky::StandAt(kPlace)}, 40);
  const std::size_t warmUp = recording.epochs.front().observations.size();
  test::FedSource fed;
  RawDataSource& source = *fed.source;
  source.AddBaseCoord(kBase, 17);
  EngineInputRing ring({}, LogChannel::RoverBytes);
  Event consumed;

  const std::jthread decoder([&](const std::stop_token& stop) {
    while (ring.WaitForData(stop)) fed.decoder.Step(ring);
  });
  const std::jthread filter([&](const std::stop_token& stop) {
    while (source.WaitForWork(EpochReader::Filter, stop)) {
      source.ComputeSbasCorrections({.time = fed.Take().value().time});
      consumed.Set();
    }
  });
  const std::jthread rtk([&](const std::stop_token& stop) {
    while (source.WaitForWork(EpochReader::Main, stop)) {
      const auto lock = source.Lock();
      RoverRawEpoch rover;
      BaseEpoch base;
      if (source.CopyRoverFront(rover) && source.CopyBaseFront(base)) consumed.Set();
      source.PopEarliest();
    }
  });

  for (std::size_t i = 0; i < recording.epochs.size(); ++i) {
    ring.WritePrimary(fed.receiver.Encode(recording.epochs[i], recording));
    if (i < warmUp) continue;
    ASSERT_TRUE(consumed.WaitFor(SystemClock(), 30s));
    BaseEpoch base{.time = static_cast<WeekMs>(sky::MillisecondsOfWeek(recording.epochs[i].time))};
    base.satellites.Add({});
    source.AddBaseData(base, 17);
    ASSERT_TRUE(consumed.WaitFor(SystemClock(), 30s));
  }
  EXPECT_FALSE(source.HasWork(EpochReader::Filter));
}

}  // namespace
}  // namespace plotvista::engine
