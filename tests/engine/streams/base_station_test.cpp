#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <set>
#include <sstream>

#include "engine/corrections/rtcm3/message_reader.h"
#include "engine/corrections/rtcm3/transport.h"
#include "engine/streams/base/rtcm3_base_thread.h"
#include "tests/support/engine_rig/engine_rig.h"
#include "tests/support/rinex/rinex_writer.h"
#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tools/sky/rinex.h"
#include "tools/sky/seeded_noise.h"
#include "tools/sky/simulated_sky.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;
using namespace engine;
using testing::HasSubstr;

class BaseStation : public testing::Test {
 protected:
  BaseStation() { Start(); }

  void Start() {
    stream_.clear();
    thread_.emplace(maintain_, *rig_.source,
                    [this](ByteSpan bytes) { stream_.insert(stream_.end(), bytes.begin(), bytes.end()); });
  }

  /// Runs up to, but not including, the epoch this long after the start.
  void RunUntil(sky::Millis end) {
    for (; now_ < end; now_ += 1s) {
      rig_.Feed(sky_.Observe(station_, sky_.start + now_), {.navigation = sky_.Broadcast(sky_.start + now_)});
      thread_->Step();
    }
  }

  template <typename Record>
  std::vector<Record> Sent() const {
    std::vector<Record> records;
    for (ByteSpan rest = stream_; !rest.empty();) {
      const ByteSpan frame = RTCM30Transport::FrameAt(rest).value();
      const Rtcm3Message message = ReadRtcm3Message(RTCM30Transport::BodyOf(frame)).value();
      if (const auto* record = std::get_if<Record>(&message)) records.push_back(*record);
      rest = rest.subspan(frame.size());
    }
    return records;
  }

  const sky::Ecef place_ = sky::PlaceAt(48, 11, 500);
  sky::SimulatedSky sky_;
  sky::Station station_{.track = sky::StandAt(place_), .seed = 2};
  sky::Millis now_{};
  EngineRig rig_;
  RTCM3Maintain maintain_;
  Bytes stream_;
  std::optional<RTCM3BaseThread> thread_;
};

TEST_F(BaseStation, OutsideProgramsReadItAndFixABaselineAgainstIt) {
  constexpr int kSeconds = 300;
  const sky::Ecef place = sky::Horizon(place_).Offset({300, -200, 10});
  const sky::Recording rover = sky_.Record({.track = sky::StandAt(place), .noise = sky::kNoNoise}, kSeconds);
  station_.noise = sky::kNoNoise;
  maintain_.ChangePos(ToVector3(place_));
  maintain_.ChangeID(321);
  maintain_.ChangeAntName("ADVNULLANTENNA");
  RunUntil(std::chrono::seconds(kSeconds));
  const TempFolder folder;
  WriteBytes(folder / "base.rtcm3", stream_);
  WriteText(folder / "rover.obs", sky::FormatRinexObservations(rover.epochs));
  WriteText(folder / "nav.rnx", sky::FormatRinexNavigation(rover.navigation));

  const std::string decoded = RunCommand({"gpsdecode"}, std::string(AsText(stream_))).output;
  for (const char* text : {"\"type\":1002", "\"type\":1006", "\"station_id\":321", "\"desc\":\"ADVNULLANTENNA\""}) {
    EXPECT_THAT(decoded, HasSubstr(text));
  }

  RunCommand({"convbin", "-r", "rtcm3", "-tr", "2026/12/26", "12:00:00", "-v", "3.03", "-o", folder / "base.obs",
              folder / "base.rtcm3"});
  const Vector3 sent = Sent<Rtcm3Station>().at(0).position;
  std::istringstream solutions(RunCommand({"rnx2rtkp", "-p", "2", "-f", "1", "-m", "10", "-e", "-r",
                                           std::to_string(sent.x), std::to_string(sent.y), std::to_string(sent.z),
                                           folder / "rover.obs", folder / "base.obs", folder / "nav.rnx"})
                                   .output);
  int fixed = 0;
  for (std::string line; std::getline(solutions, line);) {
    int week = 0, quality = 0;
    double seconds = 0;
    sky::Ecef at;
    if (!(std::istringstream(line) >> week >> seconds >> at.x >> at.y >> at.z >> quality) || quality != 1) continue;
    ++fixed;
    EXPECT_LT(sky::Length(at - place), 0.02) << line;
  }
  EXPECT_GT(fixed, 280);  // of the 289 epochs after the warm-up
}

TEST_F(BaseStation, RtklibNoticesEachLostLockHoweverSoonTheNextOneFollows) {
  constexpr int kBlock = 300;
  constexpr std::array kPeriods{1, 5, 15};
  std::set<std::pair<int, int>> losses;  // the first message after it, and the satellite
  for (int block = 0; block < std::ssize(kPeriods); ++block) {
    for (int i = 0; i < 300; ++i) {
      sky::SeededNoise random{block, i};
      const int prn = 1 + i % sky::kGpsSatelliteCount;
      const int second = kBlock * block + static_cast<int>(random.Uniform(60, kBlock));
      station_.faults.slips.push_back({prn, std::chrono::seconds(second), 3, true});
      losses.emplace((second + kPeriods[block] - 1) / kPeriods[block] * kPeriods[block], prn);
    }
  }
  maintain_.ChangePos(ToVector3(place_));
  for (int block = 0; block < std::ssize(kPeriods); ++block) {
    maintain_.Change1002Per(kPeriods[block]);
    RunUntil(std::chrono::seconds(kBlock * (block + 1)));
  }

  const TempFolder folder;
  WriteBytes(folder / "base.rtcm3", stream_);
  RunCommand({"convbin", "-r", "rtcm3", "-tr", "2026/12/26", "12:00:00", "-v", "3.03", "-o", folder / "base.obs",
              folder / "base.rtcm3"});
  int noticed = 0;
  const auto epochs = sky::ReadRinexObservations(folder / "base.obs");
  ASSERT_TRUE(epochs);
  for (const sky::Epoch& epoch : *epochs) {
    const int second = static_cast<int>(sky::InSeconds(epoch.time - sky_.start));
    for (const sky::Observation& observation : epoch.observations) {
      if (!losses.contains({second, observation.prn})) continue;
      EXPECT_TRUE(observation.l1.lossOfLock) << "satellite " << observation.prn << " at " << second << " s";
      noticed += observation.l1.lossOfLock;
    }
  }
  EXPECT_GT(noticed, 100);
}

TEST_F(BaseStation, TakesTheReceiversPositionUntilItIsGivenOneAndKeepsThatOverARestart) {
  RunUntil(61s);
  EXPECT_EQ(Sent<Rtcm3Station>().size(), 15U + 3U) << "with the first observations, and then every 15 s";
  EXPECT_EQ(Sent<Rtcm3Antenna>().size(), 15U + 2U);
  EXPECT_EQ(Sent<Rtcm3Station>().back().stationId, 4095);
  EXPECT_LT(Distance(Sent<Rtcm3Station>().back().position, ToVector3(place_ + station_.positionError)), 0.01);

  maintain_.ChangePos(ToVector3(place_));
  maintain_.ChangeHeigth(1.5);
  maintain_.ChangeID(7);
  maintain_.ChangeAntName(std::string(100, 'A'));
  maintain_.Change1002Per(5);
  stream_.clear();
  for (const auto end : {91s, 121s}) {
    RunUntil(end);
    EXPECT_EQ(Sent<Rtcm3Observations>().size(), 6U);
    const Rtcm3Station station = Sent<Rtcm3Station>().at(0);
    EXPECT_EQ(station.stationId, 7);
    EXPECT_NEAR(station.antennaHeight, 1.5, 1e-9);
    EXPECT_LT(Distance(station.position, ToVector3(place_)), 1e-4);
    EXPECT_EQ(Sent<Rtcm3Antenna>().at(0).descriptor.size(), 30U);
    Start();
  }

  maintain_.UseFirstAvialablePos();
  maintain_.ChangeAntID(3);
  RunUntil(151s);
  EXPECT_LT(Distance(Sent<Rtcm3Station>().at(0).position, ToVector3(place_ + station_.positionError)), 0.01);
  EXPECT_EQ(Sent<Rtcm3Antenna>().at(0).setupId, 0);
}

TEST_F(BaseStation, ARoverSeesItsSlipsAndNoOthersAcrossTheEndOfTheWeek) {
  sky_.start = sky::kWeekEnd - 60s;
  station_.noise = sky::kNoNoise;
  const sky::Epoch first = sky_.Observe(station_, sky_.start);
  const int prn = std::ranges::min(first.observations, {}, [](const auto& seen) { return seen.l1.code; }).prn;
  station_.faults.slips = {{prn, 40s, 7, true}, {prn, 80s, 1000, false}};
  maintain_.ChangePos(ToVector3(place_));

  EngineRig rover;
  std::vector<std::pair<sky::Millis, int>> slips;
  int epochs = 0;
  for (sky::Millis time{}; time < 100s; time += 1s) {
    RunUntil(time + 1s);
    rover.Feed(sky_.Observe(station_, sky_.start + time), {.navigation = sky_.Broadcast(sky_.start + time)});
    rover.corrections.Push(std::exchange(stream_, {}));
    for (BaseEpoch base; rover.source->HasWork(EpochReader::Main); rover.source->PopEarliest()) {
      if (!rover.source->CopyBaseFront(base)) continue;
      ++epochs;
      EXPECT_EQ(base.time, sky::MillisecondsOfWeek(sky_.start + time));
      for (const BaseSatellite& satellite : base.satellites) {
        if (satellite.signal.l1.slipped) slips.emplace_back(time, satellite.sv.Prn());
      }
    }
  }
  EXPECT_EQ(epochs, 90);  // from the first
  EXPECT_THAT(slips, testing::ElementsAre(std::pair(40s, prn), std::pair(80s, prn)));
}

TEST(GppPreproc, CountsLockTimeAtAnyRateAndEndsAnArcAfterAMinutesGap) {
  const EphemerisContainer none;
  GppPreproc preproc(none, {});
  RoverRawEpoch record;
  record.satellites.push_back({.number = SvNumber(96), .state = {.position = {4e7, 0, 0}}, .ca = {0.125, 2e8}});
  record.satellites.push_back({.number = SvNumber(5), .ca = {0.07, 1e8}});
  const auto at = [&](double seconds) {
    record.time = {2450, seconds};
    GppEpoch epoch = preproc.Preproc(record);
    GppGuard({}, {}).Check(epoch);
    EXPECT_EQ(epoch.satellites.size(), 1U);  // not the one without an ephemeris
    return std::pair(epoch.satellites[0].observables.l1.resetCount, epoch.satellites[0].observables.l1.lockMs);
  };
  EXPECT_THAT(at(100), testing::Pair(1, 0));
  EXPECT_THAT(at(100.2), testing::Pair(1, 200));
  EXPECT_THAT(at(160.2), testing::Pair(1, 60200));
  EXPECT_THAT(at(220.201), testing::Pair(2, 0));
}

}  // namespace
}  // namespace plotvista::test
