#include <fstream>

#include "core/geodesy/great_circle.h"
#include "core/navigate/navigation.h"
#include "core/store/route_store.h"
#include "core/store/waypoint_store.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/screens/feature_logging_screen.h"
#include "jobs/screens/new_feature_screen.h"
#include "mapview/art/icon_pictures.h"
#include "mapview/screens/map_page.h"
#include "mapview/view/map_view.h"
#include "receiver/recording/raw_data_recorder.h"
#include "receiver/solution/base_output.h"
#include "surveydata/survey_state.h"
#include "tests/jobs/screens/job_app_fixture.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/storage/bad_sectors.h"
#include "tests/support/storage/file_rights.h"

namespace plotvista::test {
namespace {

using testing::Contains;
using testing::DoubleNear;
using testing::ElementsAre;
using testing::Not;
using testing::Pair;
using testing::SizeIs;

/// Refreshes after which an alarm has come up and takes an answer.
constexpr int kUntilRead = 4;

class FieldDayTest : public JobAppTest {
 protected:
  static auto VertexAt(double north, double east) {
    const LatLon position = At(north, east);
    return Pair(std::lround(ToDegrees(position.longitude) * 1e5), std::lround(-ToDegrees(position.latitude) * 1e5));
  }

  /// Steers the map's cursor there with the arrow keys.
  void PointAt(double north, double east) {
    Screen().Refresh();
    Screen().Press(Key::Right);
    for (int i = 0; i < 300; ++i) {
      const Point miss = TheMapView().Viewport().ToScreen(At(north, east)).value() - TheMapView().ActivePixel();
      if (std::abs(miss.x) <= 1 && std::abs(miss.y) <= 1) return;
      const Key across = miss.x > 0 ? Key::Right : Key::Left, along = miss.y > 0 ? Key::Down : Key::Up;
      Screen().Press(std::abs(miss.x) > std::abs(miss.y) ? across : along);
    }
    FAIL() << "the cursor does not get there";
  }

  void InstallMapBesideTheOneInUse(std::string_view fileName) {
    InstallBuiltMap(ContainerSlot::Detail);
    std::filesystem::copy_file(PathOf("detail00.imi"), PathOf(fileName));
  }

  void LogStreetLight() {
    Row("Str Light");
    WalkTo(0, -30);
    Row("Condition");
    Screen().Choose("Needs paint");
    Row("# of bulbs 1");
    TypeAndEnter("7");
    Screen().ExpectTexts({"in a range"});
    Screen().Press(Key::Enter);
    TypeAndEnter("3");
    Row("Closest Ad Unknown");
    TypeAndEnter("12 High St");
    Option("Offset");
    FillIn({"0455", "002500", "-001250"});
    Button("OK");
    Screen().ExpectTexts({"Logging...", "Time on Point: 00:00:01", "Condition Needs paint"});
    Button("Done");
  }

  /// On the map, in a job that has nothing else.
  void PickALoggedStreetLight() {
    WalkTo(0, 0);
    NewJob();
    LogStreetLight();
    Screen().Press(Key::NextPage);
    PointAt(0, -30);
    Screen().Press(Key::Enter);
  }

  void GoToALoggedStreetLight() {
    WriteSettings(setting::ArrivalPreset, 1);
    WriteSettings(setting::ArrivalDistance, 10);
    PickALoggedStreetLight();
    Button("Goto");
    WalkTo(60, -30);
    Screen().Advance(std::chrono::seconds(16));  // Alarms wait until then.
  }

  void LogARoadOnTheWayToAStreetLight() {
    GoToALoggedStreetLight();
    Menu("New Feature");
    Row("Road");
  }

  void LogRoadWithALight() {
    Row("Road");
    WalkTo(10, 0);
    WalkTo(40, 40);
    Option("Nest Feature");
    Row("Str Light");
    WalkTo(45, 30);
    Screen().ExpectTexts({"Logging nested feature..."});
    Button("Done");
    WalkTo(55, 60);
    WalkTo(70, 80);
    Option("Offset");
    Screen().Press(Key::Enter);
    Screen().Choose("Right");
    Screen().Press(Key::Down);
    FillIn({"003000", "+000000"});
    Button("OK");
    Screen().ExpectTexts({"Length: 0.100 km"});
    Button("Done");
  }

  void LogPark() {
    Screen().TapText("Park");
    for (const auto& [north, east] : {std::pair{-20, 0}, {-20, 50}, {-60, 50}, {-60, 0}}) WalkTo(north, east);
    Screen().ExpectTexts({"Perimeter: 0.140 km", "sq. meters"});
    Button("Done");
  }

  /// From the job's map page and back to it.
  void ExtendFeatureAt(std::pair<int, int> place, std::initializer_list<std::pair<int, int>> walk,
                       std::initializer_list<std::string_view> figures) {
    PointAt(place.first, place.second);
    Screen().Press(Key::Enter);
    Button("Edit");
    Button("Log");
    for (const auto& [north, east] : walk) WalkTo(north, east);
    Screen().ExpectTexts(figures);
    Button("Done");
  }

  /// "Soil dpth", two points by two, 40 m apart. The first is being logged then.
  void PlanAGrid() {
    Row("Soil dpth");
    FillIn({"0040", "000", "002", "000"});
    Button("OK");
    Screen().ExpectTexts({"columns"});
    Screen().Press({Key::Enter, Key::Up, Key::Up, Key::Up});
    FillIn({"002"});
    Button("OK");
  }

  /// The program is killed and started again, and goes on with the job. Gives what the office finds in the end.
  std::vector<OfficeFeature> KillAndLogOneMore() {
    Kill();
    StartAtPage(PageId::Map);
    WalkTo(0, 0);
    OpenJob();
    Menu("New Feature");
    Row("Str Light");
    WalkTo(5, 5);
    Button("Done");
    Menu("Close Job");
    return InTheOffice();
  }
};

TEST_F(FieldDayTest, AJobIsLoggedRestartedEditedAndAddedTo) {
  WalkTo(0, 0);
  NewJob();
  LogStreetLight();
  LogRoadWithALight();
  LogPark();
  Row("Road");
  WalkTo(0, 0);
  Option("Delete Road");
  Button("Yes");
  ASSERT_TRUE(Screen().Front<NewFeatureScreen>());

  StartAtPage(PageId::Map);
  WalkTo(0, 0);
  OpenJob();
  Screen().Press(Key::NextPage);
  PointAt(25, 20);
  Screen().ExpectTidy("job-on-map");
  Screen().Press(Key::Enter);
  Screen().ExpectTexts({"Road", "Name Unknown", "Length: 0.100 km", "Goto"});
  Screen().Press(Key::Escape);
  PointAt(0, -30);
  Screen().Press(Key::Enter);
  Button("Edit");
  Row("# of bulbs 3");
  TypeAndEnter("4");
  Button("Done");
  ASSERT_TRUE(Screen().Front<MapPage>());

  Menu("New Feature");
  Row("Str Light");
  WalkTo(5, 5);
  Option("Repeat Attributes");
  Menu("Repeat Feature");
  WalkTo(6, 9);
  // The program ends in the middle of that feature.
  EXPECT_EQ(Exit(), Application::Outcome::Ended);

  const std::vector<OfficeFeature> features = InTheOffice();
  ASSERT_THAT(features, SizeIs(6));
  const OfficeFeature &light = features[0], &road = features[1], &nested = features[2], &park = features[3];
  EXPECT_TRUE(light.updated);
  EXPECT_THAT(light.values, ElementsAre("2", "4", "12 High St"));
  EXPECT_THAT(light.vertices, ElementsAre(VertexAt(0, -30)));
  EXPECT_THAT(light.offsets, ElementsAre(ElementsAre(45.5, 2.5, -1.25)));
  EXPECT_EQ(light.fixes.at(0).horizontalError, 1250);
  EXPECT_EQ(light.fixes.at(0).verticalError, 32767) << "the most that the file can tell";
  EXPECT_THAT(road.vertices, ElementsAre(VertexAt(10, 0), VertexAt(40, 40), VertexAt(55, 60), VertexAt(70, 80)));
  EXPECT_THAT(road.offsets, ElementsAre(ElementsAre(1, 3, 0)));
  EXPECT_THAT(road.length, DoubleNear(100, 0.01));
  EXPECT_THAT(nested.vertices, ElementsAre(VertexAt(45, 30)));
  EXPECT_THAT(park.vertices, SizeIs(5));
  EXPECT_THAT(park.area, DoubleNear(2000, 0.5));
  EXPECT_EQ(features[4].values, light.values);
  EXPECT_THAT(features[4].vertices, ElementsAre(VertexAt(5, 5)));
  EXPECT_EQ(features[5].values, light.values);
  EXPECT_THAT(features[5].vertices, ElementsAre(VertexAt(6, 9)));
}

TEST_F(FieldDayTest, ARoadAndAParkThatAreExtendedGetNewFigures) {
  WalkTo(0, 0);
  NewJob();
  LogRoadWithALight();
  LogPark();
  Screen().Press(Key::NextPage);
  ExtendFeatureAt({25, 20}, {{100, 80}, {100, 120}}, {"Length: 0.170 km"});
  ExtendFeatureAt({-20, 50}, {{-60, -30}, {-20, -30}}, {"Perimeter: 0.210 km"});
  Menu("Close Job");

  const std::vector<OfficeFeature> features = InTheOffice();
  const OfficeFeature &road = features[0], &park = features[2];
  EXPECT_THAT(road.length, DoubleNear(170, 1));
  EXPECT_THAT(park.vertices, ElementsAre(VertexAt(-20, 0), VertexAt(-20, 50), VertexAt(-60, 50), VertexAt(-60, 0),
                                         VertexAt(-60, -30), VertexAt(-20, -30), VertexAt(-20, 0)));
  EXPECT_THAT(park.length, DoubleNear(240, 1));
  EXPECT_THAT(park.area, DoubleNear(3200, 50));
}

TEST_F(FieldDayTest, ACorrectionMovesAStoredPointOnlyWithConsent) {
  const auto light = [this] { return InTheOffice().at(0); };
  PickALoggedStreetLight();
  WalkTo(300, 0);
  Button("Edit");
  Row("Closest Ad 12 High St");
  TypeAndEnter("14 High St");
  Screen().Press({Key::Down, Key::Enter});
  WalkTo(300, 1);
  EXPECT_TRUE(Screen().Front<MapPage>());
  EXPECT_EQ(light().values.at(2), "14 High St");
  EXPECT_THAT(light().vertices, ElementsAre(VertexAt(0, -30)));

  for (const auto& [answer, place] : {std::pair{"No", VertexAt(0, -30)}, {"Yes", VertexAt(300, 2)}}) {
    Screen().Press(Key::Enter);
    Button("Edit");
    Screen().TapText("Log");
    Screen().ExpectTidy("replace-point");
    Screen().ExpectTexts({"Str Light", "already exist.", "Replace it?"});
    Button(answer);
    WalkTo(300, 2);
    Button("Done");
    EXPECT_THAT(light().vertices, ElementsAre(place)) << answer;
  }
}

TEST_F(FieldDayTest, ARoadThatIsDoneRightAfterResumeEndsThere) {
  WriteSettings(setting::LogIntervalTime, 20);
  WalkTo(0, 0);
  NewJob();
  for (const bool standing : {false, true}) {
    for (const int seconds : {0, 3}) {
      SCOPED_TRACE(testing::Message() << seconds << (standing ? " s standing" : " s walking"));
      Row("Road");
      for (int north = 0; north < 25; ++north) WalkTo(north, 0);
      Option("Pause Road");
      if (standing) SetStationarySince(static_cast<int>(GetGpsTime().seconds));
      Option("Resume Road");
      for (int second = 1; second <= seconds; ++second) WalkTo(24 + (standing ? 0 : second), 0);
      Button("Done");
      ASSERT_TRUE(Screen().Shows("New Feature"));
      SetStationarySince(std::nullopt);

      const OfficeFeature road = InTheOffice().back();
      EXPECT_THAT(road.vertices.back(), VertexAt(24 + (standing ? 0 : seconds), 0));
      EXPECT_EQ(road.vertices.size(), road.fixes.size());
      EXPECT_EQ(road.fixes.back().x, GetCurrentFix()->ecef.x);
    }
  }
}

TEST_F(FieldDayTest, AnOffsetThatIsEnteredAfterLoggingIsStored) {
  WalkTo(0, 0);
  NewJob();
  Row("Road");
  WalkTo(10, 0);
  Option("Pause Road");
  Option("Offset");
  Screen().Press({Key::Down});
  FillIn({"003000"});
  Button("OK");
  Button("Done");
  LogStreetLight();
  Screen().Press(Key::NextPage);
  PointAt(0, -30);
  Screen().Press(Key::Enter);
  Button("Edit");
  Menu("Offset");
  FillIn({"0900", "004000"});
  Button("OK");
  Button("Done");
  Screen().Press(Key::Enter);
  Button("Edit");
  Menu("Offset");
  FillIn({"", "0"});
  Button("OK");
  Button("Done");
  Menu("Close Job");

  const std::vector<OfficeFeature> features = InTheOffice();
  EXPECT_THAT(features[0].offsets, ElementsAre(ElementsAre(-1, 3, 0)));
  EXPECT_THAT(features[1].offsets,
              ElementsAre(ElementsAre(45.5, 2.5, -1.25), ElementsAre(90, 4, 0), ElementsAre(0, 0, 0)));
}

TEST_F(FieldDayTest, AFeatureWhoseCardIsOutIsNotShownWithOtherValues) {
  Exit();
  InsertCard();
  WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
  StartAtPage(PageId::Map);
  PickALoggedStreetLight();
  Screen().ExpectTexts({"# of bulbs 3"});
  RemoveCard();
  Button("Edit");
  Screen().ExpectTexts({"Cannot", "JOB1.QPJ"});
  Screen().Press(Key::Enter);
  Screen().ExpectTexts({"# of bulbs 3"});
  Screen().Press({Key::Escape, Key::Enter});
  Screen().ExpectTexts({"Cannot", "JOB1.QPJ"});
  EXPECT_FALSE(Screen().Shows("# of bulbs")) << "another card may have another job of that name";
}

TEST_F(FieldDayTest, AFeatureWhoseCardComesBackWriteProtectedIsShownAndNotEdited) {
  ObeyPermissionsIn([this] {
    Exit();
    InsertCard();
    WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
    StartAtPage(PageId::Map);
    PickALoggedStreetLight();
    Screen().Press(Key::Escape);
    RemoveCard();
    InsertCard();
    const std::filesystem::path job = PathOf("JOB1.QPJ", Volume::Card);
    permissions(job, std::filesystem::perms(0444));
    permissions(job.parent_path(), std::filesystem::perms(0555));
    for (int visit = 0; visit < 2; ++visit) {
      Screen().Press(Key::Enter);
      Screen().ExpectTexts({"# of bulbs 3", "12 High St"});
      Button("Edit");
      Screen().ExpectTexts({"Cannot", "update", "JOB1.QPJ", "write-protected"});
      Screen().Press({Key::Enter, Key::Escape});
    }
    permissions(job.parent_path(), std::filesystem::perms(0755));
    permissions(job, std::filesystem::perms(0644));
    Screen().Press(Key::Enter);
    Button("Edit");
    Row("# of bulbs 3");
    TypeAndEnter("4");
    Button("Done");
    EXPECT_THAT(ReadJobInTheOffice(job).at(0).values, ElementsAre("2", "4", "12 High St"));
  });
}

TEST_F(FieldDayTest, TheLoggingIntervalOutlivesAKill) {
  WalkTo(0, 0);
  NewJob();
  Menu("Logging Interval");
  Row("By Distance");
  Row("20 Meters");
  Kill();
  StartAtPage(PageId::Map);
  EXPECT_EQ(ReadSettings(setting::LogIntervalKind), LogIntervalKind::Distance);
  EXPECT_EQ(ReadSettings(setting::LogIntervalDistance), 20);
}

TEST_F(FieldDayTest, AnEditThatIsKilledLeavesTheFeatureWhole) {
  PickALoggedStreetLight();
  Button("Edit");
  Row("# of bulbs 3");
  TypeAndEnter("4");

  const std::vector<OfficeFeature> features = KillAndLogOneMore();
  ASSERT_THAT(features, SizeIs(2));
  EXPECT_FALSE(features[0].updated);
  EXPECT_THAT(features[0].values, ElementsAre("2", "3", "12 High St"));
  EXPECT_THAT(features[0].vertices, ElementsAre(VertexAt(0, -30)));
}

TEST_F(FieldDayTest, AGridPointThatIsBeingLoggedAtAKillStaysInItsPlace) {
  WalkTo(0, 0);
  NewJob();
  PlanAGrid();
  WalkTo(1, 1);

  const std::vector<OfficeFeature> features = KillAndLogOneMore();
  ASSERT_THAT(features, SizeIs(5));
  EXPECT_FALSE(features[0].updated) << "it is still to be visited";
  EXPECT_THAT(features[0].values, ElementsAre("0"));
  EXPECT_THAT(features[0].vertices, ElementsAre(VertexAt(0, 0)));
}

TEST_F(FieldDayTest, AJobThatATransferHasPaddedIsLoggedInto) {
  PickALoggedStreetLight();
  Exit();
  std::ofstream(PathOf("JOB1.QPJ"), std::ios::app) << std::string(100, '\x1A');
  EXPECT_THAT(KillAndLogOneMore(), SizeIs(2));
}

TEST_F(FieldDayTest, AFirstFeatureThatIsKilledStillLeavesRoomForAGrid) {
  WalkTo(0, 0);
  NewJob();
  Row("Road");
  WalkTo(0, 10);
  Kill();
  StartAtPage(PageId::Map);
  WalkTo(0, 0);
  OpenJob();
  PlanAGrid();
  WalkTo(1, 1);
  Button("Done");
  Button("No");
  StartAtPage(PageId::Map);
  OpenJob();
  EXPECT_TRUE(Screen().Front<MapPage>()) << "where a grid is worked through";
  ASSERT_THAT(InTheOffice(), SizeIs(5));
  EXPECT_THAT(InTheOffice()[1].vertices, ElementsAre(VertexAt(1, 1)));
}

TEST_F(FieldDayTest, AGridIsWalkedPointByPoint) {
  Menu("Setup");
  Screen().Choose("Alarms");
  Screen().Choose("Arrival");
  Screen().Press({Key::Home, Key::Down, Key::Enter, Key::Escape});
  ASSERT_EQ(ReadSettings(setting::ArrivalDistance), 10);
  Screen().Advance(std::chrono::seconds(16));
  WalkTo(0, 0);
  NewJob();
  PlanAGrid();

  const std::pair<int, int> walk[] = {{0, 0}, {0, 40}, {40, 40}, {40, 0}};
  for (int point = 0; point < 4; ++point) {
    SCOPED_TRACE(point);
    const auto [north, east] = walk[point];
    if (point > 0) {
      Button("Yes");
      EXPECT_LT(ComputeDistanceBearing(GetWaypoint(GetTargetWaypoint().value())->position, At(north, east)).length, 1);
      WalkTo(north - 20, east);
      WalkTo(north - 2, east);
      Screen().Refresh(kUntilRead);
      Screen().ExpectTexts({"Soil dpth?"});
      Button("Yes");
      Screen().Press({Key::Down, Key::Enter});  // From the attribute on to "Log".
    }
    WalkTo(north + 3, east);
    Row("Depth 0");
    TypeAndEnter(std::to_string(10 + point));
    Button("Done");
  }
  EXPECT_TRUE(Screen().Front<MapPage>());
  EXPECT_FALSE(GetTargetWaypoint());
  Screen().Refresh();
  Screen().ExpectTidy("job-grid-on-map");
  Menu("Close Job");

  const std::vector<OfficeFeature> points = InTheOffice();
  ASSERT_THAT(points, SizeIs(4));
  for (int step = 0; const int number : {0, 1, 3, 2}) {
    EXPECT_TRUE(points[number].updated);
    EXPECT_THAT(points[number].values, ElementsAre(std::to_string(10 + step)));
    EXPECT_THAT(points[number].vertices, ElementsAre(VertexAt(walk[step].first + 3, walk[step].second)));
    ++step;
  }
}

TEST_F(FieldDayTest, TheRestOfAGridIsWalkedWithoutItsCard) {
  const auto dismissAlarm = [this] {
    Screen().Refresh(kUntilRead);
    Screen().ExpectTexts({"No SD card"});
    Screen().Press(Key::Enter);
  };
  for (const bool isPulledWhileLogging : {true, false}) {
    SCOPED_TRACE(isPulledWhileLogging);
    Exit();
    InsertCard();
    WithStoredData([] {
      WriteSettings(setting::DataVolume, DataVolume::Card);
      WriteSettings(setting::ArrivalPreset, 1);
      WriteSettings(setting::ArrivalDistance, 10);
    });
    StartAtPage(PageId::Map);
    Screen().Advance(std::chrono::seconds(16));
    WalkTo(0, 0);
    NewJob();
    PlanAGrid();
    WalkTo(3, 0);
    if (isPulledWhileLogging) {
      RemoveCard();
      dismissAlarm();
    }
    Button("Done");
    Button("Yes");
    if (!isPulledWhileLogging) RemoveCard();
    WalkTo(0, 20);
    WalkTo(0, 38);
    Screen().Refresh(kUntilRead);
    Screen().ExpectTexts({"Soil dpth?"});
    Button("Yes");
    if (!isPulledWhileLogging) dismissAlarm();
    Button("Log");
    WalkTo(3, 40);
    Button("Done");
    Button("No");
    const std::vector<OfficeFeature> points = ReadJobInTheOffice(PathOf(Job().file.name));
    ASSERT_EQ(points.size(), isPulledWhileLogging ? 4u : 3u);
    const OfficeFeature& visited = points[isPulledWhileLogging ? 1 : 0];
    EXPECT_TRUE(visited.updated);
    EXPECT_THAT(visited.vertices, ElementsAre(VertexAt(3, 40)));
    EXPECT_FALSE(points.back().updated);
    EXPECT_THAT(points.back().vertices, ElementsAre(VertexAt(40, 40)));
  }
}

TEST_F(FieldDayTest, ValuesThatCannotBeReadAreRepeatedLater) {
  const auto refuse = [this](const std::function<void()>& repeat) {
    const BadSectors broken("JOB1.QPJ");
    repeat();
    Screen().ExpectTexts({"Cannot", "JOB1.QPJ"});
    Screen().ExpectTidy("unreadable-values");
    Screen().Press(Key::Enter);
  };
  WalkTo(0, 0);
  NewJob();
  LogStreetLight();
  refuse([this] { Menu("Repeat Feature"); });
  Row("Str Light");
  WalkTo(5, 5);
  refuse([this] { Option("Repeat Attributes"); });
  Option("Repeat Attributes");
  Button("Done");
  for (const OfficeFeature& light : InTheOffice()) EXPECT_EQ(light.values.at(2), "12 High St");
}

TEST_F(FieldDayTest, WithoutItsCardNoPointOfAGridIsRepeatedForAFeatureThere) {
  Exit();
  InsertCard();
  WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
  StartAtPage(PageId::Map);
  WalkTo(0, 0);
  NewJob();
  PlanAGrid();
  WalkTo(3, 0);
  Button("Done");
  Button("No");
  Menu("New Feature");
  LogStreetLight();
  RemoveCard();
  Menu("Repeat Feature");
  Screen().ExpectTexts({"New Feature", "Str Light"});
}

TEST_F(FieldDayTest, AGoToThatWasReplacedNoLongerLeadsToItsFeature) {
  PickALoggedStreetLight();
  Button("Goto");
  EXPECT_EQ(TheShell().Queries().goToFeatureType(), "Str Light");
  GoToWaypoint(AddTestWaypoint("HOME", At(500, 0)));
  EXPECT_EQ(TheShell().Queries().goToFeatureType(), std::nullopt);
}

TEST_F(FieldDayTest, TheLayerPageListsTheTypesOfTheJobThatIsOpenAlsoWhenTheOneBeforeHasEndedOverIt) {
  const struct {
    std::string_view job;
    std::function<void()> end;
    std::vector<std::string> types;
  } cases[] = {
      {"closed",
       [this] {
         Menu("Close Job");
         Button("Yes");
       },
       {}},
      {"replaced",
       [this] {
         Menu("New Job");
         Button("Yes");
         Screen().Press(Key::Enter);
         for (const char* row : {"GENERIC.QPF", "Real-time"}) Screen().Choose(row);
         Screen().Press(Key::NextPage);
       },
       {"Point", "Line", "Area", "Grid"}},
      {"full",
       [this] {
         Button("Log");
         Button("Yes");
         FillVolume(Volume::Internal);
         WalkTo(2, -30);
         Screen().Refresh();
         AcknowledgeAlarms();
         Button("Done");
         while (Screen().Shows("update file")) Screen().Press(Key::Enter);
       },
       {}},
  };
  for (const auto& [job, end, types] : cases) {
    SCOPED_TRACE(job);
    StartAtPage(PageId::Map);
    GoToALoggedStreetLight();
    Menu("Setup");
    for (const char* row : {"Map Setup", "Layer"}) Screen().Choose(row);
    WalkTo(2, -30);
    Screen().Refresh(kUntilRead);
    Button("Yes");
    end();
    std::vector<std::string> rows{"Waypoints", "Track Lines", "Topo Lines", "Depart-Dest Line", "Pos-Dest Line"};
    rows.insert(rows.end(), types.begin(), types.end());
    EXPECT_EQ(Screen().ListRows(), rows);
  }
}

TEST_F(FieldDayTest, TheLayerPageStaysWhereItWasScrolledToBehindAMessage) {
  Exit();
  InstallBuiltMap(ContainerSlot::Detail);
  StartAtPage(PageId::Map);
  Menu("Setup");
  for (const char* row : {"Map Setup", "Layer"}) Screen().Choose(row);
  Screen().Swipe({{100, 280}, {100, 60}});
  const std::vector<std::string> scrolled = Screen().Texts();
  EXPECT_THAT(scrolled, Not(Contains("Waypoints")));
  Screen().Do([] { ShowBriefInfo(TextId::NoSdCard); });
  Screen().Press(Key::Enter);
  EXPECT_EQ(Screen().Texts(), scrolled);
}

TEST_F(FieldDayTest, WhatIsTypedOnArrivingAnswersNoQuestionAndClosesNoScreen) {
  LogARoadOnTheWayToAStreetLight();
  Row("Name Unknown");
  Screen().Type("Ma");
  WalkTo(2, -30);
  Screen().Advance(std::chrono::seconds(3));  // Until then, the user goes on typing.
  Screen().Refresh(kUntilRead);
  Screen().Type("int");     // "n" and "t" are function keys elsewhere.
  Screen().Tap({37, 221});  // The "2" of the input panel, until then
  Screen().ExpectTidy("arrival-while-typing");
  Screen().ExpectTexts({"Str Light?"});
  Screen().Press(Key::Enter);
  TypeAndEnter("in St");
  Screen().ExpectTexts({"Road", "Name Main St", "Logging..."});
}

TEST_F(FieldDayTest, ArrivingAtAFeatureEndsTheOneBeingLoggedOnlyWithConsent) {
  LogARoadOnTheWayToAStreetLight();
  WalkTo(60, -30);
  WalkTo(2, -30);
  Screen().Refresh(kUntilRead);
  Screen().ExpectTexts({"Str Light?"});
  Screen().Press(Key::Enter);
  Screen().ExpectTidy("arrival-while-logging");
  Screen().ExpectTexts({"Close", "Road?"});
  Screen().Press(Key::Enter);
  WalkTo(-40, -30);
  Menu("Close Job");
  Button("Yes");
  EXPECT_THAT(InTheOffice().at(1).length, DoubleNear(100, 0.1));
}

TEST_F(FieldDayTest, TheEndOfTheJobEndsTheFeatureBeingLoggedOnlyWithConsent) {
  WalkTo(0, 0);
  NewJob();
  Row("Road");
  WalkTo(10, 0);
  for (const char* const line : {"New Job", "Open Job", "Close Job"}) {
    Screen().Press(Key::NextPage);
    Menu(line);
    Screen().ExpectTexts({"Close", "Road?"});
    Screen().Press(Key::Enter);
  }
  WalkTo(60, 0);
  Menu("Close Job");
  Button("Yes");
  EXPECT_THAT(InTheOffice().at(0).length, DoubleNear(50, 0.1));
}

TEST_F(FieldDayTest, AClosedWindowEndsTheFeatureBeingLoggedOnlyWithConsent) {
  WalkTo(0, 0);
  NewJob();
  Row("Road");
  WalkTo(10, 0);
  Row("Name Unknown");
  Screen().Type("Main");
  for (int i = 0; i < 2; ++i) Screen().CloseWindow();
  Screen().ExpectTidy("close-window-while-typing");
  Screen().ExpectTexts({"Logging", "Close Road?"});
  Screen().Press(Key::Enter);
  TypeAndEnter(" St");
  WalkTo(60, 0);
  Screen().ExpectTexts({"Name Main St", "Logging..."});
  Screen().CloseWindow();
  Button("Yes");
  EXPECT_EQ(Exit(), Application::Outcome::Ended);
  EXPECT_THAT(InTheOffice().at(0).length, DoubleNear(50, 0.1));
}

TEST_F(FieldDayTest, NoOtherFeatureIsOpenedOnTheMapWhileOneIsLogged) {
  WalkTo(0, 0);
  NewJob();
  LogStreetLight();
  Row("Road");
  Screen().Press(Key::NextPage);
  PointAt(0, -30);
  Screen().Press(Key::Enter);
  EXPECT_TRUE(Screen().Front<MapPage>());
}

TEST_F(FieldDayTest, NothingIsLoggedWithoutAPosition) {
  NewJob();
  Row("Road");
  Screen().ExpectTexts({"Position fix"});
  Screen().Press(Key::Enter);
  WalkTo(0, 0);
  Row("Str Light");
  Button("Done");
  Screen().ExpectTexts({"Position fix"});
  Screen().Press({Key::Enter, Key::Escape});
  EXPECT_TRUE(Screen().Front<FeatureLoggingScreen>());

  Screen().Press(Key::NextPage);
  WalkTo(0, 10);
  WalkTo(0, 20);
  Menu("Current Job");
  Screen().ExpectTexts({"Time on Point: 00:00:02"});
}

TEST_F(FieldDayTest, AFullDiskIsReportedAndEndsTheJob) {
  WalkTo(0, 0);
  NewJob();
  LogPark();
  Row("Road");
  WalkTo(0, 10);
  FillVolume(Volume::Internal);
  WalkTo(0, 20);
  Screen().Refresh();
  Screen().ExpectTexts({"Out of data"});
  AcknowledgeAlarms();
  Button("Done");
  Screen().ExpectTexts({"update file", "JOB1.QPJ"});
  while (Screen().Shows("update file")) Screen().Press(Key::Enter);
  EXPECT_FALSE(JobStore::Instance().IsJobOpen());
  EXPECT_THAT(InTheOffice().front().vertices, SizeIs(5));
}

TEST_F(FieldDayTest, TheAboutScreenHasTheFreeShareOfTheStorageInUse) {
  InsertCard();
  WriteSettings(setting::DataVolume, DataVolume::Card);
  WriteText(PathOf("JOB9.QPJ", Volume::Card), std::string(3000, 'x'));
  FillVolume(Volume::Card, 1000);
  Menu("About...");
  Screen().ExpectTexts({"Data & Maps", "25%"});
}

TEST_F(FieldDayTest, JobNamesAreChecked) {
  WriteText(PathOf("job1.qpj"), "no job");
  Menu("New Job");
  EXPECT_EQ(Screen().FocusedText(), "JOB2");
  for (const auto& [name, refusal] : {std::pair{"A_B", "file name."}, {"JOB1_", "already exists."}}) {
    Screen().Press(Key::Backspace, 8);
    TypeAndEnter(name);
    Screen().ExpectTexts({refusal});
    Screen().Press(Key::Enter);
  }
  Screen().Press(Key::Escape, 2);
  Menu("Open Job");
  Screen().Choose("job1.qpj");
  Screen().ExpectTexts({"open file", "job1.qpj"});
  EXPECT_EQ(ReadText(PathOf("job1.qpj")), "no job");
}

TEST_F(FieldDayTest, APostProcessingJobRecordsRawDataThatCannotBeDeletedMeanwhile) {
  WalkTo(0, 0);
  NewJob("Post-processing");
  const std::string rawFile = TheRawDataRecorder().FileName().value();
  Menu("File Manager");
  Screen().Press({Key::Right, Key::Enter});
  Button("Yes");
  Screen().ExpectTexts({"delete file"});
  Screen().Press(Key::Enter);
  EXPECT_THAT(Screen().ListRows(), testing::UnorderedElementsAre("+JOB1.QPJ", "+" + rawFile));
  Screen().Press(Key::Escape);
  Button("Done");
  Button("Yes");
  EXPECT_FALSE(TheRawDataRecorder().IsRecording());
}

TEST_F(FieldDayTest, ClosingAJobLeavesTheRawDataToASurveyOrABaseStation) {
  NewJob("Post-processing");
  TheSurveyState().sessionOpen = true;
  CloseOpenJob();
  TheSurveyState().sessionOpen = false;
  EXPECT_TRUE(TheRawDataRecorder().IsRecording());

  ASSERT_EQ(JobStore::Instance().OpenJob("JOB1.QPJ"), JobOutcome::Opened);
  TheBaseOutput().StartBaseCorrectionOutput();
  CloseOpenJob();
  TheBaseOutput().StopBaseCorrectionOutput();
  EXPECT_TRUE(TheRawDataRecorder().IsRecording());
}

TEST_F(FieldDayTest, AJobWithAMapOfItsNameOpensWithItAndItsWaypoints) {
  NewJob();
  WriteText(PathOf("JOB1.QPW"), "$PQVWWPL,4912.000,N,00954.000,E,0000100,M,GATE,,a\r\n");
  InstallMapBesideTheOneInUse("job1.imi");
  StartAtPage(PageId::Map);
  FillVolume(Volume::Internal);
  OpenJob();
  Screen().ExpectTexts({"Could Not", "be Saved"});
  Screen().Press(Key::Enter);
  EXPECT_TRUE(JobStore::Instance().IsJobOpen()) << "on the present map";
  FillVolume(Volume::Internal, 1'000'000);
  Screen().Press(Key::NextPage);
  OpenJob();
  EXPECT_EQ(Exit(), Application::Outcome::Restart);

  Start();
  ASSERT_TRUE(JobStore::Instance().IsJobOpen());
  EXPECT_EQ(Job().Name(), "JOB1");
  EXPECT_EQ(CountUserWaypoints(), 1);

  Screen().Press(Key::NextPage);
  OpenJob();
  ASSERT_TRUE(IsRunning()) << "with its map, which is in use now";
  EXPECT_TRUE(JobStore::Instance().IsJobOpen());
  Start();
  EXPECT_FALSE(JobStore::Instance().IsJobOpen());
}

TEST_F(FieldDayTest, AJobWhoseMapIsDamagedRestartsTheProgramOnlyWhileItsMapIsNew) {
  const Members withoutIcons = {TextMember("add_maps.cfg", "1 job1.ini")};
  Members withoutLayers = withoutIcons;
  withoutLayers.push_back({"bmp4bit.ics", Bytes(36)});
  NewJob();
  InstallMapBesideTheOneInUse("sound.imi");
  StartAtPage(PageId::Map);
  for (const Members& damaged : {withoutIcons, withoutLayers}) {
    WriteContainer("job1.imi", damaged);
    Screen().Refresh();
    OpenJob();
    ASSERT_EQ(Exit(), Application::Outcome::Restart);
    Start().Refresh(2);
    Screen().ExpectTexts({"Cannot", "open file", "job1.imi"});
    Screen().Press(Key::Enter);
    OpenJob();
    ASSERT_TRUE(IsRunning());
    EXPECT_TRUE(JobStore::Instance().IsJobOpen());
    Screen().Press(Key::NextPage);
  }

  const auto written = last_write_time(PathOf("job1.imi"));
  Menu("File Manager");
  Screen().Choose("+job1.imi");
  Screen().Press({Key::Left, Key::Enter});
  Button("Yes");
  EXPECT_FALSE(exists(PathOf("job1.imi")));
  Screen().Press(Key::Escape);
  Screen().Refresh();
  std::filesystem::rename(PathOf("sound.imi"), PathOf("job1.imi"));
  last_write_time(PathOf("job1.imi"), written);  // As of a second copy of the same map
  OpenJob();
  EXPECT_EQ(Exit(), Application::Outcome::Restart);
}

TEST_F(FieldDayTest, AJobThatCannotBeReadIsNamedAlsoAfterTheRestartForItsMap) {
  WriteText(PathOf("JOB1.QPJ"), "no job");
  InstallMapBesideTheOneInUse("job1.imi");
  StartAtPage(PageId::Map);
  OpenJob();
  EXPECT_EQ(Exit(), Application::Outcome::Restart);
  Start();
  Screen().ExpectTexts({"Cannot", "open file", "JOB1.QPJ"});
}

TEST_F(FieldDayTest, ALibraryWithAMapOfItsNameIsAskedForItsModeAndStaysClosedAfterAKill) {
  ASSERT_TRUE(CreateBuiltInLibraries());
  std::filesystem::rename(PathOf("TUTORIAL.QPF"), PathOf("PARK.QPJ"));
  InstallMapBesideTheOneInUse("park.imi");
  StartAtPage(PageId::Map);
  Screen().Press(Key::Menu);
  Screen().Choose("Open Job");
  Screen().Choose("PARK.QPJ");
  EXPECT_EQ(Exit(), Application::Outcome::Restart);

  Start();
  Screen().Choose("Post-processing");
  EXPECT_EQ(Job().container.mode, JobMode::PostProcessing);
  CloseOpenJob();
  Kill();
  Start();
  EXPECT_FALSE(JobStore::Instance().IsJobOpen());
}

}  // namespace
}  // namespace plotvista::test
