// Waypoints and what is staked out to them agree on the ground, whatever the antenna stands on.

#include <gmock/gmock.h>

#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/waypoint_store.h"
#include "survey/stakeout_screen.h"
#include "tests/scenario/fed_unit.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/receiver/office_survey_files.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr float kGround = 62;
constexpr float kPole = 1.931F;
constexpr float kAntenna = 2;  ///< Above the ground: the pole, and the antenna's own 0.069 m.

class StakeoutTest : public testing::Test, protected FedUnit {
 protected:
  StakeoutTest() {
    WithStoredData([] {
      WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
      WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
      WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime);
      WriteSettings(setting::SurveyKind, SurveyKind::Stakeout);
      WriteSettings(setting::ShowMapTips, false);
      WriteSettings(setting::TimeOnSite, 2);
      WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
      WriteSettings(setting::AntennaHeight, kPole);
      WriteSettings(setting::GpsFixAlarmOn, false);
    });
  }

  void WalkTo(double north) { StandAt({At(north, 0), kGround + antenna_}, 2s); }

  void StartSurvey() {
    Screen().Press(Key::Survey);
    Choose({"Start"});
  }

  /// Ends the survey with its only point, and reads that in the office.
  OfficeVector StoreThePoint() {
    Choose({"Store"});
    StandAt({GetCurrentFix()->position, kGround + antenna_}, 4s);
    const std::string file = TheVectorFile().FileName().value();
    Screen().Press(Key::Escape);
    AnswerYes();
    return ReadVectorFileInTheOffice(PathOf(file)).points.at(0);
  }

  float antenna_ = kAntenna;
};

struct SetUp {
  bool externalAntenna;
  float pole;
  float antenna;  ///< Above the ground.
};
class OnTheGround : public StakeoutTest, public testing::WithParamInterface<SetUp> {};

TEST_P(OnTheGround, AWaypointAFeatureAndAStakedPointAreWhereThePositionPageShowsIt) {
  WithStoredData([] { WriteSettings(setting::AntennaHeight, GetParam().pole); });
  antenna_ = GetParam().antenna;
  StartAtPage(PageId::Position);
  SetExternalAntennaConnected(GetParam().externalAntenna);
  WalkTo(0);
  Screen().Refresh();
  Screen().ExpectTexts({"62.0"});
  Screen().Press({Key::Mark, Key::Enter});
  NewJob("Real-time");
  Choose({"Str Light"});
  WalkTo(0);
  PressDone();
  OpenFromMenu("Close Job");
  const auto light = ReadJobInTheOffice(PathOf("JOB1.QPJ")).at(0);
  EXPECT_NEAR(light.offsets.empty() ? 0 : light.offsets[0].at(2), -antenna_, 1e-3);
  StartSurvey();
  Choose({"Stakeout to", "WPT001"});
  WalkTo(0);
  ASSERT_TRUE(Screen().Front<StakeoutScreen>());
  EXPECT_FALSE(Screen().Shows("2.0")) << testing::PrintToString(Screen().Texts());
  Screen().ExpectTexts({"0.000m"});
  EXPECT_THAT(StoreThePoint().description, testing::EndsWith("0.00"));
}

INSTANTIATE_TEST_SUITE_P(, OnTheGround,
                         testing::Values(SetUp{true, kPole, kAntenna}, SetUp{false, kPole, kAntenna},
                                         SetUp{false, 0, 0}));

TEST_F(StakeoutTest, WithoutTheExternalAntennaTheScreenSaysWhatTheFileStores) {
  WithStoredData([] { EXPECT_TRUE(AddWaypoint({.name = "PEG", .position = At(0, 0), .altitude = kGround + 0.25f})); });
  StartAtPage();
  SetExternalAntennaConnected(false);
  WalkTo(0);
  StartSurvey();
  Choose({"Stakeout to", "PEG"});
  WalkTo(0);
  Screen().ExpectTexts({"Fill", "0.250m"});
  EXPECT_THAT(StoreThePoint().description, testing::EndsWith("0.25"));
}

TEST_F(StakeoutTest, APlaceUnderTheMapsCursorHasNoHeightToStakeOut) {
  StartAtPage(PageId::Map);
  WalkTo(0);
  Screen().Press({Key::Up, Key::Down});
  OpenFromMenu("Goto");
  StartSurvey();
  Choose({"Stakeout to", "Map pos"});
  WalkTo(0);
  Screen().ExpectTexts({"Fill", "--"});
  Screen().ExpectTidy("stakeout-without-height");
  EXPECT_THAT(StoreThePoint().description, testing::MatchesRegex("[EW]0.00,[NS]0.00"));
}

TEST_F(StakeoutTest, TheChosenPointOfAnActiveRouteStaysTheTarget) {
  WithStoredData([] {
    std::vector<int> slots;
    for (const auto& [name, north] : {std::pair{"FIRST", 0.0}, {"SECOND", 40.0}, {"THIRD", 80.0}}) {
      slots.push_back(AddTestWaypoint(name, At(north, 0)));
    }
    AddTestRoute(0, slots);
    StartRouteNavigation(0);
  });
  StartAtPage();
  WalkTo(10);
  ASSERT_EQ(GetWaypointDisplayName(GetTargetWaypoint().value()), "SECOND");
  StartSurvey();
  Choose({"Stakeout to", "SECOND"});
  for (const double north : {30.0, 39.5, 40.5, 40.0}) WalkTo(north);
  ASSERT_TRUE(Screen().Front<StakeoutScreen>());
  EXPECT_EQ(StoreThePoint().pointName, "SECOND");
}

TEST_F(StakeoutTest, APointIsStoredForTheTargetItWasStakedOutTo) {
  WithStoredData([] {
    for (const auto& [name, north] : {std::pair{"PEG1", 0.0}, {"PEG2", 20.0}}) AddTestWaypoint(name, At(north, 0));
  });
  StartAtPage();
  WalkTo(0);
  StartSurvey();
  Choose({"Stakeout to", "PEG1"});
  WalkTo(0);
  Choose({"Store"});
  Screen().Press(Key::NextPage);
  OpenFromMenu("GOTO");
  Screen().Press(Key::Right);
  Choose({"User Waypoint", "PEG2"});
  Screen().Press(Key::Enter, 2);
  ASSERT_EQ(GetWaypointDisplayName(GetTargetWaypoint().value()), "PEG2");
  WalkTo(0);
  const std::string file = TheVectorFile().FileName().value();
  Exit();
  EXPECT_EQ(ReadVectorFileInTheOffice(PathOf(file)).points.at(0).pointName, "PEG1");
}

}  // namespace
}  // namespace plotvista::test
