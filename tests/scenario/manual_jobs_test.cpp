// docs/jobs.md

#include "tests/scenario/manual.h"
#include "tests/support/jobs/office_job_reader.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

void ChooseOption(TestScreen& screen, std::string_view option) {
  screen.TapText("Options");
  screen.Choose(option);
}

/// The fields of a form, from the one that has the focus.
void FillIn(TestScreen& screen, std::initializer_list<std::string_view> values) {
  for (const std::string_view value : values) {
    screen.Press(Key::Enter);
    screen.Type(value);
    screen.Press({Key::Enter, Key::Down});
  }
}

TEST_F(Manual, StreetLightsAreLoggedAlongTheirRoad) {
  StartInTown();
  NewJob("Real-time");
  Choose({"Road"});
  Enter("Name Unknown", {"Church Lane"});
  WalkTo(80, 0);
  ChooseOption(Screen(), "Nest Feature");
  Choose({"Str Light", "Condition", "Needs paint"});
  RunFor(3s);
  Screen().ExpectTidy("street-light");
  Screen().TapText("Done");
  WalkTo(130, 0);
  OpenFromMenu("Repeat Feature");
  RunFor(3s);
  Screen().TapText("Done");
  WalkTo(180, 0);
  RunFor(5s);
  Screen().TapText("Done");
  Screen().Press(Key::NextPage);
  Screen().ExpectTidy("road-with-lights");

  const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 3u);
  EXPECT_NEAR(features[0].length, 180, 1);
  EXPECT_EQ(features[2].values, features[1].values);
}

TEST_F(Manual, ASmallAreaKeepsTheCornersWhosePointsAreDone) {
  constexpr double kSide = 15;
  StartInTown();
  NewJob("Real-time");
  Choose({"Park"});
  ChooseOption(Screen(), "Nest Feature");
  Choose({"Str Light"});
  for (const auto& [north, east] : {std::pair(0.0, kSide), {kSide, kSide}, {kSide, 0.0}}) {
    RunFor(3s);
    Screen().TapText("Done");
    RunFor(5s);
    WalkTo(north, east);
    OpenFromMenu("Repeat Feature");
  }
  RunFor(3s);
  Screen().TapText("Done");
  RunFor(5s);
  Screen().TapText("Done");
  const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 5u);
  EXPECT_NEAR(std::abs(features[0].area), kSide * kSide, 3);
}

TEST_F(Manual, AnOffsetLeadsFromTheUnitToATree) {
  StartInTown();
  OpenFromMenu("New Job");
  Screen().Press(Key::Enter);
  Choose({"GENERIC.QPF", "Real-time", "Point"});
  Enter("Comment", {"Oak"});
  OpenFromMenu("Offset");
  FillIn(Screen(), {"90", "3.5"});
  Screen().ExpectTidy("offset");
  Screen().TapText("OK");
  RunFor(3s);
  Screen().TapText("Done");
  const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 1u);
  EXPECT_EQ(features[0].values, std::vector<std::string>{"Oak"});
  ASSERT_EQ(features[0].offsets.size(), 1u);
  EXPECT_EQ(features[0].offsets[0][0], 90);
  EXPECT_NEAR(features[0].offsets[0][1], 3.5, 1e-6);
}

TEST_F(Manual, AGridIsWalkedFromPointToPoint) {
  StartInTown();
  OpenFromMenu("Setup");
  Choose({"Alarms", "Arrival", "10m"});
  Screen().Press(Key::Escape);
  NewJob("Real-time");
  Choose({"Soil dpth"});
  FillIn(Screen(), {"20", "3", "2", "0"});
  Screen().ExpectTidy("grid-setup");
  Screen().TapText("OK");
  Enter("Depth 0", {"12"});
  RunFor(3s);
  Screen().TapText("Done");
  Screen().Press(Key::Enter);
  WalkTo(0, 20);
  Screen().ExpectTexts({"You've arrived. Update Soil dpth?", "0m"});
  Screen().ExpectTidy("grid-arrival");
  Screen().Press(Key::Enter);
  Screen().TapText("Log");
  Screen().Press(Key::Up, 2);
  Enter("Depth 0", {"14"});
  RunFor(3s);
  Screen().TapText("Done");
  Screen().ExpectTexts({"Go to next grid point?"});
  const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 6u);
  EXPECT_FALSE(features[1].fixes.empty());
}

TEST_F(Manual, AStoredFeatureIsCorrectedOnTheMap) {
  StartInTown();
  NewJob("Real-time");
  Choose({"Str Light", "Condition", "Good"});
  RunFor(3s);
  Screen().TapText("Done");
  Screen().Press({Key::NextPage, Key::Left, Key::Enter});
  Screen().ExpectTidy("stored-feature");
  Screen().TapText("Edit");
  Choose({"Condition Good", "Needs repair"});
  Screen().TapText("Done");
  const std::vector<OfficeFeature> features = ReadJobInTheOffice(PathOf("JOB1.QPJ"));
  ASSERT_EQ(features.size(), 1u);
  EXPECT_EQ(features[0].values[0], "1");
}

}  // namespace
}  // namespace plotvista::test
