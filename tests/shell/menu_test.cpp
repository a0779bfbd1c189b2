#include <gmock/gmock.h>

#include <cstdlib>

#include "shell/menu/customize_popup.h"
#include "shell/menu/sibling_program.h"
#include "tests/support/core/recording_map.h"
#include "tests/support/shell/test_shell.h"

namespace plotvista::test {
namespace {

using testing::ElementsAre;

class Menu : public ScreenTest {
 protected:
  void Register(std::initializer_list<CommandId> commands) {
    for (const CommandId command : commands)
      shell.RegisterCommand(command, [this, command] { run.push_back(command); });
  }

  void RegisterAll() {
    for (int id = static_cast<int>(CommandId::ReceiverMode); id <= static_cast<int>(CommandId::About); ++id) {
      Register({CommandId{id}});
    }
  }

  /// Joined by "|".
  std::string LinesOf(ScreenKind kind) {
    screen.Open<ContextMenu>(kind);
    std::string lines;
    for (const std::string& row : screen.ListRows()) lines += (lines.empty() ? "" : "|") + row;
    screen.ExpectTidy("shell-menu-" + std::to_string(static_cast<int>(kind)));
    screen.Press(Key::Escape);
    return lines;
  }

  std::vector<CommandId> run;
};

TEST_F(Menu, ShowsOnlyWhatIsRegisteredAndOffered) {
  EXPECT_EQ(LinesOf(ScreenKind::DataFieldPage), "Customize|Exit");
  bool jobOpen = false;
  shell.RegisterCommand(
      CommandId::CloseJob, [] {}, [&] { return jobOpen; });
  EXPECT_EQ(LinesOf(ScreenKind::SatelliteStatusPage), "Exit");
  jobOpen = true;
  EXPECT_EQ(LinesOf(ScreenKind::SatelliteStatusPage), "Close Job|Exit");
}

TEST_F(Menu, HasTheLinesOfEachKindInOrder) {
  RegisterAll();
  const std::string stored =
      "View/Edit Route|Reverse Route|Delete Route|Save Trk to Rte|Map View Route|Vertical Profile";
  const std::string survey = "Receiver Mode|DGPS Configuration|Initialize RTK|Base Station|";
  const std::pair<ScreenKind, std::string> menus[] = {
      {ScreenKind::DataFieldPage,
       survey + "File Manager|New Job|Open Job|Close Job|New Feature|Current Job|Repeat Feature|Offset|" +
           "Logging Interval|Mark|GOTO|Routes|Projection|Vert. Profile|Setup|Customize|Reset Trip|Tips on...|" +
           "About...|Exit"},
      {ScreenKind::EmptyRoute, "Create New Rte|Save Trk to Rte"},
      {ScreenKind::ActiveRoute, "Deactivate Route|Select Leg|" + stored},
      {ScreenKind::InactiveRoute, "Activate Route|" + stored},
      {ScreenKind::ActiveBacktrack, "Deactivate|Advance Leg|Save Trk to Rte"},
      {ScreenKind::InactiveBacktrack, "Activate Backtrk|Save Trk to Rte"},
      {ScreenKind::RoutePoint, "Insert WPT|Delete WPT|Replace WPT|Save Route"},
      {ScreenKind::RouteEnd, "Insert WPT|Save Route"},
      {ScreenKind::ObjectDetail, "Setup|About...|Exit"},
      {ScreenKind::WaypointList, survey + "Edit WPT|Delete WPT"},
      {ScreenKind::Other, survey + "Setup|About...|Exit"},
  };
  SetStatus(Status::SurveyModeFlag);
  for (const auto& [kind, lines] : menus) EXPECT_EQ(LinesOf(kind), lines);

  ClearStatus(Status::SurveyModeFlag);
  EXPECT_EQ(LinesOf(ScreenKind::Other), "Receiver Mode|Setup|About...|Exit");
  shell.Queries().isSurveyOpen = [] { return true; };
  EXPECT_EQ(LinesOf(ScreenKind::Other), "Setup|About...|Exit");
}

TEST_F(Menu, GoesToTheCursorWhileThatIsActive) {
  struct CursorView : RecordingMap {
    bool CursorViewActive() const override { return true; }
  };
  Register({CommandId::GoTo, CommandId::GoToCursor});
  EXPECT_EQ(LinesOf(ScreenKind::MapPage), "GOTO|Exit");
  const CursorView map;
  EXPECT_EQ(LinesOf(ScreenKind::MapPage), "Goto|Exit");
}

TEST_F(Menu, ClosesAndThenRunsTheCommand) {
  RegisterAll();
  auto& page = screen.Open<RecordingPage>();
  screen.Press({Key::Menu, Key::Down, Key::Menu, Key::Enter});
  screen.Press(Key::Menu);
  screen.Choose("Customize");
  EXPECT_THAT(page.commands, ElementsAre(CommandId::Customize));

  const KitRef logging(screen.Open<TitledDialog>("Logging"));
  screen.Open<ContextMenu>(ScreenKind::FeatureScreen);
  screen.Choose("Offset");
  EXPECT_TRUE(logging);
  screen.Open<ContextMenu>(ScreenKind::FeatureScreen);
  screen.Choose("Close Job");
  EXPECT_EQ(screen.Front<RecordingPage>(), &page);
  EXPECT_THAT(run, ElementsAre(CommandId::ReceiverMode, CommandId::Offset, CommandId::CloseJob));

  screen.Press(Key::Menu);
  screen.Choose("Exit");
  EXPECT_TRUE(screen.HasEnded());
}

TEST_F(Menu, CustomizeStoresTheChosenField) {
  const auto field = setting::DataPageFields[0];
  WriteSettings(field, NavFieldKind::Vmg);
  screen.Open<CustomizePopup>(field);
  screen.ExpectTidy("shell-customize");
  screen.Press({Key::Down, Key::Enter});
  EXPECT_EQ(ReadSettings(field), NavFieldKind::Cts);

  WriteSettings(field, NavFieldKind::Odometer);
  screen.Open<CustomizePopup>(field);
  screen.Press(Key::Enter);
  EXPECT_EQ(ReadSettings(field), NavFieldKind::Odometer);
  EXPECT_FALSE(screen.Front<CustomizePopup>());
}

TEST_F(Menu, DgpsConfigurationHasThePortsWhileItRuns) {
  bool portsOpen = true;
  int releases = 0;
  const auto release = [&] {
    portsOpen = false;
    ++releases;
  };
  RegisterDgpsConfiguration(shell, release, [&] { portsOpen = true; });
  SetStatus(Status::SurveyModeFlag);
  const auto choose = [this] {
    screen.Open<ContextMenu>(ScreenKind::Other);
    screen.Choose("DGPS Configuration");
  };
  choose();
  screen.ExpectTexts({"Cannot run", "DGPSConfiguration.exe"});
  EXPECT_EQ(releases, 0) << "corrections go on";
  screen.Press(Key::Enter);

  const std::filesystem::path program = Root() / "bin/DGPSConfiguration";
  WriteText(program, "#!/bin/absent\n");
  std::filesystem::permissions(program, std::filesystem::perms::owner_all);
  const std::string path = std::getenv("PATH");
  setenv("PATH", (program.parent_path().string() + ":" + path).c_str(), 1);
  choose();
  screen.ExpectTexts({"Cannot run", "DGPSConfiguration.exe"});
  EXPECT_TRUE(portsOpen);
  screen.Press(Key::Enter);

  WriteText(program, "#!/bin/sh\nuntil rm \"$0.done\" 2>/dev/null; do sleep 0.01; done\n");
  choose();
  screen.Press({Key::Escape, Key::Enter});
  EXPECT_TRUE(IsSiblingProgramRunning() && !portsOpen);
  WriteText(program.string() + ".done", "");
  EXPECT_TRUE(Eventually([&] {
    screen.Advance(kTickPeriod);
    return portsOpen;
  }));

  choose();
  EXPECT_TRUE(IsSiblingProgramRunning());
  screen.Close();  // Must not wait for the program.
  setenv("PATH", path.c_str(), 1);
}

}  // namespace
}  // namespace plotvista::test
