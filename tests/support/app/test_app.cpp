#include "tests/support/app/test_app.h"

#include <gtest/gtest.h>

#include "platform/serial/refused_ports.h"
#include "platform/serial/serial_port.h"
#include "shell/alarms/alarm_popup.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"

namespace plotvista::test {

TestApp::TestApp() {
  WriteContainer(kDefaultBaseMapName, SmallestBaseMap());
  beforeStart = [](Application&) { ReportOpenedPort(kReceiverPortName); };
}

void TestApp::WithStoredData(const std::function<void()>& use) {
  ASSERT_FALSE(IsRunning());
  const auto core = std::make_unique<NavigationCore>();
  ASSERT_TRUE(StartDataStores([] {}));
  use();
  EXPECT_TRUE(SaveMemoryFile());
}

TestScreen& TestApp::Start(const CommandLine& commandLine) {
  Exit();
  std::ignore = Registry::Instance().Load();
  const auto program = [this, commandLine](Display& display) {
    const auto application = std::make_unique<Application>(display, TheClock(), commandLine, pace_);
    if (beforeStart) beforeStart(*application);
    outcome_ = application->Run();
  };
  return screen_.emplace(program, passTime_);
}

TestScreen& TestApp::StartAtPage(PageId page) {
  Exit();
  WithStoredData([page] {
    WriteSettings(setting::LanguageChosen, true);
    WriteSettings(setting::StartKind, StartKind::SkipSplash);
    WriteSettings(setting::CurrentPage, page);
    if (!GetCurrentFix()) StoreManualFix(MakeFix(Degrees(43.735, 7.42)));
  });
  return Start();
}

void TestApp::AcknowledgeAlarms() {
  while (Screen().Front<AlarmPopup>()) {
    Screen().Press(Key::Enter);
    if (Screen().Front<AlarmPopup>()) Screen().Refresh();  // If it then closes by itself, no key may follow.
  }
}

Application::Outcome TestApp::Exit() {
  if (screen_) screen_->Close();
  return outcome_;
}

void TestApp::Kill() {
  namespace fs = std::filesystem;
  constexpr auto kWholeTree =
      fs::copy_options::recursive | fs::copy_options::overwrite_existing | fs::copy_options::copy_symlinks;
  const TempFolder asTheyAre;
  fs::copy(Root(), asTheyAre.Path(), kWholeTree);
  Exit();
  for (const fs::directory_entry& entry : fs::directory_iterator(Root())) fs::remove_all(entry.path());
  fs::copy(asTheyAre.Path(), Root(), kWholeTree);
}

}  // namespace plotvista::test
