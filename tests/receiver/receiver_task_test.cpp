#include <gmock/gmock.h>

#include "platform/threads/locks.h"
#include "receiver/stores/built_in_almanac.h"
#include "tests/support/receiver/test_link.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;
using testing::Contains;
using testing::HasSubstr;

const std::string kLastStartUpCommand = "$PQZXQ,ION";
const std::string kRestartCommand = "$DIRAD,INI,8,8,,,1,";

struct ReceiverThreads : testing::Test, test::TestLink {
  void BringUp(int baudRate = 57600) {
    rig.PlugIn(antenna, baudRate);
    link.Start();
    ASSERT_TRUE(RunEpochs(2));
  }

  bool RunEpochs(int count) {
    const int target = recorder.cycleCount + count;
    return rig.RunUntil([&] { return recorder.cycleCount >= target; });
  }

  bool RunUntilCommand(const std::string& command, int times = 1) {
    return rig.RunUntil([&] { return std::ranges::count(rig.Commands(), command) >= times; });
  }

  const sky::Station antenna{.track = sky::StandAt(sky::PlaceAt(48, 11, 500))};
};

TEST_F(ReceiverThreads, FindsTheReceiverAtAWrongSpeedBringsItUpAndLeavesItSilent) {
  SetSystemClockFromGps({2000, 0});
  BringUp(9600);
  link.Stop();
  rig.Poll();

  std::vector<std::string> expected{"$PQZXQ,PRT",          "$DIRAD,NME,ALL,A,OFF", "$DIRAD,SPD,A,8",
                                    "$PQZXQ,PRT",          "$DIRAD,SBA,AUT,COR",   "$PQZXQ,SBA",
                                    "$DIRAD,NME,SNV,A,ON", "$DIRAD,NME,SNW,A,ON",  "$PQZXQ,ALM,A"};
  for (const std::string code : {"POS", "PBN", "MCA", "DAT", "INF", "ZDA", "OBI", "A2D", "ION"}) {
    expected.push_back("$DIRAD,NME," + code + ",A,ON");
  }
  expected.insert(expected.end(), {kLastStartUpCommand, "$DIRAD,NME,ALL,A,OFF"});
  EXPECT_EQ(rig.Commands(), expected);

  const WeekTime truth = kStartTime + ToSeconds(rig.Now());
  EXPECT_NEAR(GetGpsTime() - truth, 0, 2);
  EXPECT_NEAR(UtcToGps(GetSystemTimeAsGps()) - truth, 0, 3);
  EXPECT_TRUE(IsExternalAntennaConnected());
  const ReceiverStatusRecord status = GetReceiverStatusRecord();
  EXPECT_GE(status.gps.size(), 6U);
  for (const SatelliteInView& satellite : status.gps) {
    EXPECT_NE(GetEphemerisState(satellite.number), EphemerisState::None);
    EXPECT_NE(GetAlmanacRecord(satellite.number)->week, kBuiltInAlmanacWeek);
    EXPECT_NE(status.FindChannelByPrn(satellite.number), nullptr);
  }
}

TEST_F(ReceiverThreads, WaitsForThePortAndNeedsNoSpeedChangeAtItsOwnSpeed) {
  link.Start();
  ASSERT_TRUE(rig.RunFor(5s));
  rig.PlugIn(antenna);
  ASSERT_TRUE(RunEpochs(1));
  EXPECT_THAT(rig.Commands(), testing::Not(Contains(HasSubstr("SPD"))));
}

TEST_F(ReceiverThreads, FindsAReceiverThatIsSwitchedOnAnyTimeAfterTheProgram) {
  rig.PlugIn(antenna);
  rig.SwitchOff();
  link.Start();
  ASSERT_TRUE(rig.RunFor(200s));
  rig.SwitchOn(antenna, 9600);
  const Duration switchedOnAt = rig.Now();
  ASSERT_TRUE(RunEpochs(1));
  EXPECT_LT(rig.Now() - switchedOnAt, 45s);
}

/// For so many seconds; it then comes back at its own speed, perhaps talking.
class PowerLossThreads : public ReceiverThreads, public testing::WithParamInterface<std::pair<int, std::string>> {};

TEST_P(PowerLossThreads, TheReceiverIsSetUpAgain) {
  const auto& [seconds, chatter] = GetParam();
  BringUp();
  SetStatus(Status::PositionAvailable);
  const int resetCount = engine.resetCount;
  rig.SwitchOff();
  ASSERT_TRUE(rig.RunFor(std::chrono::seconds(seconds)));
  rig.SwitchOn(antenna, 4800);
  for (int second = 0; second < 15; ++second) {
    rig.Inject(chatter);
    ASSERT_TRUE(rig.RunFor(1s));
  }
  EXPECT_FALSE(HasStatus(Status::PositionAvailable));
  EXPECT_GT(engine.resetCount, resetCount) << "its carriers have other whole cycles";
  EXPECT_TRUE(RunEpochs(2));
}

INSTANTIATE_TEST_SUITE_P(Lengths, PowerLossThreads,
                         testing::Values(std::pair{1, ""}, std::pair{1, "\xE7\xC7\xD3\xFF"}, std::pair{60, ""}));

TEST_F(ReceiverThreads, LosesNoEpochToNoiseAndGivesTheEngineEveryByte) {
  BringUp();
  const std::string noises[] = {
      std::string("\x00\xFF\r\r\n$$G$DUR\x80", 13),
      "$GPZDA," + std::string(600, '1') + "\r\n",
      "$GPZDA,120000.00,01,01,2030,00,00*00\r\n",
      "$DUROV,PBN," + std::string(56, '$') + "\r\n",
      "$DUROV,POS,0,08,11",
  };
  for (const std::string& noise : noises) {
    rig.Inject(noise);
    ASSERT_TRUE(RunEpochs(2));
    EXPECT_THAT(engine.rover.Get(), HasSubstr(noise));
  }
  const auto cycles = recorder.cycles.Get();
  for (std::size_t i = 1; i < cycles.size(); ++i) {
    EXPECT_EQ(cycles[i].epoch.SecondOfWeek(), cycles[i - 1].epoch.SecondOfWeek() + 1);
    EXPECT_EQ(cycles[i].epoch.week, 2450);
  }
}

TEST_F(ReceiverThreads, ItsOwnWaitIsNotTheReceiversSilence) {
  BringUp();
  {
    const Lock lock = LockGlobalData();
    for (int step = 0; step < 220; ++step) {
      Advance(50ms);
      rig.Poll();
    }
  }
  ASSERT_TRUE(RunEpochs(15));
  EXPECT_EQ(std::ranges::count(rig.Commands(), kLastStartUpCommand), 1);
  EXPECT_EQ(engine.resetCount, 0);
}

TEST_F(ReceiverThreads, BringsUpAReceiverThatComesBackSilentAtAnotherSpeed) {
  BringUp();
  rig.Unplug();
  ASSERT_TRUE(rig.RunFor(20s));
  rig.PlugIn(antenna, 4800);
  ASSERT_TRUE(RunUntilCommand(kLastStartUpCommand, 2));
  EXPECT_TRUE(RunEpochs(2));
}

TEST_F(ReceiverThreads, PassesRequestsOn) {
  recorder.recording = true;
  BringUp();
  ASSERT_TRUE(rig.RunUntil([] { return GetObiRecord().observationRange > 0.1; }));
  RequestReceiverObiReset();
  ASSERT_TRUE(RunUntilCommand("$DIRAD,OBI,RST"));
  EXPECT_LT(GetObiRecord().observationRange, 0.05);

  PostReceiverRequest({ReceiverRequest::Kind::SbasCommand, "$DIRAD,SBA,MAN,%s%n\r\n"});
  EXPECT_TRUE(RunUntilCommand("$DIRAD,SBA,MAN,%s%n"));
}

TEST_F(ReceiverThreads, RestartsTheReceiverForAMinuteYetStopsAtOnce) {
  BringUp();
  SetStatus(Status::PositionAvailable);
  PostReceiverRequest({ReceiverRequest::Kind::Reinitialise});
  ASSERT_TRUE(RunUntilCommand(kRestartCommand));
  const Duration restartedAt = rig.Now();
  RequestReceiverObiReset();
  ASSERT_TRUE(RunUntilCommand(kLastStartUpCommand, 2));
  EXPECT_NEAR(ToSeconds(rig.Now() - restartedAt), 62, 3);
  EXPECT_FALSE(HasStatus(Status::PositionAvailable));
  EXPECT_TRUE(RunUntilCommand("$DIRAD,OBI,RST"));

  PostReceiverRequest({ReceiverRequest::Kind::Reinitialise});
  ASSERT_TRUE(RunUntilCommand(kRestartCommand, 2));
  link.Stop();  // Time stands still, so any wait that is deaf to the stop would hang here.
}

TEST_F(ReceiverThreads, StopsInEveryPhaseOfTheStartWithoutTimePassing) {
  const auto exitCodeWhenStoppedAfter = [&](Duration wait) {
    InternalReceiverTask task(engine, recorder, rig);
    Thread thread("receiver", task);
    EXPECT_TRUE(rig.RunFor(wait));
    thread.Stop();
    EXPECT_TRUE(thread.Wait(30s));
    return thread.ExitCode();
  };
  EXPECT_EQ(exitCodeWhenStoppedAfter(1500ms), 666);
  const PseudoTerminal deadReceiver = PlugIn(kReceiverPortName);
  for (const Duration wait : {200ms, 1150ms, 3000ms}) EXPECT_EQ(exitCodeWhenStoppedAfter(wait), 777);
}

}  // namespace
}  // namespace plotvista
