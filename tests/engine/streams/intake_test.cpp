#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <random>

#include "engine/corrections/rtcm3/lock_time.h"
#include "engine/streams/intake/z_count.h"
#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/rtcm/rtcm_streams.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using namespace engine;
using testing::HasSubstr;

constexpr char kAntennaName[] = "AOA7490582.2    NONE";  // L1: 1.6 mm north, 0.2 mm east, 90 mm up

class Intake : public testing::Test, public BaseSbasMonitor {
 protected:
  Intake() {
    sky_.troposphere = false;
    sky_.ionosphere.reset();
    for (int i = 0; i < 20; ++i) NextRoverEpoch();
  }

  void NextRoverEpoch() {
    now_ += 1s;
    rig_.Feed(sky_.Observe(station_, now_), {.navigation = sky_.Broadcast(now_)});
  }

  Rtcm3Observations Observations(int number, int stationId) const {
    Rtcm3Observations message{number, stationId, static_cast<WeekMs>(sky::MillisecondsOfWeek(now_))};
    for (const sky::Observation& seen : sky_.Observe(station_, now_).observations) {
      message.satellites.push_back({.id = seen.prn,
                                    .pseudorange = std::fmod(seen.l1.code, kMetresPerMillisecond),
                                    .lightMilliseconds = static_cast<int>(seen.l1.code / kMetresPerMillisecond),
                                    .l1 = {.phaserangeMinusPseudorange = 1.5, .lock = 40}});
    }
    return message;
  }

  Bytes Position(int stationId) const {
    return Rtcm3FrameOf(Rtcm3Station{.number = 1005, .stationId = stationId, .position = ToVector3(place_)});
  }

  /// The base epoch that these bytes give for the current rover epoch; then the rover moves on.
  std::optional<BaseEpoch> Send(const Bytes& bytes) {
    rig_.corrections.Push(bytes);
    std::optional<BaseEpoch> result;
    for (BaseEpoch base; rig_.source->HasWork(EpochReader::Main); rig_.source->PopEarliest()) {
      if (rig_.source->CopyBaseFront(base)) result = base;
    }
    NextRoverEpoch();
    return result;
  }

  /// In a vacuum only the station's clock and the group delays remain.
  static void ExpectReduced(const std::optional<BaseEpoch>& epoch) {
    ASSERT_TRUE(epoch);
    EXPECT_GE(epoch->satellites.Count(), 6);
    for (const BaseSatellite& satellite : epoch->satellites) {
      const BaseSignal& signal = satellite.signal.l1;
      EXPECT_LT(std::abs(signal.code), 1e5);
      EXPECT_NEAR(signal.code, epoch->satellites.begin()->signal.l1.code, 10);
      EXPECT_NEAR(signal.carrier * kL1Wavelength - signal.code, 1.5, 0.02);
    }
  }

  std::array<Usage, 2> GetSbasUsage() const override { return usage_; }
  void SetBaseDataSbas(std::optional<SvIndex> first, std::optional<SvIndex> second) override {
    reported_ = {first ? first->Prn() : 0, second ? second->Prn() : 0};
  }

  sky::Ecef place_ = sky::PlaceAt(48, 11, 500);
  sky::SimulatedSky sky_;
  sky::Station station_{.track = sky::StandAt(place_), .noise = sky::kNoNoise};
  sky::Instant now_ = sky_.start;
  std::array<Usage, 2> usage_;
  std::pair<int, int> reported_;
  EngineRig rig_{this};
};

TEST_F(Intake, EachRtcm3ObservationMessageIsReducedToResiduals) {
  for (int number = 1001; number <= 1004; ++number) {
    SCOPED_TRACE(number);
    ExpectReduced(Send(Join({Position(5), Rtcm3FrameOf(Observations(number, 5))})));
  }
  EXPECT_EQ(rig_.corrections.Format(), CorrectionFormat::Rtcm30);
}

TEST_F(Intake, NeedsTheCoordinateOfTheSameStation) {
  EXPECT_FALSE(Send(Rtcm3FrameOf(Observations(1004, 0))));
  EXPECT_THAT(rig_.log.Text(LogChannel::Rtcm), HasSubstr("Not valid position\n"));
  EXPECT_FALSE(Send(Join({Position(5), Rtcm3FrameOf(Observations(1004, 0))})));
  EXPECT_FALSE(rig_.source->Dgps().GetDgpsCorrections(rig_.source->GetLastRoverTime()));

  ExpectReduced(Send(Rtcm3FrameOf(Observations(1002, 5))));
  EXPECT_TRUE(rig_.source->Dgps().GetDgpsCorrections(rig_.source->GetLastRoverTime()));
}

TEST_F(Intake, AStationThatSendsZerosForItsPositionHasNone) {
  const Bytes unknown = Rtcm3FrameOf(Rtcm3Station{.number = 1005, .stationId = 5});
  EXPECT_FALSE(Send(Join({unknown, Rtcm3FrameOf(Observations(1002, 5))})));
  EXPECT_FALSE(rig_.source->Dgps().GetDgpsCorrections(rig_.source->GetLastRoverTime()));

  ExpectReduced(Send(Join({Position(5), Rtcm3FrameOf(Observations(1002, 5))})));
  EXPECT_FALSE(Send(Join({unknown, Rtcm3FrameOf(Observations(1002, 5))}))) << "it may have been moved";
}

TEST_F(Intake, AnEpochWithoutCodesLeavesTheLastCorrectionsInUse) {
  Send(Join({Position(5), Rtcm3FrameOf(Observations(1002, 5))}));
  Rtcm3Observations empty = Observations(1002, 5);
  empty.satellites.clear();
  Send(Rtcm3FrameOf(empty));
  EXPECT_GE(rig_.source->Dgps().GetDgpsCorrections(rig_.source->GetLastRoverTime()).value().corrections.size(), 6U);
}

TEST_F(Intake, KeepsOutWhatIsNotAvailableAndCountsFallingLockTimes) {
  Send(Join({Position(5), Rtcm3FrameOf(Observations(1002, 5))}));
  Rtcm3Observations message = Observations(1002, 5);
  const auto sv = [&](int i) { return *SvIndex::FromGpsPrn(message.satellites[i].id); };
  message.satellites[0].pseudorange.reset();
  message.satellites[1].l1.phaserangeMinusPseudorange.reset();
  message.satellites[2].l1.lock = 10;
  message.satellites.back().id = 35;

  const BaseEpoch epoch = Send(Rtcm3FrameOf(message)).value();
  EXPECT_EQ(epoch.satellites.Count(), std::ssize(message.satellites) - 2);
  EXPECT_FALSE(epoch.satellites.Has(sv(0)));
  EXPECT_EQ(epoch.sets.code.l1 - epoch.sets.carrier.l1, SvSet{sv(1)});
  for (const BaseSatellite& satellite : epoch.satellites) {
    EXPECT_EQ(satellite.signal.l1.slipped, satellite.sv == sv(2));
    EXPECT_EQ(satellite.signal.l1.slipCount, satellite.sv == sv(2) ? 1 : 0);
  }
}

TEST_F(Intake, ALockTimeThatDoesNotReachBackToTheLastMessageCountsAsLost) {
  const auto sendLocked = [&](int seconds) {
    Rtcm3Observations message = Observations(1002, 5);
    for (Rtcm3Satellite& satellite : message.satellites) satellite.l1.lock = lockTimeIndicator(seconds);
    return Send(Join({Position(5), Rtcm3FrameOf(message)})).value().satellites.begin()->signal.l1.slipped;
  };
  sendLocked(5);
  for (const auto& [seconds, lost] :
       {std::pair(20, true), {51, false}, {82, false}, {82, false}, {5, true}, {5, true}, {0, true}, {30, false}}) {
    now_ += 28s;
    NextRoverEpoch();
    EXPECT_EQ(sendLocked(seconds), lost) << seconds;
  }

  for (int i = 0; i < 6; ++i) sendLocked(0);
  EXPECT_FALSE(sendLocked(0)) << "a base that always sends the same does not measure lock times";
}

TEST_F(Intake, AKnownAntennaMovesTheCoordinateAndTheCarriers) {
  EXPECT_EQ(AntennaCalibrationTable().size(), 103U);
  const auto named = [](const char* name) { return Rtcm3FrameOf(Rtcm3Antenna{1008, 5, name}); };
  const auto expectMoved = [&](const BaseEpoch& epoch) {
    const sky::Enu offset = sky::Horizon(place_).ToLocal(ToEcef(epoch.stationPosition) - place_);
    EXPECT_NEAR(offset.north, 0.0016, 1e-4);
    EXPECT_NEAR(offset.east, 0.0002, 1e-4);
    EXPECT_NEAR(offset.up, 0.09, 1e-4);
  };
  expectMoved(Send(Join({Position(5), named(kAntennaName), Rtcm3FrameOf(Observations(1002, 5))})).value());
  const BaseEpoch epoch =
      Send(Join({Position(5), named("advnullantenna"), Rtcm3FrameOf(Observations(1002, 5))})).value();
  EXPECT_THAT(rig_.log.Text(LogChannel::Rtcm), HasSubstr("can't find such antenna name advnullantenna\n"));

  expectMoved(epoch);
  double greatest = 0;
  for (const BaseSatellite& satellite : epoch.satellites) {
    greatest = std::max(greatest, satellite.signal.l1.carrier * kL1Wavelength - satellite.signal.l1.code - 1.5);
  }
  EXPECT_NEAR(greatest, 0.0078, 0.001);  // the variation is -7.8 mm at 45 degrees
}

TEST_F(Intake, AnotherStationDoesNotInheritTheAntennaNotEvenUnderTheSameId) {
  const sky::Ecef home = place_;
  for (const auto& [id, metres] : {std::pair(6, 0.0), {5, 12.0}}) {
    SCOPED_TRACE(id);
    place_ = home;
    Send(Join({Position(5), Rtcm3FrameOf(Rtcm3Antenna{1008, 5, kAntennaName}), Rtcm3FrameOf(Observations(1002, 5))}));
    place_ = sky::Horizon(home).Offset({metres, 0, 0});
    const BaseEpoch epoch = Send(Join({Position(id), Rtcm3FrameOf(Observations(1002, id))})).value();
    EXPECT_LT(Distance(epoch.stationPosition, ToVector3(place_)), 0.001);
  }
}

TEST_F(Intake, ReportsTheSbasSatellitesOfTheBase) {
  const auto held = [](int prn, std::uint32_t age) { return Usage{SvIndex::FromSbasPrn(prn), age}; };
  const struct {
    std::array<Usage, 2> usage;
    std::pair<int, int> expected;
  } cases[] = {{{}, {125, 131}},
               {{held(131, 5), held(120, 5)}, {131, 125}},
               {{held(120, 5), held(125, 299)}, {131, 125}},
               {{held(131, 300), held(125, 300)}, {125, 131}}};
  for (const auto& c : cases) {
    usage_ = c.usage;
    Rtcm3Observations message = Observations(1002, 5);
    message.satellites[0].id = 45;
    message.satellites[1].id = 51;
    Send(Join({Position(5), Rtcm3FrameOf(message)}));
    EXPECT_EQ(reported_, c.expected);
  }
}

TEST_F(Intake, RecoversFromNoiseAndFromDamagedFrames) {
  std::mt19937 random(1);
  for (int round = 0; round < 200; ++round) {
    Bytes body(30 + random() % 200);
    for (std::uint8_t& byte : body) byte = static_cast<std::uint8_t>(random());
    const Bytes head = PackFields({{1001 + round % 17, 12}, {5, 12}});
    std::ranges::copy(head, body.begin());
    rig_.corrections.Push(Join({Position(5), Rtcm3Frame(body), body, body}));
  }
  rig_.corrections.Push(Bytes(3 * kRtcmSearchLimit));
  rig_.source->DiscardAll();
  NextRoverEpoch();
  // The RTCM 2.3 search may be under way, and gives its bytes back when it fails.
  std::optional<BaseEpoch> epoch;
  for (int i = 0; i < 30; ++i) epoch = Send(Join({Position(5), Rtcm3FrameOf(Observations(1002, 5))}));
  ExpectReduced(epoch);
}

TEST(EpochAssembler, UnwrapsType18PhasesUntilContinuityIsLost) {
  RTCM30MessageStore store;
  EpochAssembler assembler({}, {});
  const auto carrierOf = [&](double sent, int lossOfContinuity) {
    Rtcm23CarrierPhases message{.header = {.type = 18}};
    message.satellites.push_back({.signal = {.id = 32}, .lossOfContinuity = lossOfContinuity, .phase = sent});
    store.Put23(message);
    return assembler.AssembleEpoch(store, {2450, 0}, 0).value().epoch.satellites[SvIndex(31)].signal.l1.carrier;
  };
  EXPECT_EQ(carrierOf(-8388000, 3), 8388000);
  EXPECT_EQ(carrierOf(-8389000 + 16777216, 3), 8389000);
  EXPECT_EQ(carrierOf(-8390000 + 8388608, 3), 8390000);
  EXPECT_EQ(carrierOf(-2000, 4), 2000);
}

TEST(EpochAssembler, PairsTypes20And21OfOneTime) {
  RTCM30MessageStore store;
  EpochAssembler assembler({}, {});
  Rtcm23CarrierCorrections carriers{.header = {.type = 20, .stationId = 9, .zCount = 6}, .timeOfMeasurement = 0.2};
  Rtcm23PseudorangeCorrections codes{.header = {.type = 21, .stationId = 9, .zCount = 6}, .timeOfMeasurement = 0.2};
  for (const int id : {3, 4}) carriers.satellites.push_back({.signal = {.id = id}, .issue = 77, .correction = 12});
  for (const int id : {4, 5}) codes.satellites.push_back({.signal = {.id = id}, .issue = 77, .correction = -2});
  const auto assemble = [&] {
    store.Put23(carriers);
    store.Put23(codes);
    return assembler.AssembleEpoch(store, {2450, 7200}, 0);
  };

  const AssembledEpoch assembled = assemble().value();
  EXPECT_EQ(assembled.values, BaseValues::Residuals);
  EXPECT_EQ(assembled.epoch.time, 7206200U);
  ASSERT_EQ(assembled.epoch.satellites.Present(), SvSet{SvIndex(3)});
  const BaseSatellite& satellite = assembled.epoch.satellites[SvIndex(3)];
  EXPECT_EQ(std::tuple(satellite.signal.l1.code, satellite.signal.l1.carrier, satellite.issue), std::tuple(2, -12, 77));
  codes.timeOfMeasurement = 0.4;
  EXPECT_FALSE(assemble());
}

/// One that sends its position in both ways that RTCM 2.3 has, with an antenna that the table lacks.
class TwofoldStation : public testing::Test {
 protected:
  template <typename Record>
  void Put(int type, Record record) {
    record.header = {.type = type, .stationId = 9};
    store_.Put23(record);
  }

  const Vector3 phaseCentre_{4177000, 855000, 4728000};
  RTCM30MessageStore store_;
  StationTracker station_{250};
  GpsTime now_{2450, 7200};
};

TEST_F(TwofoldStation, StaysAtItsPhaseCentre) {
  for (int i = 0; i < 3; ++i) {
    Put(22, Rtcm23StationOffsets{.l1Offset = {0.002, 0, 0}});
    Put(3, Rtcm23Station{.position = phaseCentre_});
    ASSERT_EQ(station_.UpdateBaseCoordinate(store_, now_), CoordinateUpdate::Told);
    EXPECT_FALSE(station_.UpdateAntenna(store_));
    Put(23, Rtcm23Antenna{.referencePointFollows = true, .descriptor = "HOME MADE"});
    Put(24, Rtcm23ReferencePoint{.position = phaseCentre_ - Vector3{0.06, 0.01, 0.07}});
    ASSERT_EQ(station_.UpdateBaseCoordinate(store_, now_), CoordinateUpdate::Told);
    EXPECT_FALSE(station_.UpdateAntenna(store_));
    EXPECT_LT(Distance(station_.Coordinate()->position, phaseCentre_), 0.003);
  }
}

TEST_F(TwofoldStation, IsNotBackWhereItWasForItsOffsetsAlone) {
  Put(3, Rtcm23Station{.position = phaseCentre_});
  ASSERT_EQ(station_.UpdateBaseCoordinate(store_, now_), CoordinateUpdate::Told);
  now_.seconds += 300;
  Put(22, Rtcm23StationOffsets{});
  EXPECT_EQ(station_.UpdateBaseCoordinate(store_, now_), CoordinateUpdate::None);
  station_.HearAt(now_);
  EXPECT_FALSE(station_.Coordinate());
}

TEST(ResolveHour, CrossesHoursAndWeeksInBothDirections) {
  EXPECT_EQ(ResolveHour({2450, 7195}, 10), (GpsTime{2450, 7210}));
  EXPECT_EQ(ResolveHour({2450, 604795}, 0), (GpsTime{2451, 0}));
  EXPECT_EQ(ResolveHour({2451, 2}, 3594), (GpsTime{2450, 604794}));
}

TEST(RealStreams, AreRecognisedInTurnAndGiveTheirStation) {
  REQUIRE_FIELD_DATA("gnss/streams");
  EngineRig rig;
  rig.source->AddEphemeris({SvNumber(1), GpsEphemeris{.week = 1562, .timeOfWeek = 515000}});
  const auto logOf = [&](const char* file) {
    const std::size_t before = rig.log.Text().size();
    rig.corrections.Push(ByteSpan(ReadBytes(FieldDataPath("gnss/streams") / file)).subspan(11));
    return rig.log.Text().substr(before);
  };
  const auto epochsIn = [](const std::string& log) {
    int count = 0;
    for (std::size_t at = 0; (at = log.find("Add type1a", at)) != log.npos; ++at) ++count;
    return count;
  };
  constexpr char kCoordinate[] = "Add baseCoord: -3869297.514 3436571.335 3717369.376 ";

  const std::string rtcm3 = logOf("base-2009-12-18.rtcm3");
  EXPECT_GE(epochsIn(rtcm3), 170);
  EXPECT_THAT(rtcm3, HasSubstr(kCoordinate));
  const std::string rtcm2 = logOf("base-2009-12-18.rtcm2");
  EXPECT_GE(epochsIn(rtcm2), 170);
  EXPECT_THAT(rtcm2, HasSubstr(kCoordinate));
  EXPECT_EQ(rig.corrections.Format(), CorrectionFormat::Rtcm23);
  EXPECT_EQ(epochsIn(logOf("msm-only-2012-10-14.rtcm3")), 0);
  EXPECT_EQ(rig.corrections.Format(), CorrectionFormat::Rtcm30);
}

}  // namespace
}  // namespace plotvista::test
