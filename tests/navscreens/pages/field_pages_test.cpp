#include "core/fields/nav_fields.h"
#include "navscreens/pages/compass_page.h"
#include "platform/power.h"
#include "tests/navscreens/pages/page_fixture.h"

namespace plotvista::test {
namespace {

const std::pair<PageId, std::string> kPages[] = {
    {PageId::SatelliteStatus, "satellites"},
    {PageId::Compass, "compass"},
    {PageId::LargeData, "large-data"},
    {PageId::Position, "position"},
    {PageId::SecondaryPosition, "secondary"},
    {PageId::Road, "road"},
    {PageId::Data, "data"},
    {PageId::Speed, "speed"},
};

TEST_F(NavigationPages, AreTidyInEveryStateAndLanguage) {
  const auto checkAll = [&](const std::string& state) {
    for (int language = 0; language < static_cast<int>(Language::Custom); ++language) {
      texts.LoadLanguageTexts(static_cast<Language>(language));
      for (const auto& [page, name] : kPages) {
        Open(page);
        screen.ExpectTidy("page-" + state + "-" + std::to_string(language) + "-" + name);
      }
    }
  };
  checkAll("no-fix");

  FillSky();
  DeliverFix(home);
  SetStationarySince(static_cast<int>(kNoon.seconds) - 75);
  Power::Instance().Simulate({.externalPower = false, .batteryPermille = 640});
  checkAll("standing");

  SetStationarySince(std::nullopt);
  SetStatus(Status::SurveyModeFlag);
  AddTestRoute(0, {AddTestWaypoint("START", home), AddTestWaypoint("HARBOUR", Offset(home, 100, 700)),
                   AddTestWaypoint("CAPE", Offset(home, -900, 2000))});
  StartRouteNavigation(0);
  Move(Offset(home, 30, 100), 95, 14);
  checkAll("moving");
}

TEST_F(NavigationPages, EveryKindFitsTheNarrowAndTheLargeFields) {
  GoTo(Offset(home, 88'000, 88'000));
  Move(Offset(home, 2000, 0), 200, 120);
  for (int language = 0; language < static_cast<int>(Language::Custom); ++language) {
    texts.LoadLanguageTexts(static_cast<Language>(language));
    const auto choices = NavDataFieldChoices();
    for (std::size_t i = 0; i < choices.size(); ++i) {
      WriteSettings(setting::RoadPageFields[i % 4], choices[i].kind);
      WriteSettings(setting::LargeDataPageFields[i % 4], choices[i].kind);
      if (i % 4 != 3 && i + 1 < choices.size()) continue;
      for (const PageId page : {PageId::Road, PageId::LargeData}) {
        Open(page);
        EXPECT_THAT(screen.LayoutFaults(), testing::IsEmpty()) << "language " << language;
      }
    }
  }
}

TEST_F(NavigationPages, FieldsFollowTheFixAndTheTarget) {
  Open(PageId::LargeData);
  GoTo(Offset(home, 0, 2500));
  Move(home, 45);
  screen.Refresh();
  screen.ExpectTexts({"HARBOUR", "090°T", "045°T", "2.50km"});
  Move(Offset(home, 0, 1000), 180);
  screen.Refresh();
  screen.ExpectTexts({"180°T", "1.50km"});
}

TEST_F(NavigationPages, CustomizingVisitsEachFieldAndComesRound) {
  struct Case {
    PageId page;
    std::span<const Setting<NavFieldKind>> fields;
    std::vector<int> order;
  };
  const Case cases[] = {
      {PageId::Position, setting::PositionPageFields, {0, 1}},
      {PageId::Compass, setting::CompassPageFields, {0, 2, 1, 3}},
      {PageId::LargeData, setting::LargeDataPageFields, {0, 1, 2, 3}},
      {PageId::Road, setting::RoadPageFields, {0, 2, 1, 3}},
      {PageId::Data, setting::DataPageFields, {0, 3, 1, 4, 2, 5}},
      {PageId::Speed, setting::SpeedPageFields, {0, 2, 1, 3}},
  };
  const auto unusual = NavDataFieldChoices().subspan(10);  // From "Elevation" on.
  for (const auto& [page, fields, order] : cases) {
    Open(page);
    screen.Press({Key::Enter, Key::Menu});
    screen.Choose("Customize");
    for (std::size_t step = 0; step < order.size(); ++step) {
      screen.Press(Key::Enter);
      screen.Choose(Text(unusual[step].label));
      EXPECT_EQ(ReadSettings(fields[order[step]]), unusual[step].kind);
    }
    EXPECT_EQ(screen.FocusedText(), "Elevation");
    screen.Press(Key::Right);
    EXPECT_EQ(screen.FocusedText(), "Time");
    screen.ExpectTidy("page-customize");
    for (const char* text : {"Elevation", "VMG"}) screen.TapText(text);
    EXPECT_EQ(ReadSettings(fields[order[0]]), NavFieldKind::Vmg);

    screen.Press(Key::Escape);
    EXPECT_EQ(ReadSettings(setting::CurrentPage), page);
    screen.Press(Key::Escape);
    EXPECT_NE(ReadSettings(setting::CurrentPage), page);
  }
}

TEST_F(NavigationPages, TripOdometerStopsAtItsLastDigit) {
  Open(PageId::Speed);
  for (const auto& [metres, text] : {std::pair{123'456.0, "0123.46km"}, {2e7, "9999.90km"}}) {
    FixStore::Instance().trip.tripOdometer = metres;
    screen.Refresh();
    screen.ExpectTexts({text});
  }
}

TEST_F(NavigationPages, StakeoutCompassLeadsBackToTheSurvey) {
  int stakeouts = 0;
  int sessions = 0;
  double metres = 1;
  const StakeoutLinks links{[&] { ++stakeouts; }, [&] { ++sessions; }, [&] { return metres; }};
  GoTo(Offset(home, 5, 0));

  screen.Open<StakeoutCompassPage>(links, true);
  screen.Press({Key::Menu, Key::Survey});
  screen.Refresh();
  EXPECT_TRUE(screen.Front<StakeoutCompassPage>());
  EXPECT_EQ(sessions, 1);
  metres = 0.99;
  screen.Refresh(2);
  EXPECT_EQ(stakeouts, 1);

  screen.Open<StakeoutCompassPage>(links, false);
  screen.Refresh();
  EXPECT_EQ(stakeouts, 1);
  screen.Press(Key::NextPage);
  EXPECT_EQ(stakeouts, 2);
  EXPECT_TRUE(GetTargetWaypoint());

  screen.Open<StakeoutCompassPage>(links, false);
  screen.Press(Key::Escape);
  EXPECT_FALSE(GetTargetWaypoint());
  EXPECT_FALSE(screen.Front<KitWindow>());
}

}  // namespace
}  // namespace plotvista::test
