#pragma once

#include <functional>
#include <optional>

#include "app/application.h"
#include "tests/support/device/test_device.h"
#include "tests/support/screen/test_screen.h"

namespace plotvista::test {

/// The whole program on a test device that holds the smallest base map, with a screen in memory and driven time. It
/// can be started again and again. While it runs, the test may use the stores between two actions on `Screen()`.
class TestApp : public TestDevice {
 public:
  TestApp();
  /// Closes the window if the program still runs.
  ~TestApp() { Exit(); }

  /// While the program does not run: loads MEMORY.DAT into stores of its own, calls `use`, and saves them.
  void WithStoredData(const std::function<void()>& use);

  /// Returns when the first screen is up, or the program has ended. A run before it is ended first.
  TestScreen& Start(const CommandLine& commandLine = {});
  /// As a unit that has been used before (English, and a position if it has none), past the start-up screens.
  TestScreen& StartAtPage(PageId page = PageId::SatelliteStatus);
  TestScreen& Screen() { return *screen_; }
  bool IsRunning() const { return screen_ && !screen_->HasEnded(); }

  /// Reads them one by one. Until then no key closes an alarm.
  void AcknowledgeAlarms();

  /// Closes the window if need be, and tells how the last run ended.
  Application::Outcome Exit();
  /// As a flat battery ends it: the next start finds the files as they are now.
  void Kill();

  /// Called on the GUI thread between the application's construction and its start-up. At first it spares a test
  /// without a receiver the message that says so.
  std::function<void(Application&)> beforeStart;

 protected:
  PositioningPace pace_;
  /// How the screen lets time pass.
  GuiDriver::PassTime passTime_ = [this](Milliseconds time) { Advance(time); };

 private:
  Application::Outcome outcome_ = Application::Outcome::Ended;
  std::optional<TestScreen> screen_;
};

}  // namespace plotvista::test
