#include "tools/sky/simulated_sky.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "base/checksums.h"
#include "tests/engine/filter/filter_run.h"
#include "tests/support/engine_log/captured_log.h"
#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/rtcm/rtcm_streams.h"
#include "tools/sky/rtcm3.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using engine::CorrectionType;
using engine::UnifixMode;
using testing::HasSubstr;

class SimulatedFilter : public testing::Test {
 protected:
  double ErrorOf(const FilterEpoch& epoch) const {
    return sky::Length(ToEcef(epoch.solution.position) - sky_.TruePosition(rover_, epoch.instant));
  }

  /// 5 to 20 m of either sign, in steps that both RTCM 2.3 and SBAS can carry.
  static double RangeErrorOf(int prn) { return (prn % 2 == 0 ? 1 : -1) * (5 + prn * 7 % 16); }
  void SpoilRanges() {
    for (int prn = 1; prn <= 32; ++prn) sky_.satelliteErrors.push_back({{prn}, RangeErrorOf(prn)});
  }
  int IssueOf(int prn, sky::Instant time) const {
    const sky::Navigation navigation = sky_.Broadcast(time);
    const sky::Ephemeris* ephemeris = navigation.Find(prn, time);
    return ephemeris ? ephemeris->iode : 0;
  }

  const sky::Ecef place_ = sky::PlaceAt(48, 11, 500);
  sky::SimulatedSky sky_;
  sky::Station rover_{.track = sky::StandAt(place_), .noise = sky::kNoNoise};
  CapturedLog log_;
};

TEST_F(SimulatedFilter, FollowsADriveThroughClockJumpsOutliersANewEphemerisAndTheEndOfTheWeek) {
  rover_.track = sky::CircleAround(place_, 200, 10);
  rover_.clockDrift = 3e-7;
  for (const sky::Instant event : {sky::kEphemerisChange, sky::kWeekEnd}) {
    sky_.start = event - 60s;
    sky_.broadcastError = 0.1;
    const sky::Epoch first = sky_.Observe(rover_, sky_.start);
    const int prn = std::ranges::min(first.observations, {}, [](const auto& seen) { return seen.l1.code; }).prn;
    rover_.faults = {.slips = {{prn, 45s, 20, false}, {prn, 50s, 1000, true}},
                     .clockJumps = {{30s, 1e-3}, {80s, -1e-3}},
                     .codeErrors = {{{prn, 40s, 41s}, 100}}};

    const auto epochs = RunFilter(sky_.Record(rover_, 120), {.log = log_.Log()});
    // The two troposphere models differ by a constant, and the first step still has that of the receiver's position.
    for (const FilterEpoch& epoch : std::span(epochs).subspan(2)) {
      SCOPED_TRACE(epoch.time.seconds);
      ASSERT_TRUE(epoch.solution.valid && epoch.displacement.valid);
      const sky::Ecef step = sky_.TruePosition(rover_, epoch.instant) - sky_.TruePosition(rover_, epoch.instant - 1s);
      EXPECT_LT(ErrorOf(epoch), 1);
      EXPECT_NEAR(ErrorOf(epoch), ErrorOf(epochs[2]), 0.25);
      // At a clock jump the antenna moves for a millisecond more or less, and the change is rounded to 3 cm.
      const bool jumped = epoch.instant == sky_.start + 30s || epoch.instant == sky_.start + 80s;
      const double tolerance = jumped ? 0.04 : 0.02;
      EXPECT_LT(sky::Length(ToEcef(*epoch.solution.velocity) - step), tolerance);
      EXPECT_LT(sky::Length(ToEcef(epoch.displacement.displacement) - step), tolerance);
      EXPECT_EQ(epoch.displacement.since, sky::MillisecondsOfWeek(epoch.instant - 1s));
      const auto& used = epoch.solution.satellites;
      EXPECT_EQ(std::ranges::count(used, engine::SvNumber(prn), &engine::KfpSatellite::number),
                epoch.instant == sky_.start + 40s ? 0 : 1);
    }
  }
  EXPECT_THAT(log_.Text(), HasSubstr("\nMs: 1\n"));
  EXPECT_THAT(log_.Text(), HasSubstr("Corrected!!!\n"));
}

TEST_F(SimulatedFilter, LeavesOutASatelliteThatTurnsUnhealthy) {
  constexpr auto kChange = 40s;
  sky_.start = sky::kEphemerisChange - kChange;
  const int prn = sky_.Observe(rover_, sky_.start).observations.front().prn;
  sky_.satelliteErrors = {{{prn, kChange}, 20}};
  sky::Recording recording = sky_.Record(rover_, 80);
  for (sky::Ephemeris& ephemeris : recording.navigation.ephemerides) {
    if (ephemeris.prn == prn && ephemeris.toe > sky::kEphemerisChange) ephemeris.health = 63;
  }
  for (const FilterEpoch& epoch : RunFilter(recording)) EXPECT_LT(ErrorOf(epoch), 1) << epoch.time.seconds;
}

TEST_F(SimulatedFilter, StartsOnlyFromFourSatellitesAndAPositionNearTheEarth) {
  EngineRig rig;
  const sky::Recording recording = sky_.Record(rover_, 20);
  for (const sky::Epoch& epoch : recording.epochs) rig.Feed(epoch, recording);
  engine::RoverRawEpoch good;
  ASSERT_TRUE(rig.source->TakeEpoch(good));

  engine::Kfp kfp(*rig.source, rig.configuration);
  kfp.SetDyn(9);
  const auto starts = [&](std::size_t satellites, double scale) {
    engine::RoverRawEpoch epoch = good;
    epoch.satellites.resize(satellites);
    epoch.position *= scale;
    return kfp.RunKfpEpoch(epoch, engine::DynamicsModel::Walking).solution.valid;
  };
  EXPECT_FALSE(starts(3, 1));
  EXPECT_FALSE(starts(6, 0));
  EXPECT_FALSE(starts(6, 2.5));
  EXPECT_TRUE(starts(6, 1));
}

TEST_F(SimulatedFilter, HasNoPositionWhileNoSatelliteSupportsIt) {
  constexpr auto kWeak = 30s, kStrong = 35s;
  rover_.faults.weakSignals = {{{.from = kWeak, .until = kStrong}, 20}};
  for (const FilterEpoch& epoch : RunFilter(sky_.Record(rover_, 40))) {
    const auto time = epoch.instant - sky_.start;
    EXPECT_EQ(epoch.solution.valid, time < kWeak || time >= kStrong) << epoch.time.seconds;
  }
}

class SimulatedDgps : public SimulatedFilter {
 protected:
  SimulatedDgps() { SpoilRanges(); }

  /// Enough for the RTCM 3 search to give up.
  static Bytes LeadIn() { return Bytes(engine::kRtcmSearchLimit + 10, 0x40); }

  engine::Rtcm23Header Header(int type, sky::Instant time) const {
    const double zCount = sky::MillisecondsOfWeek(time) % 3600000 / 600 * 0.6;
    return {.type = type, .stationId = 17, .zCount = zCount, .health = health_};
  }

  /// Types 1 and 9, for `count` of the satellites in turn. They carry the injected errors alone, so the sky must be
  /// without an atmosphere, and the base has no position: its models then cancel the rover's.
  Bytes Corrections(int type, std::size_t count, sky::Instant time) {
    const auto seen = sky_.Observe(base_, time).observations;
    BitFields body;
    for (std::size_t i = 0; i < std::min(count, seen.size()); ++i) {
      const int prn = seen[turn_++ % seen.size()].prn;
      body = body + Rtcm23Encoder::Correction(prn, std::lround(-RangeErrorOf(prn) / 0.02), 0, IssueOf(prn, time - 30s));
    }
    rtcm2_.Add(Header(type, time), body);
    return NewRtcm2Bytes();
  }

  Bytes Measurements(sky::Instant time) {
    const auto centimetres = [](double metres) { return BitField{std::llround(metres * 100), 32}; };
    const sky::Ecef at = base_.track(0);
    BitFields phases = Rtcm23Encoder::MeasurementTime(sky::MillisecondsOfWeek(time) % 600 * 1000);
    BitFields ranges = phases;
    for (const sky::Observation& seen : sky_.Observe(base_, time).observations) {
      phases = phases + Rtcm23Encoder::CarrierPhase(seen.prn, std::remainder(-seen.l1.phase, 16777216));
      ranges = ranges + Rtcm23Encoder::Pseudorange(seen.prn, seen.l1.code);
    }
    rtcm2_.Add(Header(18, time), phases);
    rtcm2_.Add(Header(19, time), ranges);
    rtcm2_.Add(Header(3, time), {centimetres(at.x), centimetres(at.y), centimetres(at.z)});
    return NewRtcm2Bytes();
  }

  Bytes NewRtcm2Bytes() {
    const Bytes all = Join({LeadIn(), rtcm2_.Stream()});
    return Bytes(all.begin() + std::exchange(sent_, all.size()), all.end());
  }

  void ExpectCorrected(std::function<Bytes(sky::Instant)> corrections) {
    const auto epochs = RunFilter(sky_.Record(rover_, 80), {.corrections = corrections, .log = log_.Log()});
    for (const FilterEpoch& epoch : epochs) {
      SCOPED_TRACE(epoch.time.seconds);
      EXPECT_EQ(epoch.solution.correctionType, CorrectionType::Dgps);
      EXPECT_EQ(epoch.solution.station, 17);
      EXPECT_LT(std::abs(epoch.solution.age), 2);
      EXPECT_LT(ErrorOf(epoch), 0.3);
    }
  }

  sky::Station base_{
      .track = sky::StandAt(sky::Horizon(place_).Offset({3000, -2000, 300})), .seed = 2, .noise = sky::kNoNoise};
  Rtcm23Encoder rtcm2_;
  std::size_t sent_ = 0;
  std::size_t turn_ = 0;
  int health_ = 0;
};

TEST_F(SimulatedDgps, FromRtcm3ObservationsUnlessSwitchedOff) {
  sky_.start = sky::kWeekEnd - 40s;
  sky::BaseStationEncoder encoder(base_.track(0));
  const auto stream = [&](sky::Instant time) {
    return encoder.Encode(sky_.Observe(base_, time), sky_.Broadcast(time));
  };
  ExpectCorrected(stream);

  encoder = sky::BaseStationEncoder(base_.track(0));
  const FilterEpoch last = RunFilter(sky_.Record(rover_, 30), {UnifixMode::SbasOnly, stream}).back();
  EXPECT_EQ(last.solution.correctionType, CorrectionType::None);
  EXPECT_EQ(last.solution.station, -1);
  EXPECT_GT(ErrorOf(last), 3);
}

TEST_F(SimulatedDgps, FollowsTheBaseAtOnceWhenItsPositionIsCorrectedOrAnotherOneSends) {
  constexpr auto kChange = 100s;
  const sky::Ecef right = base_.track(0);
  const sky::Ecef wrong = sky::Horizon(right).Offset({15, 9, 4});
  for (const int station : {17, 18}) {
    sky::BaseStationEncoder first(wrong), second(right, station);
    const auto stream = [&](sky::Instant time) {
      return (time < sky_.start + kChange ? first : second).Encode(sky_.Observe(base_, time), sky_.Broadcast(time));
    };
    for (const FilterEpoch& epoch : RunFilter(sky_.Record(rover_, 120), {.corrections = stream})) {
      if (epoch.instant <= sky_.start + kChange + 1s) continue;
      EXPECT_LT(ErrorOf(epoch), 0.5) << epoch.time.seconds;
    }
  }
}

TEST_F(SimulatedDgps, FromTypes18And19AcrossTheEndOfTheWeek) {
  sky_.start = sky::kWeekEnd - 40s;
  ExpectCorrected([&](sky::Instant time) { return Measurements(time); });
}

TEST_F(SimulatedDgps, FromType1OfAStationThatIsLateToChangeItsEphemerides) {
  sky_ = {.start = sky::kEphemerisChange - 40s, .ionosphere = {}, .troposphere = false};
  SpoilRanges();
  ExpectCorrected([&](sky::Instant time) { return Corrections(1, 14, time); });
  EXPECT_THAT(log_.Text(), HasSubstr("Correct Iod["));
}

TEST_F(SimulatedDgps, FromType9WithThreeSatellitesAMessage) {
  sky_ = {.start = sky::kSaturdayNoon + 10min, .ionosphere = {}, .troposphere = false};
  SpoilRanges();
  ExpectCorrected([&](sky::Instant time) { return Corrections(9, 3, time); });
}

TEST_F(SimulatedDgps, NotFromAStationThatSaysItIsNotWorking) {
  health_ = 7;
  const std::function<Bytes(sky::Instant)> streams[] = {[&](sky::Instant time) { return Corrections(1, 14, time); },
                                                        [&](sky::Instant time) { return Corrections(9, 14, time); },
                                                        [&](sky::Instant time) { return Measurements(time); }};
  for (const auto& stream : streams) {
    EXPECT_EQ(RunFilter(sky_.Record(rover_, 30), {.corrections = stream}).back().solution.correctionType,
              CorrectionType::None);
  }
}

class SimulatedSbas : public SimulatedFilter {
 protected:
  static constexpr int kBand = 8;
  static constexpr int kBandPoints = 200;
  static constexpr double kLongTermClock = 20 * engine::kSpeedOfLight / (1U << 31);  // m: 20 steps of the message

  SimulatedSbas() {
    sky_.start += 10min;
    rover_.track = sky::StandAt(sky::PlaceAt(-10, 157.5, 0));
  }

  void SpoilRangesAndClocks() {
    SpoilRanges();
    for (int prn = 3; prn <= 32; prn += 3) sky_.satelliteErrors.push_back({{prn}, -kLongTermClock});
  }

  static BitFields Repeated(int count, const BitFields& fields) {
    return count == 0 ? BitFields{} : fields + Repeated(count - 1, fields);
  }

  /// The layouts are those of RTCA DO-229. The night's ionosphere is 1.5 m thick everywhere.
  std::vector<BitFields> Messages() const {
    std::vector<BitFields> messages{BitFields{{1, 6}, {0xFFFFFFFF, 32}}};
    for (int type = 2; type <= 4; ++type) {
      BitFields fast{{type, 6}, {0, 4}};
      for (int i = 1; i <= 13; ++i) fast.push_back({std::lround(-RangeErrorOf((type - 2) * 13 + i) * 8), 12});
      for (int i = 1; i <= 13; ++i) fast.push_back({(type - 2) * 13 + i == warnedOf_ ? 15 : 3, 4});
      messages.push_back(fast);
    }
    const auto longTerm = [&](int prn) {
      return BitFields{{prn, 6}, {IssueOf(prn, sky_.start), 8}, {0, 27}, {prn % 3 == 0 ? 20 : 0, 10}};
    };
    const auto half = [&](int prn) {
      return BitFields{{0, 1}} + longTerm(prn) + longTerm(prn + 1) + BitFields{{0, 3}};
    };
    for (int prn = 1; prn <= 32; prn += 4) messages.push_back(BitFields{{25, 6}} + half(prn) + half(prn + 2));
    messages.push_back(BitFields{{18, 6}, {1, 4}, {kBand, 4}, {0, 2}} + Repeated(kBandPoints, {{1, 1}}));
    for (int block = 0; block * 15 < kBandPoints; ++block) {
      messages.push_back(BitFields{{26, 6}, {kBand, 4}, {block, 4}} + Repeated(15, {{12, 9}, {3, 4}}));
    }
    return messages;
  }

  sky::Recording RecordWithMessages() const {
    sky::Recording recording = sky_.Record(rover_, 200);
    const std::vector<BitFields> messages = Messages();
    for (std::size_t i = 0; i < recording.epochs.size(); ++i) {
      const Bytes content = PackFields(BitFields{{0x53, 8}} + messages[i % messages.size()]);
      recording.sbasMessages.push_back(sky::MakeSbasMessage(recording.epochs[i].time, 129, content));
    }
    // The filter starts afresh after this gap, with all the messages at hand.
    recording.epochs.push_back(sky_.Observe(rover_, recording.epochs.back().time + 61s));
    recording.epochs.push_back(sky_.Observe(rover_, recording.epochs.back().time + 1s));
    return recording;
  }

  int warnedOf_ = 0;
};

TEST_F(SimulatedSbas, LeavesOutASatelliteThatMustNotBeUsed) {
  SpoilRangesAndClocks();
  warnedOf_ = sky_.Observe(rover_, sky_.start).observations.front().prn;
  sky_.satelliteErrors.push_back({{warnedOf_}, 20});
  EXPECT_LT(ErrorOf(RunFilter(RecordWithMessages()).back()), 1);
}

TEST_F(SimulatedSbas, CancelsErrorsOfClocksAndOfTheIonosphere) {
  // With nothing to correct, the difference between the two troposphere models remains.
  const FilterEpoch unspoilt = RunFilter(sky_.Record(rover_, 30)).back();
  SpoilRangesAndClocks();
  sky::Recording recording = RecordWithMessages();

  const FilterEpoch last = RunFilter(recording, {.log = log_.Log()}).back();
  EXPECT_EQ(last.solution.correctionType, CorrectionType::Sbas);
  EXPECT_NEAR(last.solution.age, 62, 2);
  EXPECT_LT(Distance(last.solution.position, unspoilt.solution.position), 0.3);
  EXPECT_GT(ErrorOf(RunFilter(recording, {UnifixMode::Autonomous}).back()), 3);

  const std::string output = log_.Text(engine::LogChannel::RawOutput);
  const ByteSpan record = AsBytes(output).subspan(output.rfind("\r\n$DUROV,ZZ3,") + 13);
  ByteReader in(record, ByteOrder::Big);
  EXPECT_EQ(in.U32(), last.solution.time);
  const std::size_t count = in.U8();
  in.Skip(1);
  const int prn = in.U8();
  EXPECT_EQ(in.U8(), 16 + 8 + 4 + 1);
  in.Skip(4);
  EXPECT_NEAR(in.F32(), -RangeErrorOf(prn), 1e-3);
  in.Seek(6 + 28 * count);
  EXPECT_EQ(in.U16(), WordSum16(record.first(6 + 28 * count), ByteOrder::Big));
  EXPECT_EQ(in.Text(17), "\r\n$DUROV,ACK*3D\r\n");
}

}  // namespace
}  // namespace plotvista::test
