#include <gmock/gmock.h>

#include <csignal>
#include <regex>

#include "app/command_line.h"
#include "base/sentence.h"
#include "platform/process.h"
#include "surveydata/present_site.h"
#include "tests/support/app/test_app.h"
#include "tests/support/screen/virtual_desktop.h"
#include "tests/support/screen/window_manager.h"
#include "tests/support/shell_command.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

using testing::AllOf;
using testing::HasSubstr;
using testing::Not;

TEST(CommandLine, IsAPortAndTheNoScreenWord) {
  const std::tuple<std::string_view, std::string_view, bool> cases[] = {
      {"", "", false},
      {"COM3", "COM3:", false},
      {"GPS2:", "GPS2:", false},
      {"ABCDEFGHIJKLMNOPQRST noscreen", "ABCDEFGHIJKLMN:", true},
      {" NOSCREEN", "", true},
      {"COM2 NoScreen", "COM2:", false},
      {"COM2 NOSCREEN now", "COM2:", false},
  };
  for (const auto& [line, port, noScreenFlag] : cases) {
    EXPECT_EQ(ParseCommandLine(line).gpsPortName, port) << line;
    EXPECT_EQ(ParseCommandLine(line).noScreenFlag, noScreenFlag) << line;
  }
}

/// The real executable, on a machine without a desktop.
class Program : public testing::Test, public TestApp {
 protected:
  /// `script` is for the shell, in which "$0" is the program.
  CommandResult RunScript(const std::string& script) {
    return RunCommand({"env", "-u", "DISPLAY", "-u", "WAYLAND_DISPLAY", "PLOTVISTA_HOME=" + Root().string(), "sh", "-c",
                       script, BuildPath("bin/plotvista")});
  }

  /// `command` starts the program, which gets the signal once the kernel lists SIGTERM as caught.
  CommandResult RunUntilSignal(const std::string& command, const std::string& signal = "TERM") {
    return RunScript("signal=" + signal + "; " + command + R"sh( & id=$!
        until grep -q '^SigCgt:.*[4-7c-f]...$' /proc/$id/status; do kill -0 $id || exit 99; sleep 0.01; done
        kill -$signal $id; wait $id)sh");
  }

  /// As `RunScript` in the background, with the desktop there is.
  Result<ChildProcess> StartWithShell(const std::string& script) {
    return ChildProcess::Start("/usr/bin/env",
                               {"PLOTVISTA_HOME=" + Root().string(), "sh", "-c", script, BuildPath("bin/plotvista")});
  }

  /// With a window that nobody sees.
  Result<ChildProcess> StartWithWindow(const std::string& argument) {
    return ChildProcess::Start("/usr/bin/env", {"SDL_VIDEODRIVER=dummy", "PLOTVISTA_HOME=" + Root().string(),
                                                BuildPath("bin/plotvista"), argument});
  }
};

TEST_F(Program, ExplainsItselfAndItsFailures) {
  EXPECT_THAT(RunScript(R"("$0" --help)").output, HasSubstr("NOSCREEN"));
  const CommandResult option = RunScript(R"("$0" --fast)");
  EXPECT_EQ(option.exitCode, 1);
  EXPECT_THAT(option.errors, HasSubstr("--fast"));

  WriteText(Root() / "registry.ini", "nonsense\n");
  const CommandResult registry = RunScript(R"("$0" COM2 NOSCREEN)");
  EXPECT_EQ(registry.exitCode, 1);
  EXPECT_THAT(registry.errors, HasSubstr("registry.ini"));
}

TEST_F(Program, RunsWithoutAScreenUntilASignalAndThenSaves) {
  ASSERT_TRUE(Registry::Instance().Write(kSurveySitesKey, "Next", "0001") &&
              Registry::Instance().Write("Port", "GPS2:", "/dev/ttyS0"));
  for (const std::string signal : {"INT", "TERM", "HUP"}) {
    std::filesystem::remove(PathOf(kMemoryFileName));
    const CommandResult result = RunUntilSignal(R"("$0" "" NOSCREEN)", signal);
    EXPECT_EQ(result.exitCode, 0) << result.errors;
    EXPECT_THAT(result.errors, AllOf(HasSubstr("no section [Port]"), Not(HasSubstr("SurveySites"))));
    EXPECT_TRUE(std::filesystem::exists(PathOf(kMemoryFileName))) << signal;
  }
}

TEST_F(Program, KeepsTheOldFileAndFailsWhenASignalEndsItWithoutRoomToSave) {
  WithStoredData([] { WriteSettings(setting::StartedFlag, false); });
  const std::string before = ReadText(PathOf(kMemoryFileName));
  const CommandResult result = RunUntilSignal(R"(trap '' XFSZ; ulimit -f 8; "$0" "" NOSCREEN)");
  EXPECT_EQ(result.exitCode, 1);
  EXPECT_THAT(result.errors, HasSubstr(kMemoryFileName));
  EXPECT_EQ(ReadText(PathOf(kMemoryFileName)), before);
}

TEST_F(Program, GoesOnInItsWindowWithoutAGoodRegistryAndLeavesItAsItIs) {
  WriteText(Root() / "registry.ini", "nonsense\n");
  const CommandResult result = RunUntilSignal(R"(SDL_VIDEODRIVER=dummy "$0")");
  EXPECT_EQ(result.exitCode, 0) << result.errors;
  EXPECT_THAT(result.errors, HasSubstr("registry.ini:1: expected"));
  EXPECT_EQ(ReadText(Root() / "registry.ini"), "nonsense\n");
}

TEST_F(Program, EndsWithMinusOneWithoutABaseMap) {
  std::filesystem::remove(PathOf(kDefaultBaseMapName));
  // The message waits to be confirmed, for which the signal stands in.
  const CommandResult result = RunScript(R"sh(SDL_VIDEODRIVER=dummy "$0" 2>"$PLOTVISTA_HOME/errors" & id=$!
      until grep -qs 'Basemap not found' "$PLOTVISTA_HOME/errors"; do kill -0 $id || exit 99; sleep 0.01; done
      kill $id; wait $id)sh");
  EXPECT_EQ(result.exitCode, 255) << ReadText(Root() / "errors");
}

TEST_F(Program, BringsTheBaseMapFromWhereItIsInstalled) {
  const TempFolder place;
  const CommandResult installation = RunCommand({"cmake", "--install", BuildPath("."), "--prefix", place / "first"});
  ASSERT_EQ(installation.exitCode, 0) << installation.errors;
  EXPECT_THAT(ReadText(place / "first/share/applications/plotvista.desktop"),
              HasSubstr('"' + (place / "first/bin/plotvista").string() + '"'));
  std::filesystem::rename(place / "first", place / "its place");
  const std::string program = "SDL_VIDEODRIVER=dummy '" + (place / "its place/bin/plotvista").string() + "'";

  const std::filesystem::path baseMap = PathOf(kDefaultBaseMapName);
  const std::string own = ReadText(baseMap);
  EXPECT_EQ(RunUntilSignal(program).exitCode, 0);
  EXPECT_TRUE(ReadText(baseMap) == own);

  std::filesystem::remove_all(baseMap.parent_path());
  const CommandResult withoutRoom = RunUntilSignal("trap '' XFSZ; ulimit -f 8; " + program);
  EXPECT_EQ(withoutRoom.exitCode, 255);
  EXPECT_THAT(withoutRoom.errors, HasSubstr("to internal memory. cannot copy basemap.vxb")) << "as in the window";
  EXPECT_TRUE(std::filesystem::is_empty(baseMap.parent_path()));

  EXPECT_EQ(RunUntilSignal(program).exitCode, 0);
  EXPECT_TRUE(ReadText(baseMap) == ReadText(BuildPath("maps/basemap.vxb")));
}

void Say(PseudoTerminal& cable, std::string sentence) {
  AppendNmeaChecksum(sentence);
  EXPECT_TRUE(cable.Write(AsBytes(sentence)));
}

bool Answers(PseudoTerminal& cable) {
  Say(cable, "$PQVWCMD,MPH");
  std::uint8_t first[1];
  return cable.Read(first, Milliseconds(300)) == 1;
}

TEST_F(Program, LeavesADeviceFolderToTheProgramThatUsesIt) {
  PseudoTerminal cable = PlugInDataPort("COM3:");
  Result<ChildProcess> first = StartWithWindow("COM3");
  ASSERT_TRUE(first);
  ASSERT_TRUE(Eventually([&] { return Answers(cable); }));

  const CommandResult second = RunScript(R"(timeout 20 "$0" COM2 NOSCREEN)");
  EXPECT_EQ(second.exitCode, 1);
  EXPECT_THAT(second.errors, HasSubstr(Root().string() + " is in use"));

  Say(cable, "$DIRAD,EXIT");
  EXPECT_EQ(first->Wait(std::chrono::seconds(30)), 0);
}

TEST_F(Program, ComesToTheFrontWhenItIsStartedAgainFromTheMenu) {
  const VirtualDesktop desktop(640, 480);
  const Result<ChildProcess> first = StartWithShell(R"(exec "$0")");
  std::smatch windowClass;
  const std::string entry = ReadText(SourcePath("data/plotvista.desktop"));
  ASSERT_TRUE(std::regex_search(entry, windowClass, std::regex("StartupWMClass=(.*)")));
  WindowManager manager(desktop, windowClass[1]);
  EXPECT_TRUE(manager.HasIcon());

  const auto startAgain = [this](const std::string& variable) {
    return RunCommand(
        {"env", variable, "PLOTVISTA_HOME=" + Root().string(), "timeout", "20", BuildPath("bin/plotvista")});
  };
  const CommandResult byScript = startAgain("A=");
  EXPECT_EQ(byScript.exitCode, 1);
  EXPECT_THAT(byScript.errors, HasSubstr("is in use"));
  EXPECT_FALSE(manager.IsWindowWanted());
  EXPECT_EQ(startAgain("PLOTVISTA_FROM_MENU=1").exitCode, 0);
  EXPECT_TRUE(manager.IsWindowWanted());
}

TEST_F(Program, ShowsInAWindowWhyItDoesNotStartFromTheMenu) {
  const VirtualDesktop desktop(640, 480);
  Result<ChildProcess> program =
      StartWithShell(R"(ASAN_OPTIONS=detect_leaks=0 PLOTVISTA_FROM_MENU=1 exec "$0" --fast)");
  desktop.Xdotool({"search", "--sync", "--onlyvisible", "--class", "plotvista", "keydown", "Return"});
  EXPECT_EQ(program->Wait(std::chrono::seconds(30)), 1);
}

TEST_F(Program, SendsNoMessageToAPortWhenItHasNoStandardError) {
  PseudoTerminal receiver = PlugIn("GPS2:");
  ASSERT_TRUE(Registry::Instance().AddActiveDriver("COM2:"));
  Result<ChildProcess> program = StartWithShell(R"(exec "$0" "" NOSCREEN <&- 2>&-)");
  ASSERT_TRUE(program);
  EXPECT_EQ(ReadUntil(receiver), "$PQZXQ,PRT\r\n");
}

TEST_F(Program, RestartsItselfWithoutItsCommandLine) {
  PseudoTerminal named = PlugInDataPort("COM3:");
  PseudoTerminal other = PlugInDataPort("COM4:");
  std::filesystem::copy_file(PathOf(kDefaultBaseMapName), PathOf("OTHER.VXB"));
  Result<ChildProcess> program = StartWithWindow("COM3");
  ASSERT_TRUE(program);
  ASSERT_TRUE(Eventually([&] { return Answers(named); }));
  EXPECT_FALSE(Answers(other));

  Say(named, "$PQVWCMD,MAP,10OTHER.VXB");
  ASSERT_TRUE(Eventually([&] { return Answers(other); }));
  Say(other, "$DIRAD,EXIT");
  EXPECT_EQ(program->Wait(std::chrono::seconds(30)), 0);
}

TEST_F(Program, KeepsAHostsWaypointsWhenTheDisplayOrTheTerminalGoes) {
  const auto sendWaypoint = [this](const std::string& name) {
    PseudoTerminal cable = PlugInDataPort("COM3:");
    ASSERT_TRUE(Eventually([&] { return Answers(cable); }));
    Say(cable, "$PQVWWPL,4916.450,N,00207.500,E,0000123,M," + name + ",,a");
    Say(cable, "$PQVWCMD,WAY");
    EXPECT_THAT(ReadUntil(cable, "PQVWCMD,END"), HasSubstr("," + name + ","));
  };
  const auto signal = [this](int number) { kill(std::stoi(ReadText(Root() / "id")), number); };

  // SDL's own memory stays behind when its desktop has gone, which is no leak of ours.
  const std::string onDesktop = R"(echo $$ >"$PLOTVISTA_HOME/id"; ASAN_OPTIONS=detect_leaks=0 exec "$0" COM3)";
  std::optional<VirtualDesktop> desktop(std::in_place, 640, 480);
  Result<ChildProcess> window = StartWithShell(onDesktop);
  sendWaypoint("DISPLAY");
  signal(SIGSTOP);  // As if it were too busy to hear of the mouse and the window manager before their end.
  desktop->Xdotool({"mousemove", "300", "200"});
  WindowManager(*desktop, "plotvista");
  desktop.reset();
  signal(SIGCONT);
  EXPECT_EQ(window->Wait(std::chrono::seconds(30)), 0);

  desktop.emplace(640, 480);
  Result<ChildProcess> closing = StartWithShell(onDesktop);
  sendWaypoint("CLOSING");
  desktop->Freeze();
  signal(SIGTERM);
  closing->Wait(std::chrono::seconds(1));  // Unless it was just drawing, it has ended by then.
  desktop.reset();
  EXPECT_EQ(closing->Wait(std::chrono::seconds(30)), 0);

  Result<ChildProcess> terminal = StartWithShell(R"("$0" COM3 NOSCREEN &
      until [ -e "$PLOTVISTA_HOME/closed" ]; do sleep 0.01; done; kill -HUP $!; wait $!)");
  sendWaypoint("TERMINAL");
  WriteText(Root() / "closed", "");
  EXPECT_EQ(terminal->Wait(std::chrono::seconds(30)), 0);

  WithStoredData([] {
    for (const std::string_view name : {"DISPLAY", "CLOSING", "TERMINAL"})
      EXPECT_TRUE(FindWaypointByName(name)) << name;
  });
}

TEST_F(Program, HasTheDesktopStayAwakeWhileTheReceiverSends) {
  WithStoredData([] {
    WriteSettings(setting::LanguageChosen, true);
    WriteSettings(setting::StartKind, StartKind::SkipSplash);
  });
  const std::string port = Root() / "receiver";
  ASSERT_TRUE(Registry::Instance().MapPort("GPS2:", port));
  const Result<ChildProcess> receiver =
      ChildProcess::Start(BuildPath("bin/plotvista-receiver"), {"--port", port, "--at", "49.2,9.9,450"});
  const VirtualDesktop desktop(640, 480);
  // A monitor on a session bus of its own also hears what is asked of a screen saver that is not there.
  const std::string script = R"sh(
      dbus-monitor interface=org.freedesktop.ScreenSaver >"$PLOTVISTA_HOME/heard" & "$0" & id=$!
      until grep -q GPS "$PLOTVISTA_HOME/heard"; do kill -0 $id || exit 99; sleep 0.1; done
      kill $id; wait $id)sh";
  const CommandResult result = RunCommand({"env", "PLOTVISTA_HOME=" + Root().string(), "timeout", "60",
                                           "dbus-run-session", "--", "sh", "-c", script, BuildPath("bin/plotvista")});
  EXPECT_EQ(result.exitCode, 0) << result.errors;
  EXPECT_THAT(ReadText(Root() / "heard"),
              HasSubstr("member=Inhibit\n   string \"Plotvista Pro\"\n   string \"GPS\"\n"));
}

}  // namespace
}  // namespace plotvista::test
