#include <gmock/gmock.h>

#include <future>

#include "kit/controls.h"
#include "kit/input/keypad.h"
#include "platform/display/png.h"
#include "tests/support/screen/virtual_desktop.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr int kScale = 2;

class KeyLog : public KitDecoratedWindow {
 public:
  KeyLog() { AddTitle("Host window"); }

  bool InterceptKey(Key key) override {
    keys.push_back(key);
    return true;
  }

  std::vector<Key> keys;
};

bool ShowsEnlarged(const Surface& desktop, const Surface& part, int top) {
  for (int y = 0; y < part.Height() * kScale; ++y) {
    for (int x = 0; x < part.Width() * kScale; ++x) {
      if (desktop.At({x, top * kScale + y}) != part.At({x / kScale, y / kScale})) return false;
    }
  }
  return true;
}

TEST(HostWindow, ShowsTheScreenAndTakesKeysAndClicks) {
  const Keypad keypad = MakeKeypad();
  constexpr int kMargin = 40;
  const int height = (kScreenHeight + keypad.picture.Height()) * kScale;
  const VirtualDesktop host(kScreenWidth * kScale + 2 * kMargin, height + 2 * kMargin);
  ASSERT_TRUE(host.IsRunning());
  Result<std::unique_ptr<Display>> display = OpenWindowDisplay("Kit test", keypad);
  ASSERT_TRUE(display) << display.Error().message;

  KitDesktop desktop(**display);
  auto& window = desktop.Add<KeyLog>();
  bool clicked = false;
  const Rect button = window.Add<KitTextButton>(Rect{150, 200, 209, 223}, "Click", [&] { clicked = true; }).Bounds();
  window.SetTimer(60s, [&] { desktop.Quit(); });
  const auto xdotool = [&](std::vector<std::string> arguments) {
    auto run = std::async(std::launch::async, [&] { host.Xdotool(arguments); });
    desktop.RunUntil([&] { return run.wait_for(0s) == std::future_status::ready; });
  };
  const auto click = [&](Point at) {
    xdotool({"mousemove", std::to_string(at.x * kScale), std::to_string(at.y * kScale), "click", "1"});
  };

  xdotool({"search", "--sync", "--name", "Kit test", "windowmove", "--sync", "0", "0", "windowfocus", "--sync"});
  desktop.RunUntil([&] {
    const Surface shown = host.Capture();
    return ShowsEnlarged(shown, (*display)->Frame(), 0) && ShowsEnlarged(shown, keypad.picture, kScreenHeight);
  });
  ASSERT_FALSE(desktop.IsQuitting()) << "the window does not show the screen";
  if (const char* const folder = std::getenv("PLOTVISTA_SHOTS")) {
    EXPECT_TRUE(SavePng(host.Capture(), std::filesystem::path(folder) / "kit-host-window.png"));
  }

  xdotool({"key", "Down", "n", "KP_Add", "shift+m", "shift+Tab", "7", "F12"});
  const auto menu =
      std::ranges::find(keypad.buttons, '#', [](const Keypad::Button& key) { return key.stroke.character; });
  click(menu->area.Centre() + Point{0, kScreenHeight});
  click(button.Centre());
  desktop.RunUntil([&] { return clicked; });
  EXPECT_TRUE(clicked);
  EXPECT_THAT(window.keys, testing::ElementsAre(Key::Down, Key::NextPage, Key::ZoomIn, Key::Mark, Key::Up,
                                                CharacterKey('7'), Key::Power, Key::Menu));
}

TEST(HostWindow, WithoutADesktopOpeningFails) {
  for (const char* const variable : {"DISPLAY", "SDL_VIDEODRIVER", "WAYLAND_DISPLAY", "XDG_RUNTIME_DIR"})
    unsetenv(variable);
  EXPECT_THAT(OpenWindowDisplay("Kit test", MakeKeypad()).Error().message, testing::StartsWith("cannot open a window"));
}

}  // namespace
}  // namespace plotvista::test
