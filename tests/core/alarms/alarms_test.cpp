#include "core/alarms/alarms.h"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include "core/navigate/navigation.h"
#include "platform/power.h"
#include "tests/support/core/recording_map.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

const LatLon kHome = Degrees(47, 8);

std::vector<std::string> TakeNotices() {
  std::vector<std::string> notices;
  while (const auto notice = TakeAlarmNotice()) {
    notices.push_back(std::string(notice->title.View()) + ": " + notice->text.c_str());
  }
  return notices;
}

void Monitor(int steps = 1) {
  for (int i = 0; i < steps; ++i) MonitorAlarmConditions();
}

class AlarmTest : public testing::Test, public TestCore {};

TEST_F(AlarmTest, ANoticeComesOnceAndOnlyWhileItsAlarmIsActive) {
  UpdateLossOfLockAlarm(true);
  UpdateLossOfLockAlarm(false);
  UpdateFileTransferAlarm(true, "JOB.QPJ");
  UpdateFileTransferAlarm(true, "OTHER.QPJ");
  EXPECT_THAT(TakeNotices(), ElementsAre("FILE XFER: JOB.QPJ FILE TRANSFER IN PROGRESS"));
  RaiseNoSdCardAlarm();
  RaiseNoSdCardAlarm();
  EXPECT_EQ(TakeNotices().size(), 2);
  EXPECT_EQ(GetActiveAlarms().size(), 2);
  UpdateAntennaShortAlarm(true);
  EXPECT_THAT(TakeNotices(), ElementsAre("ALARM: EXTERNAL ANTENNA SHORT!"));
}

TEST_F(AlarmTest, AnArrivalNamesItsWaypoint) {
  WriteSettings(setting::ArrivalPreset, 4);
  WriteSettings(setting::DistanceUnit, DistanceUnit::NauticalMilesYards);
  const int pier = AddTestWaypoint("OLD PIER", kHome);
  SetWaypointLongName(pier, "The old pier");
  for (const int slot : {pier, AddTestWaypoint("EIGHT%sX", kHome), pier, 500}) UpdateArrivalAlarm(slot);
  EXPECT_THAT(TakeNotices(),
              ElementsAre("ARRIVAL: WITHIN 0.2nm OF OLD - The old pier", "ARRIVAL: WITHIN 0.2nm OF EIGHT%sX"));
}

TEST_F(AlarmTest, AnotherPlaceInTheSameSlotIsAnotherArrival) {
  const auto arriveAt = [](const char* name, double north) {
    PutWaypoint({.name = name, .position = Offset(kHome, north, 0)}, kMapPointSlot);
    UpdateArrivalAlarm(kMapPointSlot);
  };
  arriveAt("FIRST", 0);
  EXPECT_THAT(TakeNotices(), ElementsAre(testing::EndsWith("FIRST")));
  arriveAt("RENAMED", 0);
  EXPECT_THAT(TakeNotices(), IsEmpty());
  arriveAt("SECOND", 50);
  arriveAt("THIRD", 100);
  EXPECT_THAT(TakeNotices(), ElementsAre(testing::EndsWith("THIRD")));
  EXPECT_EQ(GetActiveAlarms().size(), 1);
}

TEST_F(AlarmTest, EachTimeAWaypointIsTheTargetItsArrivalIsAnnounced) {
  DeliverFix(kHome);
  const int pier = AddTestWaypoint("PIER", kHome);
  for (int time = 0; time < 2; ++time) {
    ASSERT_TRUE(GoToWaypoint(pier));
    UpdateArrivalAlarm(pier);
    EXPECT_THAT(TakeNotices(), ElementsAre(testing::EndsWith("PIER")));
  }
}

TEST_F(AlarmTest, AnArrivalThatNobodyHasSeenYetWaitsOnceHoweverOftenItHappens) {
  const int pier = AddTestWaypoint("PIER", kHome), gate = AddTestWaypoint("GATE", kHome);
  const auto pass = [](int slot, int times) {
    for (; times > 0; --times) {
      UpdateArrivalAlarm(slot);
      NoteDeparture(slot);
    }
  };
  UpdateXteAlarm(true);
  pass(pier, 50);
  UpdateLowBatteryAlarm(true);
  pass(gate, 50);
  UpdatePoorCoverageAlarm(true);
  EXPECT_THAT(TakeNotices(), ElementsAre(testing::StartsWith("XTE"), testing::EndsWith("PIER"), "BATTERY: LOW BATTERY",
                                         testing::EndsWith("GATE"), "GPS: POOR GPS COVERAGE"));
  pass(pier, 1);
  EXPECT_THAT(TakeNotices(), ElementsAre(testing::EndsWith("PIER"))) << "it has happened again";
}

TEST_F(AlarmTest, InAFullListTheOldestArrivalGivesWay) {
  UpdateLowBatteryAlarm(true);
  for (int i = 0; i < 9; ++i) UpdateArrivalAlarm(AddTestWaypoint("W", kHome));
  UpdateXteAlarm(true);
  const auto active = GetActiveAlarms();
  ASSERT_EQ(active.size(), kMaxActiveAlarms);
  EXPECT_EQ(active[0].type, AlarmType::AlarmLowBattery);
  EXPECT_EQ(active[1].reference, 1);
  EXPECT_EQ(active[9].type, AlarmType::AlarmCrossTrack);
}

TEST_F(AlarmTest, CoverageIsPoorFifteenSecondsAfterTheLastFixUnlessTheCursorIsInUse) {
  RecordingMap map;
  const auto loseFixes = [this](int seconds) {
    Advance(std::chrono::seconds(seconds));
    ProcessNoPosition(GetGpsTime());
    Monitor();
  };
  WriteSettings(setting::GpsFixAlarmOn, true);
  DeliverFix(kHome);
  loseFixes(15);
  EXPECT_THAT(TakeNotices(), IsEmpty());
  loseFixes(1);
  EXPECT_THAT(TakeNotices(), ElementsAre("GPS: POOR GPS COVERAGE"));

  DeliverFix(kHome);
  Monitor();
  map.cursorView = true;
  loseFixes(60);
  map.cursorView = false;
  Monitor(5);
  EXPECT_THAT(GetActiveAlarms(), IsEmpty());
  Monitor();
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmPoorCoverage));

  DeliverFix(kHome);
  Monitor();
  Time().PassAsleep(std::chrono::seconds(40));
  Monitor(6);
  EXPECT_THAT(GetActiveAlarms(), IsEmpty()) << "the receiver has not been heard yet";
  Monitor();
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmPoorCoverage));
}

TEST_F(AlarmTest, PowerMustHaveBeenThereAndStayAway) {
  const auto run = [](PowerStatus status, int steps) {
    Power::Instance().Simulate(status);
    Monitor(steps);
    return TakeNotices();
  };
  WriteSettings(setting::LocalUtcOffset, 3600);
  EXPECT_THAT(run({false, 100}, 5), IsEmpty());
  EXPECT_THAT(run({true, 0}, 3), IsEmpty());
  EXPECT_THAT(run({false, 100}, 2), IsEmpty());
  EXPECT_THAT(run({false, 100}, 1), ElementsAre("POWER: EXTERNAL POWER LOST AT 12:59PM"));
  EXPECT_THAT(run({false, 99}, 5), ElementsAre("BATTERY: LOW BATTERY"));
  EXPECT_THAT(run({false, 101}, 1), IsEmpty());
  EXPECT_THAT(run({false, 99}, 1), IsEmpty());
  EXPECT_THAT(run({false, 900}, 1), IsEmpty()) << "another battery";
  EXPECT_THAT(run({false, 99}, 1), ElementsAre("BATTERY: LOW BATTERY"));
  run({true, 0}, 3);
  EXPECT_THAT(GetActiveAlarms(), IsEmpty());
}

TEST_F(AlarmTest, DataCollectionNeedsAnAntennaAndAGoodSky) {
  WriteSettings(setting::PdopLimit, 6.9F);
  FixRecord poor = MakeFix(kHome);
  poor.satellitesUsed = 3;
  poor.pdop = 7;
  DeliverFix(poor);
  Monitor();
  EXPECT_THAT(TakeNotices(), ElementsAre("PDOP: PDOP EXCEEDS 6"));
  SetDataCollectionActive(true);
  Monitor();
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmNoAntenna) && IsAlarmActive(AlarmType::AlarmTooFewSatellites));

  SetExternalAntennaConnected(true);
  DeliverFix(kHome);
  Monitor();
  EXPECT_THAT(GetActiveAlarms(), IsEmpty());
}

}  // namespace
}  // namespace plotvista::test
