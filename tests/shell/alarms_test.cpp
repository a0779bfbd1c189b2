#include "core/alarms/alarms.h"

#include <gmock/gmock.h>

#include "core/alarms/alarm_distances.h"
#include "kit/controls.h"
#include "shell/alarms/alarm_distance_list.h"
#include "shell/alarms/alarm_popup.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

/// Until then an alarm takes neither key nor tap.
constexpr auto kTimeToRead = 1500ms;

class AlarmScreens : public ScreenTest {
 protected:
  std::optional<AlarmType> Pump() {
    screen.Do(AlarmPump);
    return Shown();
  }

  std::optional<AlarmType> Shown() {
    const AlarmPopup* const popup = screen.Front<AlarmPopup>();
    return popup ? std::optional(popup->Alarm().type) : std::nullopt;
  }
};

TEST_F(AlarmScreens, ShowOneAtATimeWhileTheAlarmHolds) {
  WriteSettings(setting::BeeperMode, BeeperMode::Alarms);
  const auto& page = screen.Open<RecordingPage>();
  RaiseNoSdCardAlarm();
  UpdatePoorCoverageAlarm(true);
  UpdateFileTransferAlarm(true, "JOB1.QPJ");
  UpdateNoAntennaAlarm(true);
  UpdatePoorCoverageAlarm(false);

  EXPECT_EQ(Pump(), AlarmType::AlarmNoSdCard);
  EXPECT_EQ(BeepCount(), 1);
  EXPECT_EQ(Pump(), AlarmType::AlarmNoSdCard);
  EXPECT_EQ(BeepCount(), 2) << "the missing antenna must not wait for the user to find the missing card";
  screen.ExpectTidy("shell-alarm");
  screen.Advance(kTimeToRead);
  screen.Press(Key::Menu);
  EXPECT_TRUE(page.keys.empty());

  EXPECT_EQ(Pump(), AlarmType::AlarmFileTransfer);
  UpdateFileTransferAlarm(false);
  EXPECT_EQ(Pump(), std::nullopt);

  EXPECT_EQ(Pump(), AlarmType::AlarmNoAntenna);
  screen.Refresh(40);
  EXPECT_EQ(Shown(), AlarmType::AlarmNoAntenna);
  screen.Open<TitledDialog>("Other");
  EXPECT_FALSE(TheDesktop().FindWindow<AlarmPopup>());
  EXPECT_EQ(Pump(), AlarmType::AlarmNoAntenna) << "nobody has acknowledged it";
  EXPECT_EQ(BeepCount(), 2);
  screen.Advance(kTimeToRead);
  screen.Press(Key::Enter);
  EXPECT_EQ(Pump(), std::nullopt);
}

TEST_F(AlarmScreens, TakeNoKeyOrTapThatWasMeantForWhatTheyCover) {
  const auto& page = screen.Open<RecordingPage>();
  UpdateRecordingStoppedAlarm(true);
  Pump();
  screen.Advance(700ms);
  screen.Tap(kScreenRect.Centre());
  screen.Press({Key::Enter, Key::Escape, Key::Menu});
  EXPECT_EQ(Shown(), AlarmType::AlarmRecordingStopped);
  EXPECT_TRUE(page.keys.empty());

  const Key letter = CharacterKey('x');
  screen.Press(letter);
  EXPECT_THAT(page.keys, testing::ElementsAre(letter));
  EXPECT_EQ(Pump(), AlarmType::AlarmRecordingStopped) << "nobody can have read it";
  EXPECT_EQ(BeepCount(), 1);
  screen.Advance(kTimeToRead);
  screen.Tap(kScreenRect.Centre());
  EXPECT_EQ(Pump(), std::nullopt);

  UpdateTooFewSatellitesAlarm(true);
  Pump();
  screen.Advance(kTimeToRead);
  screen.Tap({});
  EXPECT_EQ(Pump(), std::nullopt) << "a tap beside it, as on an \"OK\" that it leaves in sight";
}

TEST_F(AlarmScreens, TakeAlongAKeyOrTapThatWasMeantForThemWhenTheyCloseByThemselves) {
  int presses = 0;
  screen.Open<KitWindow>().Add<KitTextButton>(kScreenRect, "Cancel", [&] { ++presses; }).TakeFocus();
  const auto answer = [&] {
    screen.Tap(kScreenRect.Centre());
    screen.Press(Key::Enter);
  };
  UpdateTooFewSatellitesAlarm(true);
  Pump();
  screen.Advance(kTimeToRead);
  UpdateTooFewSatellitesAlarm(false);
  EXPECT_EQ(Pump(), std::nullopt);
  screen.Advance(350ms);
  answer();
  EXPECT_EQ(presses, 0);
  screen.Advance(50ms);
  answer();
  EXPECT_EQ(presses, 2);
}

TEST_F(AlarmScreens, LeaveTheInputPanelAsItIsUnderTheFingerThatGoesOnTyping) {
  UpdateRecordingStoppedAlarm(true);
  for (const int top : {30, 250}) {
    SCOPED_TRACE(top);
    const auto& field = screen.Open<KitWindow>().Add<KitEditString>(Rect::At({9, top}, 200, 24), "", 8);
    screen.TapText("abc");
    const Rect place = TheDesktop().InputPanel().Bounds();
    for (const char* const letter : {"m", "a", "s", "t"}) {
      screen.Advance(2s);
      EXPECT_EQ(Pump(), std::nullopt) << "before a pause in the typing";
      screen.Advance(1s);
      EXPECT_EQ(Pump(), AlarmType::AlarmRecordingStopped);
      EXPECT_EQ(TheDesktop().InputPanel().Bounds(), place);
      screen.ExpectTidy("shell-alarm-while-typing");
      screen.TapText(letter);
    }
    EXPECT_EQ(field.GetText(), "mast");
  }
}

TEST_F(AlarmScreens, CallTheUserToTheWindowAlsoWithTheBeeperOff) {
  WriteSettings(setting::BeeperMode, BeeperMode::Off);
  UpdateFileTransferAlarm(true, "JOB1.QPJ");
  Pump();
  EXPECT_EQ(screen.AttentionRequests(), 0);
  UpdateNoAntennaAlarm(true);
  Pump();
  EXPECT_EQ(screen.AttentionRequests(), 1);
  screen.Open<ShutdownPopup>();
  EXPECT_EQ(screen.AttentionRequests(), 2);
  EXPECT_EQ(BeepCount(), 0);
}

TEST_F(AlarmScreens, LowBatteryNoticeClosesByItself) {
  UpdateLowBatteryAlarm(true);
  Pump();
  screen.Refresh(30);
  EXPECT_EQ(Shown(), AlarmType::AlarmLowBattery);
  screen.Refresh();
  EXPECT_EQ(Shown(), std::nullopt);
}

TEST_F(AlarmScreens, ArrivalAtAFeatureAsksToUpdateIt) {
  int updates = 0;
  shell.RegisterCommand(CommandId::UpdateGoToFeature, [&] { ++updates; });
  shell.Queries().goToFeatureType = [] { return "Hydrant"; };
  for (const char* const answer : {"No", "Yes"}) {
    UpdateArrivalAlarm(AddTestWaypoint(answer, Degrees(1, 1)));
    Pump();
    screen.Press(Key::ZoomIn);
    screen.ExpectTexts({"You've arrived.", "Hydrant?"});
    screen.ExpectTidy("shell-arrival");
    screen.TapText(answer);
    EXPECT_EQ(Shown(), AlarmType::AlarmArrival);
    EXPECT_EQ(updates, 0);
    screen.Advance(kTimeToRead);
    screen.TapText(answer);
    EXPECT_EQ(Shown(), std::nullopt);
  }
  EXPECT_EQ(updates, 1);
}

TEST_F(AlarmScreens, DistanceListGivesPresetAndMetres) {
  WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
  const auto& page = screen.Open<RecordingPage>();
  std::optional<AlarmDistanceChoice> choice;
  screen.Do([&] { choice = ChooseAlarmDistance(TextId::Arrival, 2); });
  screen.ExpectTidy("shell-alarm-distances");
  screen.Press({Key::Down, Key::Enter});
  ASSERT_TRUE(choice);
  EXPECT_EQ(choice->preset, 3);
  EXPECT_EQ(choice->metres, AlarmDistanceTable(DistanceUnit::KilometresMetres)[3].metres);

  screen.Do([&] { choice = ChooseAlarmDistance(TextId::Arrival, 9); });
  EXPECT_EQ(screen.FocusedText(), "Off");
  screen.Press(Key::NextPage);
  EXPECT_FALSE(choice);
  EXPECT_TRUE(page.keys.empty());
}

}  // namespace
}  // namespace plotvista::test
