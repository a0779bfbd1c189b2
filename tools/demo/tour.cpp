#include "tools/demo/tour.h"

#include <chrono>
#include <memory>
#include <thread>
#include <utility>

#include "app/application.h"
#include "base/text.h"
#include "kit/driver/gui_driver.h"
#include "platform/serial/serial_port.h"
#include "receiver/ports/corrections_configuration.h"
#include "receiver/solution/solution_intake.h"
#include "shell/screens.h"

namespace plotvista::demo {
namespace {

using std::chrono::steady_clock;

constexpr std::chrono::minutes kLongestWaitForFix{5};
/// A stand-in receiver that is started together with the tour needs a moment.
constexpr std::chrono::seconds kLongestWaitForPort{5};
constexpr Milliseconds kPortPoll{100};
constexpr int kStartUpScreens = 4;
constexpr int kPictureScale = 2;

/// In the order of `PageId`.
constexpr std::string_view kPageNames[] = {"satellites",      "map",  "compass", "large-data", "position",
                                           "second-position", "road", "data",    "speed"};

class Tour {
 public:
  Tour(std::filesystem::path pictureFolder, std::ostream& log)
      : pictureFolder_(std::move(pictureFolder)),
        log_(log),
        driver_([](Display& display) { std::make_unique<Application>(display, TheClock())->Run(); },
                [](std::chrono::milliseconds duration) { std::this_thread::sleep_for(duration); }) {}

  Result<void> Play() {
    for (int screen = 0; screen < kStartUpScreens && !driver_.Front<NavigationPage>(); ++screen)
      driver_.Press(Key::Enter);
    if (driver_.HasEnded()) return Failure{"the program did not start"};
    if (!WaitForFixedSolution()) return Failure{"no fixed solution within five minutes"};
    if (Result<void> pages = ShowPages(); !pages) return pages;

    driver_.Press(Key::Menu);
    if (Result<void> menu = Save("menu"); !menu) return menu;
    log_ << "The screens are in " << pictureFolder_.string() << '\n';
    return {};
  }

 private:
  bool WaitForFixedSolution() {
    const steady_clock::time_point start = steady_clock::now();
    std::string_view shown;
    return driver_.AdvanceUntil(
        [&] {
          const std::string_view status = GetSolutionTypeLabel();
          if (status != std::exchange(shown, status)) {
            const std::chrono::duration<double> elapsed = steady_clock::now() - start;
            log_ << Format("%5.1f s  ", elapsed.count()) << status << std::endl;
          }
          return status == Text(TextId::Fixed);
        },
        kLongestWaitForFix);
  }

  Result<void> ShowPages() {
    const PageId first = ReadSettings(setting::CurrentPage);
    do {
      driver_.Refresh();
      while (!driver_.Front<NavigationPage>() && !driver_.HasEnded()) {  // An alarm, which is there to be read first.
        driver_.Press(Key::Escape);
        driver_.Refresh();
      }
      if (Result<void> saved = Save(kPageNames[static_cast<int>(ReadSettings(setting::CurrentPage))]); !saved)
        return saved;
      driver_.Press(Key::NextPage);
    } while (ReadSettings(setting::CurrentPage) != first);
    return {};
  }

  Result<void> Save(std::string_view name) {
    return driver_.SavePng(pictureFolder_ / std::string(name).append(".png"), kPictureScale);
  }

  std::filesystem::path pictureFolder_;
  std::ostream& log_;
  GuiDriver driver_;
};

/// Without the receiver or the corrections there is never a fixed solution.
Result<void> CheckPort(std::string_view name) {
  const Duration deadline = TheClock().Now() + kLongestWaitForPort;
  while (true) {
    Result<void> opened = SerialPort().Open(name);
    if (opened || TheClock().Now() >= deadline) return opened;
    TheClock().Sleep(kPortPoll);
  }
}

}  // namespace

Result<void> PlayTour(const std::filesystem::path& pictureFolder, std::ostream& log) {
  std::error_code error;
  std::filesystem::create_directories(pictureFolder, error);
  if (error) return Failure{pictureFolder.string() + ": " + error.message()};
  for (const std::string& port : {std::string(kReceiverPortName), ReadCorrectionsConfiguration().portName}) {
    if (Result<void> usable = CheckPort(port); !usable) return usable;
  }
  return Tour(pictureFolder, log).Play();
}

}  // namespace plotvista::demo
