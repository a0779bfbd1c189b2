#include "navscreens/pages/position_pages.h"

#include "shell/screens/message_boxes.h"
#include "surveydata/antenna.h"
#include "tests/navscreens/pages/page_fixture.h"

namespace plotvista::test {
namespace {

using engine::SolutionIndicator;

TEST_F(NavigationPages, PositionIsThatOfTheMarkInEachSystem) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::Deg5);
  WriteSettings(setting::SecondaryCoordFormat, CoordinateFormat::Utm);
  WriteSettings(setting::AntennaHeightType, AntennaHeightType::Vertical);
  SelectAntenna({.phaseCenterOffset = 0.25});
  Open(PageId::Position);
  screen.ExpectTexts({"Search"});

  DeliverFix(home);
  screen.Refresh();
  screen.ExpectTexts({"43.73500", "7.42000", "100.000m"});
  SetExternalAntennaConnected(true);
  screen.Refresh();
  screen.ExpectTexts({"99.750m"});
  SetExternalAntennaConnected(false);
  WriteSettings(setting::AntennaHeight, 2.0);
  screen.Press(Key::Left);
  screen.ExpectTexts({"43.73500", "97.750m", "WGS84  Lat/Lon", "NAD27  UTM"});
  EXPECT_FALSE(screen.Shows("372761.7"));
  WriteSettings(setting::SecondaryDatum, ReadSettings(setting::PrimaryDatum));
  screen.Refresh();
  screen.ExpectTexts({"372761.7", "4843653.5", "WGS84  UTM"});  // As GeoConvert has it
}

TEST_F(NavigationPages, WhatAMessageLeavesInSightIsUpToDate) {
  WriteSettings(setting::PrimaryLatLonStyle, LatLonFormat::Deg5);
  for (const PageId page : {PageId::Position, PageId::SecondaryPosition}) {
    Open(page);
    DeliverFix(home);
    screen.Refresh();
    screen.Do([] { ShowMessage("Careful", TextId::Warning); });
    screen.ExpectTexts({"43.73500"});
    DeliverFix(Degrees(43.8, 7.42));
    screen.Refresh();
    screen.ExpectTexts({"43.80000"});
    EXPECT_EQ(screen.FocusedText(), "OK");
    screen.Press(Key::Enter);
  }
}

TEST_F(NavigationPages, StatusLineNamesWhatMattersMost) {
  const auto expectStatus = [&](std::initializer_list<std::string_view> shown) {
    screen.Refresh();
    screen.ExpectTexts(shown);
  };
  Open(PageId::Position);
  FixRecord fix = MakeFix(home);
  DeliverFix(fix);
  expectStatus({"EPE"});
  fix.sbas = true;
  DeliverFix(fix);
  expectStatus({"SBAS"});

  engine::SolutionRecord solution;
  solution.tow = kNoon.seconds;
  solution.posSolIndicator = SolutionIndicator::RtkFixed;
  solution.posRmsH = 0.0123;
  solution.posRmsV = 0.456;
  SolutionIntake::Instance().Accept(solution);
  fix.sbas = false;
  fix.differential = true;
  DeliverFix(fix);
  expectStatus({"DGPS"});
  EXPECT_FALSE(screen.Shows("HRMS"));
  SetStationarySince(static_cast<int>(GetGpsTime().seconds) - 600);
  expectStatus({"DGPS Avg", "00:10:0"});
  SetStationarySince(static_cast<int>(GetGpsTime().seconds) + 60);
  expectStatus({"DGPS"});
  EXPECT_FALSE(screen.Shows("DGPS Avg") || GetStationarySince()) << "the receiver's clock was set back";

  SetStatus(Status::SurveyModeFlag);
  expectStatus({"Fixed", "HRMS: 0.01m", "VRMS: 0.46m", "SV: 8"});
  solution.posSolIndicator = SolutionIndicator::RtkFloat;
  SolutionIntake::Instance().Accept(solution);
  DeliverFix(fix);
  expectStatus({"Float"});
  ClearStatus(Status::PositionAvailable);
  screen.Refresh();
  EXPECT_FALSE(screen.Shows("Float") || screen.Shows("0.01m") || screen.Shows("SV: 8"));
  SetStatus({Status::SimulatorRunning, Status::PositionAvailable});
  expectStatus({"Simulate"});
  EXPECT_FALSE(screen.Shows("HRMS: 0.01m"));
}

TEST_F(NavigationPages, TheTwinLastChosenStaysInTheCycle) {
  Open(PageId::Position);
  screen.Press({Key::Right, Key::NextPage, Key::Escape});
  EXPECT_TRUE(screen.Front<SecondaryPositionPage>());
  screen.Press({Key::Right, Key::NextPage, Key::Escape});
  EXPECT_TRUE(screen.Front<PositionPage>());
}

TEST_F(NavigationPages, TipShowsOnceInARunUntilTurnedOff) {
  const auto visit = [&] {
    Open(PageId::Position);
    screen.Refresh();
    return screen.Shows("Don't show again");
  };
  WriteSettings(setting::ShowMapTips, true);
  ASSERT_TRUE(visit());
  screen.ExpectTidy("page-tip");
  screen.Press(Key::Escape);
  EXPECT_FALSE(visit());

  RegisterNavigationPages(shell);
  ASSERT_TRUE(visit());
  screen.TapText("Don't show again");
  RegisterNavigationPages(shell);
  EXPECT_FALSE(visit());
}

}  // namespace
}  // namespace plotvista::test
