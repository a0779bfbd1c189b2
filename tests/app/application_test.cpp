#include <gmock/gmock.h>
#include <sys/stat.h>

#include <thread>

#include "core/alarms/alarms.h"
#include "core/navigate/clear_memory.h"
#include "setup/language_screen.h"
#include "shell/alarms/alarm_popup.h"
#include "shell/startup/start_up_screens.h"
#include "tests/support/app/test_app.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

using Outcome = Application::Outcome;

/// Plain pages stand in for the real ones, whose behaviour is not the subject here.
class ApplicationThreads : public testing::Test, public TestApp {
 protected:
  ApplicationThreads() {
    beforeStart = [](Application&) {
      for (const PageId page : {PageId::SatelliteStatus, PageId::Map, PageId::Compass}) {
        TheShell().RegisterPage(page, [page] { TheDesktop().Add<RecordingPage>(page); });
      }
    };
  }

  bool IsSaved() const { return std::filesystem::exists(PathOf(kMemoryFileName)); }
};

TEST_F(ApplicationThreads, FirstStartLeadsThroughEveryScreenAndIsRemembered) {
  InstallBuiltMap(ContainerSlot::Base);
  TestScreen& screen = Start();
  screen.Press({Key::Escape, Key::NextPage});
  screen.Refresh(6);
  EXPECT_TRUE(screen.Front<SplashScreen>());
  screen.ExpectTidy("app-splash");
  screen.Refresh();
  screen.ExpectTexts({"Database Copyright", "Natural Earth"});
  screen.ExpectTidy("app-copyright");
  screen.Press(Key::Left, 20);
  screen.Press({Key::Right, Key::Enter, Key::Escape});
  ASSERT_TRUE(screen.Front<LanguageScreen>());
  screen.ExpectTidy("app-language");
  screen.Choose("Deutsch");
  ASSERT_TRUE(screen.Front<DisclaimerScreen>());
  screen.ExpectTidy("app-disclaimer");
  screen.Press({Key::Escape, Key::Enter});
  ASSERT_TRUE(screen.Front<NotInitializedScreen>());
  screen.ExpectTidy("app-not-initialized");
  screen.Press({Key::Escape, Key::NextPage});
  screen.ExpectTexts({"Page 1"});
  screen.Press({Key::Menu, Key::End, Key::Enter});
  EXPECT_FALSE(IsRunning());
  EXPECT_EQ(Exit(), Outcome::Ended);

  Start().Press(Key::Enter, 2);
  EXPECT_TRUE(Screen().Front<DisclaimerScreen>());
  EXPECT_EQ(Texts::Instance().CurrentLanguage(), Language::German);
  EXPECT_EQ(ReadSettings(setting::CurrentPage), PageId::Map);
  EXPECT_EQ(ReadSettings(setting::Contrast), 15);
}

TEST_F(ApplicationThreads, UntouchedDisclaimerEndsTheProgram) {
  Start().Press(Key::Enter, 2);
  ASSERT_TRUE(Screen().Front<DisclaimerScreen>());
  Screen().Refresh(10);
  EXPECT_TRUE(IsRunning());
  Screen().Refresh();
  EXPECT_FALSE(IsRunning());
  EXPECT_TRUE(IsSaved());

  // This map names no owners and the language is known, so there is nothing to accept.
  Start().Press(Key::Enter);
  EXPECT_TRUE(Screen().Front<RecordingPage>());
}

TEST_F(ApplicationThreads, WhatAsksForEnterAlsoTakesATap) {
  InstallBuiltMap(ContainerSlot::Base);
  Start().TapText("Plotvista Pro");
  Screen().TapText("Database Copyright");
  Screen().TapText("English");
  Screen().TapText("TO AGREE");
  Screen().TapText("INITIALIZE");
  Screen().ExpectTexts({"Select Region"});
}

TEST_F(ApplicationThreads, WarnsOfAMissingCard) {
  WithStoredData([] { WriteSettings(setting::DataVolume, DataVolume::Card); });
  Start().Press(Key::Enter, 3);
  Screen().ExpectTexts({"No SD card.", "to internal memory."});
  Screen().ExpectTidy("app-no-card");
  Screen().Press(Key::Enter);
  EXPECT_TRUE(Screen().Front<NotInitializedScreen>());
}

TEST_F(ApplicationThreads, NeedsABaseMap) {
  WriteText(PathOf(kDefaultBaseMapName), "not a map");
  Start().ExpectTexts({"Error", "Basemap corrupted"});
  EXPECT_EQ(Exit(), Outcome::StartFailed);

  Members withBrokenLayer = SmallestBaseMap();
  std::ranges::find(withBrokenLayer, "borders.lay", &mkmap::Member::name)->content.front() = 0;
  WriteBytes(PathOf(kDefaultBaseMapName), *mkmap::EncodeContainer(withBrokenLayer));
  Start().ExpectTexts({"Error", "Basemap corrupted"});
  EXPECT_EQ(Exit(), Outcome::StartFailed);

  std::filesystem::remove(PathOf(kDefaultBaseMapName));
  Start().ExpectTexts({"Error", "Basemap not found", "No such file"});
  Screen().ExpectTidy("app-no-base-map");
  Screen().Press(Key::Enter);
  EXPECT_FALSE(IsRunning());
  EXPECT_EQ(Exit(), Outcome::StartFailed);
  EXPECT_FALSE(IsSaved());
}

TEST_F(ApplicationThreads, NeverReplacesStoredDataThatItCannotRead) {
  ASSERT_EQ(mkfifo(PathOf(kMemoryFileName).c_str(), 0600), 0);
  testing::internal::CaptureStderr();
  Start().ExpectTexts({"Error", "Cannot", "open file", "MEMORY.DAT", "not a"});
  Screen().ExpectTidy("app-unreadable-memory");
  Screen().Press(Key::Enter);
  EXPECT_EQ(Exit(), Outcome::StartFailed);
  EXPECT_THAT(testing::internal::GetCapturedStderr(), testing::HasSubstr(PathOf(kMemoryFileName).native()));
  EXPECT_TRUE(std::filesystem::is_fifo(PathOf(kMemoryFileName)));
}

TEST_F(ApplicationThreads, NoScreenRunKeepsTheUsersSettings) {
  std::filesystem::remove(PathOf(kDefaultBaseMapName));
  WithStoredData([] {
    WriteSettings(setting::CurrentPage, PageId::Road);
    WriteSettings(setting::DetailMapName, "town.imi");
  });
  Start({.noScreenFlag = true});
  EXPECT_TRUE(HasStatus(Status::SurveyModeFlag));
  EXPECT_EQ(ReadSettings(setting::CurrentPage), PageId::SatelliteStatus);
  EXPECT_EQ(Exit(), Outcome::Ended);
  WithStoredData([] {
    EXPECT_EQ(ReadSettings(setting::CurrentPage), PageId::Road);
    EXPECT_EQ(ReadSettings(setting::DetailMapName), "town.imi");
    EXPECT_TRUE(ReadSettings(setting::StartedFlag));
  });
}

TEST_F(ApplicationThreads, AnotherThreadRestartsItThroughOpenBoxes) {
  StartAtPage(PageId::Compass).Do([] {
    if (!AskQuestion("Outer", "")) ShowError("Too late");
  });
  Screen().Do([] { ShowError("Inner"); });
  std::jthread(RestartWithoutStartUpScreens).join();
  Screen().Settle();
  EXPECT_FALSE(IsRunning());
  EXPECT_EQ(Exit(), Outcome::Restart);

  Start().ExpectTexts({"Page 2"});
  EXPECT_EQ(Exit(), Outcome::Ended);
  EXPECT_TRUE(Start().Front<SplashScreen>());

  Screen().Do([] { ClearMemoryAndRestart([] { RequestExit(ExitKind::Restart); }); });
  EXPECT_EQ(Exit(), Outcome::Restart);
  EXPECT_FALSE(IsSaved());
}

TEST_F(ApplicationThreads, AsksBeforeItExitsUnsavedAndReportsAFailedSave) {
  const std::function<void()> waysToExit[] = {
      [this] {
        Screen().Press(Key::Menu);
        Screen().Choose("Exit");
      },
      [this] { Screen().CloseWindow(); },
  };
  for (const auto& exit : waysToExit) {
    FillVolume(Volume::Internal, 1'000'000);
    TestScreen& screen = StartAtPage();
    FillVolume(Volume::Internal);
    exit();
    screen.ExpectTidy("app-exit-unsaved");
    screen.Press(Key::Enter);
    ASSERT_TRUE(IsRunning());
    exit();
    screen.Press({Key::Left, Key::Enter});
    EXPECT_FALSE(IsRunning());
    EXPECT_EQ(Exit(), Outcome::SaveFailed);
  }
}

TEST_F(ApplicationThreads, ShowsAnotherThreadsAlarmWhileFixesFlow) {
  TestScreen& screen = StartAtPage();
  const std::jthread receiver([](const std::stop_token& stop) {
    UpdateLossOfLockAlarm(true);
    for (int metres = 0; !stop.stop_requested(); std::this_thread::yield()) {
      DeliverFix(Offset(Degrees(43.7, 7.4), ++metres % 1000, 0), 1);
    }
  });
  ASSERT_TRUE(Eventually([] { return IsAlarmActive(AlarmType::AlarmLossOfLock); }));
  screen.Refresh();
  ASSERT_TRUE(screen.Front<AlarmPopup>());
  AcknowledgeAlarms();
  screen.Press(Key::NextPage);
  screen.ExpectTexts({"Page 1"});
}

TEST_F(ApplicationThreads, MonitorsAlarmsAfterFifteenSeconds) {
  WithStoredData([] { WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime); });
  StartAtPage().Refresh(21);
  EXPECT_TRUE(HasStatus(Status::SurveyModeFlag));
  EXPECT_TRUE(GetActiveAlarms().empty());
  Screen().Refresh();
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmNoAntenna));
}

TEST_F(ApplicationThreads, ShowsNoAlarmOverTheDisclaimer) {
  WithStoredData([] { WriteSettings(setting::ReceiverMode, ReceiverMode::RealTime); });
  Start().Refresh(17);
  Screen().Press(Key::Enter);  // The language
  Screen().Refresh(7);
  EXPECT_TRUE(IsAlarmActive(AlarmType::AlarmNoAntenna));
  ASSERT_TRUE(Screen().Front<DisclaimerScreen>());
  Screen().Press(Key::Enter);
  Screen().Refresh();
  Screen().ExpectTexts({"NO EXTERNAL ANTENNA"});
}

TEST_F(ApplicationThreads, EmptyBatteryShutsDownWhateverTheUserDoes) {
  TestScreen& screen = StartAtPage();
  Power::Instance().Simulate({.externalPower = false, .batteryPermille = 11});
  screen.Refresh();
  EXPECT_FALSE(screen.Front<ShutdownPopup>());
  Power::Instance().Simulate({.externalPower = false, .batteryPermille = 10});
  screen.Refresh();
  screen.ExpectTidy("app-shutdown");
  screen.Press({Key::Escape, Key::Enter, Key::Menu});
  EXPECT_TRUE(screen.Front<ShutdownPopup>());
  screen.Do([] { ShowError("In front of it"); });
  screen.Refresh(9);
  EXPECT_TRUE(IsRunning());
  screen.Refresh();
  EXPECT_FALSE(IsRunning());

  Start().Refresh();
  Screen().Press(Key::Power);
  EXPECT_FALSE(IsRunning());
}

TEST_F(ApplicationThreads, SimulatorMovesAndLeavesNoTrack) {
  StartAtPage();
  const LatLon start = GetCurrentFix()->position;
  ASSERT_TRUE(StartSimulator({.mode = SimulatorMode::User, .speed = 50, .withoutRoute = true}));
  Screen().Refresh(10);
  EXPECT_GT(GetCurrentFix()->position.latitude, Offset(start, 250, 0).latitude);
  EXPECT_GT(GetTrackExtent().count, 0);
  Exit();
  WithStoredData([] { EXPECT_EQ(GetTrackExtent().count, 0); });
}

TEST_F(ApplicationThreads, HeldKeyStopsRefreshesOnTheMapPageOnly) {
  struct Counter : KitWidget {
    Counter() : KitWidget({}) {}
    void OnRefresh() override { ++refreshes; }
    int refreshes = 0;
  };
  for (const PageId page : {PageId::Map, PageId::Compass}) {
    const auto& counter = StartAtPage(page).Front<RecordingPage>()->Add<Counter>();
    Screen().Hold(Key::Down, 3);
    Screen().Refresh(2);
    Screen().Release(Key::Down);
    Screen().Refresh();
    EXPECT_EQ(counter.refreshes, page == PageId::Map ? 1 : 3);
  }
}

TEST_F(ApplicationThreads, StartPageReturnsWhenTheLastScreenCloses) {
  StartAtPage(PageId::Compass);
  TheShell().RegisterCommand(CommandId::SurveySettings, [] { TheDesktop().Add<TitledDialog>("Survey"); });
  Screen().Press(Key::Survey);
  EXPECT_FALSE(TheDesktop().FindWindow<RecordingPage>());
  Screen().Press(Key::Escape);
  Screen().ExpectTexts({"Page 2"});
}

}  // namespace
}  // namespace plotvista::test
