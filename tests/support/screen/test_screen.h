#pragma once

#include <string_view>

#include "kit/driver/gui_driver.h"
#include "platform/time/clock.h"

namespace plotvista::test {

/// The GuiDriver for tests: what it cannot do fails the running test, and says what is on the screen.
/// Declare it after the objects that the screens use, so that it ends first.
class TestScreen : public GuiDriver {
 public:
  using GuiDriver::GuiDriver;
  /// Advance moves `clock` too.
  explicit TestScreen(ManualClock& clock, Program program = EmptyDesktop);

  void TapText(std::string_view text);
  void Choose(std::string_view text);
  void ExpectTexts(std::initializer_list<std::string_view> texts);

  /// Expects a screen that is not blank and has no layout faults. When $PLOTVISTA_SHOTS names a folder, the picture is
  /// saved there as `name`.png.
  void ExpectTidy(std::string_view name);
};

}  // namespace plotvista::test
