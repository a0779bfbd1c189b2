#include "bench/demo_unit.h"

#include <cstdlib>
#include <stdexcept>

#include "core/editing/waypoint_editing.h"
#include "core/navigate/navigation.h"
#include "kit/input/keypad.h"
#include "mapview/screens/map_page.h"
#include "shell/startup/splash_picture.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/test_paths.h"
#include "tools/demo/demo_device.h"

namespace plotvista::test {
namespace {

constexpr int kDesktopWidth = 1280;
constexpr int kDesktopHeight = 800;

const std::map<Key, std::string> kKeyboardNames = {
    {Key::Menu, "m"}, {Key::Down, "Down"}, {Key::Enter, "Return"}, {Key::Escape, "Escape"}};

}  // namespace

DemoUnit::DemoUnit() {
  InstallBuiltMap(ContainerSlot::Base);
  if (const Result<void> prepared = demo::PrepareDemoDevice(Root(), BuildPath("maps")); !prepared) {
    throw std::runtime_error(prepared.Error().message);
  }
  WithStoredData([] {
    WriteSettings(setting::LanguageChosen, true);
    CreateWaypointRecord({}, {Degrees(49.21, 9.91), 400}, "FAR");
  });
  setenv("PLOTVISTA_HOME", Root().c_str(), 1);
}

void DemoUnit::PrepareStart() {
  WithStoredData([] { WriteSettings(setting::StartKind, StartKind::SkipSplash); });
}

std::vector<Key> DemoUnit::GoToTheWaypoint() {
  constexpr std::size_t kMostKeys = 40;
  std::vector<Key> keys;
  const auto pressUntil = [&](Key key, const std::function<bool()>& done) {
    while (!done() && keys.size() < kMostKeys) Screen().Press(keys.emplace_back(key));
  };
  Screen().Press(keys.emplace_back(Key::Menu));
  pressUntil(Key::Down, [this] { return Screen().FocusedText() == "GOTO"; });
  pressUntil(Key::Enter, [] { return GetGoToLeg().has_value(); });
  pressUntil(Key::Escape, [this] { return IsNavigatingOnTheMap(); });
  return keys;
}

bool DemoUnit::IsNavigatingOnTheMap() { return Screen().Front<MapPage>() && GetGoToLeg(); }

WindowDesktop::WindowDesktop() : VirtualDesktop(kDesktopWidth, kDesktopHeight) {}

Surface WindowDesktop::UnitScreen() const {
  const std::vector<Keypad> keypads = MakeKeypads();
  const FirstWindow window = PlanFirstWindow(keypads, kDesktopWidth, kDesktopHeight);
  const WindowLayout layout(keypads, window.width, window.height);
  // The program puts its window in the middle.
  const Rect place = layout.Place().Moved({(kDesktopWidth - window.width) / 2, (kDesktopHeight - window.height) / 2});
  const Rect face = layout.Keys().Face();
  const Surface desktop = Capture();
  Surface screen(kScreenWidth, kScreenHeight);
  for (int y = 0; y < kScreenHeight; ++y) {
    for (int x = 0; x < kScreenWidth; ++x) {
      // In the middle of each enlarged pixel, where its colour is pure.
      screen.At({x, y}) = desktop.At({place.left + (2 * x + 1) * place.Width() / (2 * face.Width()),
                                      place.top + (2 * y + 1) * place.Height() / (2 * face.Height())});
    }
  }
  return screen;
}

void WindowDesktop::Press(const std::vector<Key>& keys) const {
  Xdotool({"search", "--sync", "--name", std::string(kProgramName), "windowfocus", "--sync"});
  for (const Key key : keys) Xdotool({"key", kKeyboardNames.at(key), "sleep", "0.1"});
}

}  // namespace plotvista::test
