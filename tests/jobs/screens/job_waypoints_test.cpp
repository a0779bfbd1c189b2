// What the office sends along with a job arrives, and never costs the user's own waypoints and routes.

#include "base/text.h"
#include "core/editing/route_editing.h"
#include "core/navigate/clear_memory.h"
#include "core/store/route_store.h"
#include "core/store/waypoint_store.h"
#include "tests/jobs/screens/job_app_fixture.h"
#include "tests/support/storage/sync_watch.h"

namespace plotvista::test {
namespace {

class JobWaypointsTest : public JobAppTest {
 protected:
  JobWaypointsTest() {
    NewJob();
    Menu("Close Job");
    SendFromTheOffice("4912.000");
  }

  /// Over a line that fills up the last block.
  void SendFromTheOffice(const std::string& latitudeOfGate) {
    WriteText(PathOf("JOB1.QPW"), "$PQVWWPL," + latitudeOfGate +
                                      ",N,00954.000,E,0000100,M,GATE,,a\r\n"
                                      "$PQVWWPL,4913.000,N,00954.000,E,0000100,M,POST,,a\r\n"
                                      "$PQVWRTE,1,1,c,1,GATE,a,POST,a\x1A\x1A");
  }

  void OpenAndCloseJob() {
    OpenJob();
    Screen().ExpectTexts({"New Feature"});
    Screen().Press(Key::NextPage);
    Menu("Close Job");
  }

  static double MinutesOf(std::string_view name) {
    const std::optional<int> slot = FindWaypointByName(name);
    return slot ? ToDegrees(GetWaypoint(*slot)->position.latitude) * 60 - 49 * 60 : NAN;
  }

  /// The names along each route.
  static std::vector<std::string> Routes() {
    std::vector<std::string> routes;
    for (int route = 0; route < kRouteCount; ++route) {
      if (!GetRoute(route)) continue;
      std::string& names = routes.emplace_back();
      for (const RoutePointRef& point : GetRoutePoints(route)) names += GetWaypointName(point.slot)->View();
    }
    return routes;
  }
};

TEST_F(JobWaypointsTest, ArriveBesideTheUsersOwn) {
  AddTestRoute(0, {AddTestWaypoint("BARN", At(0, 0)), AddTestWaypoint("HOME", At(500, 0))});
  for (int opening = 0; opening < 2; ++opening) {
    OpenAndCloseJob();
    EXPECT_NEAR(MinutesOf("GATE"), 12, 1e-6);
    EXPECT_THAT(Routes(), testing::ElementsAre("BARNHOME", "GATEPOST"));
    Kill();
    StartAtPage(PageId::Map);
  }
}

TEST_F(JobWaypointsTest, LeaveWhatWasMarkedAnewOrLaidOutAnew) {
  OpenAndCloseJob();
  WaypointRecord gate = *GetWaypoint(*FindWaypointByName("GATE"));
  gate.position = Degrees(49 + 12.5 / 60, 9.9);
  PutWaypoint(gate, *FindWaypointByName("GATE"));
  ReplaceRoutePoints(0, {{*FindWaypointByName("POST")}, {*FindWaypointByName("GATE")}});
  OpenAndCloseJob();
  EXPECT_NEAR(MinutesOf("GATE"), 12.5, 1e-6);
  EXPECT_THAT(Routes(), testing::ElementsAre("POSTGATE"));
}

TEST_F(JobWaypointsTest, FindAFreeRouteUnlessTheirsWasLaidOutAnew) {
  AddTestRoute(0, {AddTestWaypoint("BARN", At(0, 0)), AddTestWaypoint("HOME", At(500, 0))});
  OpenAndCloseJob();
  ReplaceRoutePoints(1, {{*FindWaypointByName("POST")}, {*FindWaypointByName("GATE")}});
  OpenAndCloseJob();
  EXPECT_THAT(Routes(), testing::ElementsAre("BARNHOME", "POSTGATE"));
  DeleteRoute(1);
  OpenAndCloseJob();
  EXPECT_THAT(Routes(), testing::ElementsAre("BARNHOME", "GATEPOST"));
}

TEST_F(JobWaypointsTest, AreOfferedOnceWhenTheOfficeHasChangedThem) {
  OpenAndCloseJob();
  SendFromTheOffice("4912.250");
  OpenJob();
  Screen().ExpectTexts({"Replace"});
  Screen().ExpectTidy("job-waypoints-differ");
  Exit();  // Which is no answer.
  StartAtPage(PageId::Map);
  OpenJob();
  Button("No");
  Screen().Press(Key::NextPage);
  Menu("Close Job");
  OpenAndCloseJob();
  EXPECT_NEAR(MinutesOf("GATE"), 12, 1e-6);

  SendFromTheOffice("4912.750");
  OpenJob();
  Button("Yes");
  Kill();
  StartAtPage(PageId::Map);
  EXPECT_NEAR(MinutesOf("GATE"), 12.75, 1e-6);
  EXPECT_THAT(Routes(), testing::ElementsAre("GATEPOST"));
}

TEST_F(JobWaypointsTest, AreOfferedAgainOnceTheUnitsMayBeAnothers) {
  OpenAndCloseJob();
  std::filesystem::copy_file(PathOf("JOB1.QPJ"), PathOf("JOB2.QPJ"));
  WriteText(PathOf("JOB2.QPW"), "$PQVWWPL,4942.000,N,00954.000,E,0000100,M,GATE,,a\r\n");
  const auto minutesAfterReplacing = [this](std::string_view job) {
    Menu("Open Job");
    Screen().Choose(job);
    Button("Yes");
    Screen().Press(Key::NextPage);
    Menu("Close Job");
    return MinutesOf("GATE");
  };
  EXPECT_NEAR(minutesAfterReplacing("JOB2.QPJ"), 42, 1e-6);
  EXPECT_NEAR(minutesAfterReplacing("JOB1.QPJ"), 12, 1e-6);

  ClearAllWaypointsAndRoutes();
  AddTestWaypoint("GATE", At(0, 0));
  EXPECT_NEAR(minutesAfterReplacing("JOB1.QPJ"), 12, 1e-6);
}

TEST_F(JobWaypointsTest, AreOfferedAgainOnceTheMemoryHasBeenCleared) {
  OpenAndCloseJob();
  Menu("Setup");
  Screen().Choose("Clear Memory");
  Screen().Choose("All");
  Button("Yes");
  Start();  // As the program does now by itself.
  StartAtPage(PageId::Map);
  AddTestWaypoint("GATE", At(5000, 0));
  OpenJob();
  Screen().ExpectTexts({"GATE", "Replace"});
}

TEST_F(JobWaypointsTest, LayNoRouteThroughANamesakeFarAway) {
  AddTestWaypoint("GATE", At(5000, 0));
  OpenJob();
  Button("No");
  Screen().ExpectTexts({"Duplicate"});
  Screen().ExpectTidy("job-route-left-out");
  Screen().Press({Key::Enter, Key::NextPage});
  Menu("Close Job");
  EXPECT_THAT(Routes(), testing::IsEmpty());

  OpenJob();
  Button("Yes");
  Screen().Press(Key::NextPage);
  Menu("Close Job");
  EXPECT_THAT(Routes(), testing::ElementsAre("GATEPOST"));

  // Measured anew by the user, a few metres away.
  DeleteRoute(0);
  SendFromTheOffice("4912.020");
  OpenJob();
  Button("No");
  Screen().Press(Key::NextPage);
  Menu("Close Job");
  EXPECT_THAT(Routes(), testing::ElementsAre("GATEPOST"));
  EXPECT_NEAR(MinutesOf("GATE"), 12, 1e-6);
}

TEST_F(JobWaypointsTest, SayWhenTheyDoNotAllFit) {
  for (int i = CountUserWaypoints(); i < kUserWaypointCount - 1; ++i) AddTestWaypoint(Format("W%04d", i), At(i, 0));
  OpenJob();
  Screen().ExpectTexts({"Waypoint", "Full"});
  Screen().Press(Key::Enter);
  EXPECT_NEAR(MinutesOf("GATE"), 12, 1e-6);

  Screen().Press(Key::NextPage);
  Menu("Close Job");
  DeleteWaypoint(*FindWaypointByName("W0100"));
  OpenAndCloseJob();
  EXPECT_THAT(Routes(), testing::ElementsAre("GATEPOST"));
}

TEST_F(JobWaypointsTest, AreAllTakenButForARouteOfTooManyPoints) {
  std::string tooLong = "$PQVWRTE,1,1,c,2";
  for (int i = 0; i <= kMaxRoutePoints; ++i) tooLong += i % 2 == 0 ? ",GATE" : ",POST";
  std::string sent = ReadText(PathOf("JOB1.QPW"));
  WriteText(PathOf("JOB1.QPW"), sent.insert(sent.find("$PQVWRTE"), tooLong + "\r\n"));
  OpenJob();
  Screen().ExpectTexts({"Cannot", "JOB1.QPW"});
  Screen().ExpectTidy("job-route-too-long");
  EXPECT_THAT(Routes(), testing::ElementsAre("GATEPOST"));
}

TEST_F(JobWaypointsTest, SayWhyTheyCannotBeSaved) {
  const SyncWatch broken([](const auto&) { throw MediumFailure(); });
  OpenJob();
  Screen().ExpectTexts({"Could Not be Saved", "MEMORY.DAT"});
  Screen().ExpectTidy("job-waypoints-not-saved");
}

TEST_F(JobWaypointsTest, SayOnceWhenTwoNamesComeToTheSame) {
  WriteText(PathOf("JOB1.QPW"),
            "$PQVWWPL,4912.000,N,00954.000,E,0000100,M,7,,a\r\n"
            "$PQVWWPL,4913.000,N,00954.000,E,0000100,M,0007,,a\r\n");
  OpenJob();
  Screen().ExpectTexts({"Duplicate"});
  Screen().ExpectTidy("job-waypoints-duplicate");
  Screen().Press({Key::Enter, Key::NextPage});
  Menu("Close Job");
  EXPECT_NEAR(MinutesOf("0007"), 12, 1e-6);
  OpenAndCloseJob();
}

TEST_F(JobWaypointsTest, SayOnceWhenALongNameDoesNotFit) {
  for (int i = 0; i < kLongNameCount; ++i) SetWaypointLongName(AddTestWaypoint(Format("W%04d", i), At(i, 0)), "Long");
  WriteText(PathOf("JOB1.QPW"), "$PQVWWPL,4912.000,N,00954.000,E,0000100,M,GATE,Garden gate,a\r\n");
  OpenJob();
  Screen().ExpectTexts({"Message area", "full"});
  Screen().Press({Key::Enter, Key::NextPage});
  Menu("Close Job");
  EXPECT_NEAR(MinutesOf("GATE"), 12, 1e-6);
  OpenAndCloseJob();
}

}  // namespace
}  // namespace plotvista::test
