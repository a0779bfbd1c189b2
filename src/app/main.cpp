#include <cstdlib>
#include <iostream>
#include <memory>
#include <span>

#include "app/application.h"
#include "base/code_page.h"
#include "jobs/files/job_waypoints.h"
#include "kit/input/keypad.h"
#include "kit/system_message.h"
#include "platform/device.h"
#include "platform/display/running_window.h"
#include "platform/display/unattended_display.h"
#include "platform/display/window_display.h"
#include "platform/files/folder_claim.h"
#include "platform/process.h"
#include "platform/termination_signals.h"
#include "shell/startup/splash_picture.h"
#include "surveydata/present_site.h"

namespace plotvista {
namespace {

constexpr int kStartFailed = -1;
constexpr std::chrono::seconds kLongestWaitForWindow{3};
constexpr Milliseconds kWindowPoll{50};
/// After a restart, all ports are served again. The machine may still have no display.
constexpr const char* kNoScreenLine = " NOSCREEN";
constexpr std::string_view kHelp = R"(Plotvista Pro, a GPS/GIS field collector.

Usage: plotvista [PORT [NOSCREEN]]

  PORT      Serve only this data port (such as COM2), the corrections port and COM1.
            An empty word ("") leaves all ports in use.
  NOSCREEN  Run without a window and without maps, until a host or a signal ends the program.

Maps, jobs and settings are in the device folder: $PLOTVISTA_HOME, else plotvista/ in
$XDG_DATA_HOME or ~/.local/share. Its registry.ini says which device each port is.
Closing the window or the terminal, SIGINT and SIGTERM all save and exit. The window asks first
if that ends a survey, a base station or a feature, or if something cannot be saved; the others
then exit with 1.
)";

Result<std::unique_ptr<Display>> OpenDisplay(const CommandLine& commandLine) {
  if (commandLine.noScreenFlag) return std::unique_ptr<Display>(std::make_unique<UnattendedDisplay>());
  return OpenWindowDisplay(kProgramName, MakeKeypads());
}

/// The entry in the desktop's menu says so. Nobody reads standard error then.
bool IsStartedFromMenu() { return std::getenv("PLOTVISTA_FROM_MENU") != nullptr; }

/// Nothing when the program that has the folder already has been brought to the front. After a double tap it may not
/// have opened its window yet, and it may be about to end.
Result<std::optional<Descriptor>> ClaimOrShowOwner(const std::filesystem::path& folder) {
  const SystemClock sinceStart;
  while (true) {
    Result<Descriptor> claim = ClaimFolder(folder);
    if (claim) return std::optional(std::move(*claim));
    if (!IsStartedFromMenu() || sinceStart.Now() > kLongestWaitForWindow) return claim.Error();
    if (BringUpRunningWindow()) return std::optional<Descriptor>();
    sinceStart.Sleep(kWindowPoll);
  }
}

/// The ports and the device folder are let go when this returns, so that a restart finds them free.
Result<Application::Outcome> RunOnThisMachine(const CommandLine& commandLine) {
  const Result<std::filesystem::path> folder = DefaultDeviceFolder();
  if (!folder) return folder.Error();
  const SystemClock clock;
  Device device(*folder, clock);
  if (const Result<void> prepared = device.Prepare(); !prepared) return prepared.Error();
  // Of a faulty registry the screen tells, and all but the ports goes on. Without a screen there is only them.
  const Result<void> registry = Registry::Instance().Load();
  if (!registry && commandLine.noScreenFlag) return registry.Error();
  constexpr std::string_view kOwnKeys[] = {kJobWaypointsKey, kSurveySitesKey};
  Registry::Instance().ReportSlips(kOwnKeys);
  const Result<std::optional<Descriptor>> claim = ClaimOrShowOwner(*folder);
  if (!claim) return claim.Error();
  if (!*claim) return Application::Outcome::Ended;
  Result<std::unique_ptr<Display>> opened = OpenDisplay(commandLine);
  if (!opened) return opened.Error();
  // It is never closed, as SDL may wait for ever to take leave of a desktop that is going as well. The window goes with
  // the process, or at its restart.
  static Display& display = *opened->release();

  const auto application = std::make_unique<Application>(display, TheClock(), commandLine);
  const TerminationSignals signals([] { RequestExit(); });
  const Application::Outcome outcome = application->Run();
  return outcome == Application::Outcome::Restart && signals.Received() ? Application::Outcome::Ended : outcome;
}

/// Tells the user on standard error and, after a start from the menu, in a window.
int Fail(const Failure& failure) {
  ReportFailure(failure);
  if (!IsStartedFromMenu()) return EXIT_FAILURE;
  if (const Result<std::unique_ptr<Display>> display = OpenDisplay({})) {
    KitDesktop desktop(**display);
    ShowSystemMessage(Utf8ToWindows1252(failure.message), Text(TextId::Error));
  }
  return EXIT_FAILURE;
}

int Main(std::span<char*> arguments) {
  OccupyStandardStreams();
  std::string line;
  for (const std::string_view argument : arguments) {
    if (argument == "--help" || argument == "-h") {
      std::cout << kHelp;
      return EXIT_SUCCESS;
    }
    if (argument.starts_with('-')) return Fail({"unknown option " + std::string(argument) + "; try --help"});
    line.append(argument).push_back(' ');
  }
  if (!line.empty()) line.pop_back();

  const CommandLine commandLine = ParseCommandLine(line);
  const Result<Application::Outcome> outcome = RunOnThisMachine(commandLine);
  if (!outcome) return Fail(outcome.Error());
  switch (*outcome) {
    case Application::Outcome::Ended: return EXIT_SUCCESS;
    case Application::Outcome::Restart: return Fail(RestartProgram(commandLine.noScreenFlag ? kNoScreenLine : nullptr));
    case Application::Outcome::StartFailed: return kStartFailed;
    case Application::Outcome::SaveFailed: break;
  }
  return EXIT_FAILURE;
}

}  // namespace
}  // namespace plotvista

int main(int argc, char** argv) { return plotvista::Main({argv + 1, argv + argc}); }
