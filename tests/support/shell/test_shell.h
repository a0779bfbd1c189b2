#pragma once

#include <gtest/gtest.h>

#include <vector>

#include "kit/fonts/font_table.h"
#include "shell/screens.h"
#include "tests/support/core/test_core.h"
#include "tests/support/screen/test_screen.h"

namespace plotvista::test {

/// All that a screen needs but the desktop: a device, started stores, texts, fonts and a Shell with nothing registered.
/// A fixture whose screens use further objects derives from this, declares those, and last `TestScreen screen{Time()}`.
class TestShell : public TestCore {
 public:
  Texts texts;
  FontTable fonts;
  Shell shell;
};

/// The fixture for screens that need nothing else. The desktop starts empty.
class ScreenTest : public testing::Test, public TestShell {
 public:
  TestScreen screen{Time()};
};

/// A page to open screens over. Its title is "Page n"; it notes the keys and menu commands that reach it.
class RecordingPage : public NavigationPage {
 public:
  explicit RecordingPage(PageId page = PageId::SatelliteStatus, ScreenKind kind = ScreenKind::DataFieldPage);

  /// Registers one for each page that `shell` lacks.
  static void FillIn(Shell& shell);

  bool OnKey(Key key) override;
  bool OnNotice(const KitNotice& notice) override;

  std::vector<Key> keys;
  std::vector<CommandId> commands;
};

}  // namespace plotvista::test
