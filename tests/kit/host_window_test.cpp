#include <SDL.h>
#include <gmock/gmock.h>

#include <future>

#include "base/text.h"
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
  bool OnSwipe(Point start, Point now) override {
    swipe = now - start;
    return true;
  }

  std::vector<Key> keys;
  Point swipe;
};

bool ShowsEnlarged(const Surface& desktop, const Surface& part, Point corner) {
  for (int y = 0; y < part.Height() * kScale; ++y) {
    for (int x = 0; x < part.Width() * kScale; ++x) {
      if (desktop.At(Point{corner.x * kScale + x, corner.y * kScale + y}) != part.At({x / kScale, y / kScale})) {
        return false;
      }
    }
  }
  return true;
}

TEST(HostWindow, ShowsTheScreenAndTakesKeysAndClicksAlsoWhenItsShapeChanges) {
  const VirtualDesktop host(1000, 1000);
  ASSERT_TRUE(host.IsRunning());
  const std::vector<Keypad> keypads = MakeKeypads();
  Result<std::unique_ptr<Display>> display = OpenWindowDisplay("Kit test", keypads);
  ASSERT_TRUE(display) << display.Error().message;

  KitDesktop desktop(**display);
  auto& window = desktop.Add<KeyLog>();
  int clicks = 0;
  const Rect button = window.Add<KitTextButton>(Rect{150, 200, 209, 223}, "Click", [&] { ++clicks; }).Bounds();
  window.SetTimer(60s, [&] { desktop.Quit(); });
  const auto xdotool = [&](std::vector<std::string> arguments) {
    auto run = std::async(std::launch::async, [&] { host.Xdotool(arguments); });
    desktop.RunUntil([&] { return run.wait_for(0s) == std::future_status::ready; });
  };
  const auto click = [&](Point at) {
    xdotool({"mousemove", std::to_string(at.x * kScale), std::to_string(at.y * kScale), "click", "1"});
  };

  for (const Keypad& keypad : keypads) {
    const Rect face = keypad.Face();
    xdotool({"search", "--sync", "--name", "Kit test", "windowmove", "--sync", "0", "0", "windowsize", "--sync",
             std::to_string(face.Width() * kScale), std::to_string(face.Height() * kScale), "windowfocus", "--sync"});
    desktop.RunUntil([&] {
      const Surface shown = host.Capture();
      return ShowsEnlarged(shown, (*display)->Frame(), {}) &&
             ShowsEnlarged(shown, keypad.picture, keypad.area.TopLeft());
    });
    ASSERT_FALSE(desktop.IsQuitting()) << "the window does not show the screen";
    if (const char* const folder = std::getenv("PLOTVISTA_SHOTS")) {
      const std::string name = Format("kit-host-window-%dx%d.png", face.Width(), face.Height());
      EXPECT_TRUE(SavePng(host.Capture(), std::filesystem::path(folder) / name));
    }

    clicks = 0;
    const auto menu =
        std::ranges::find(keypad.buttons, '#', [](const Keypad::Button& key) { return key.stroke.character; });
    click(menu->area.Centre());
    click(button.Centre());
    desktop.RunUntil([&] { return clicks > 0; });
    EXPECT_EQ(clicks, 1);
    EXPECT_THAT(std::exchange(window.keys, {}), testing::ElementsAre(Key::Menu));
  }

  (*display)->RequestAttention();
  EXPECT_FALSE(host.IsPointedOut("Kit test")) << "the user is there";
  xdotool({"search", "--name", "Kit test", "windowunmap", "--sync"});
  desktop.RunUntil([&] {
    (*display)->RequestAttention();
    return host.IsPointedOut("Kit test");
  });
  xdotool({"search", "--name", "Kit test", "windowmap", "--sync", "windowfocus", "--sync"});
  desktop.RunUntil([&] { return !host.IsPointedOut("Kit test"); });
  ASSERT_FALSE(desktop.IsQuitting()) << "the user is called for nothing, or not at all";

  xdotool({"key", "Down", "n", "KP_Add", "shift+m", "shift+Tab", "7", "F12"});
  click(button.Centre());
  desktop.RunUntil([&] { return clicks > 1; });

  int closings = 0;
  window.Add<KitTextButton>(Rect{20, 200, 79, 223}, "Open", [&] {
    auto& popup = desktop.Add<KitWindow>();
    popup.Add<KitTextButton>(Rect{20, 200, 79, 223}, "Close", [&] {
      ++closings;
      popup.Destroy();
    });
  });
  const auto moveTo = [&](Point to) {
    xdotool({"mousemove", std::to_string(to.x * kScale), std::to_string(to.y * kScale)});
  };
  moveTo({50, 212});
  xdotool({"click", "--repeat", "2", "--delay", "100", "1", "sleep", "0.6", "click", "1"});
  moveTo({70, 60});
  xdotool({"mousedown", "1"});
  moveTo({70, 100});
  xdotool({"mouseup", "1"});
  desktop.RunUntil([&] { return window.swipe.y == 40; });
  EXPECT_EQ(window.swipe.y, 40);
  EXPECT_EQ(closings, 1) << "the second click of a double click has closed what the first one had opened";
  EXPECT_THAT(window.keys, testing::ElementsAre(Key::Down, Key::NextPage, Key::ZoomIn, Key::Mark, Key::Up,
                                                CharacterKey('7'), Key::Power));
}

/// A finger that comes down on, moves to or is lifted from a place of the screen with its keypad, and stays as it is.
struct Touch {
  SDL_EventType type;
  SDL_FingerID finger;
  Point point;
  std::chrono::milliseconds stays{};
};

TEST(HostWindow, TakesTheNewestFingerAndNoneThatRests) {
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  const std::vector<Keypad> keypads = MakeKeypads();
  const Result<std::unique_ptr<Display>> display = OpenWindowDisplay("Kit test", keypads);
  ASSERT_TRUE(display) << display.Error().message;
  const Keypad& keypad = keypads.back();  // That driver's desktop is wider than high, and the window has no margin.

  KitDesktop desktop(**display);
  auto& window = desktop.Add<KeyLog>();
  auto& field = window.Add<KitEditString>(Rect{10, 30, 229, 54}, "", 8);
  const auto addButton = [&](int left, char letter) {
    const Rect area{left, 100, left + 59, kScreenRect.bottom};
    const auto text = [&, letter] { return letter + std::to_string(window.keys.size()); };
    window.Add<KitTextButton>(area, text, [&, letter] { window.keys.push_back(CharacterKey(letter)); });
    return area.TopLeft() + Point{30, 30};
  };
  const Point a = addButton(20, 'a'), b = addButton(140, 'b');
  const Point lastRow{a.x, kScreenRect.bottom};
  const Point one{15, 221}, two{38, 221}, three{61, 221}, space{120, 305};  // Of the input panel
  const Point belowWindow{space.x, 340};
  const Point down = keypad.buttons.back().area.Centre();
  const Point beside = keypad.area.TopLeft() + Point{4, keypad.area.Height() - 4};

  constexpr auto kDown = SDL_FINGERDOWN, kMove = SDL_FINGERMOTION, kUp = SDL_FINGERUP;
  const struct {
    std::string_view what;
    std::vector<Touch> touches;
    std::vector<Key> keys;
  } cases[] = {
      {"two thumbs type",
       {{kDown, 1, one}, {kDown, 2, two, 500ms}, {kDown, 1, three}, {kUp, 1, three}, {kUp, 2, two}},
       {CharacterKey('1'), CharacterKey('2'), CharacterKey('3')}},
      {"a thumb rests on the input panel",
       {{kDown, 1, one, 1100ms}, {kDown, 2, two}, {kUp, 2, two}, {kUp, 1, one}},
       {CharacterKey('2')}},
      {"a thumb rests beside the keys",
       {{kDown, 1, beside}, {kDown, 2, down}, {kUp, 2, down}, {kDown, 2, a}, {kUp, 2, a}, {kUp, 1, beside}},
       {Key::Down, CharacterKey('a')}},
      {"a palm rests on a button",
       {{kDown, 1, a}, {kDown, 2, one}, {kMove, 1, b}, {kUp, 2, one}, {kDown, 2, b}, {kUp, 2, b}, {kUp, 1, b}},
       {CharacterKey('1'), CharacterKey('b')}},
      {"a thumb lets go of the tablet", {{kDown, 1, a, 3100ms}, {kUp, 1, a}}, {}},
      {"a slow finger taps again before it can be seen what that did",
       {{kDown, 1, b, 2500ms}, {kUp, 1, b, 100ms}, {kDown, 1, b}, {kUp, 1, b}},
       {CharacterKey('b')}},
      {"a finger taps the last row of pixels", {{kDown, 1, lastRow}, {kUp, 1, lastRow}}, {CharacterKey('a')}},
      {"a finger slides off the window", {{kDown, 1, space}, {kMove, 1, belowWindow}, {kUp, 1, belowWindow}}, {}},
  };
  for (const auto& [what, touches, expected] : cases) {
    field.TakeFocus();
    window.keys.clear();
    for (const auto& [type, finger, point, stays] : touches) {
      SDL_Event event{.tfinger = {.type = type, .fingerId = finger}};
      event.tfinger.x = static_cast<float>(point.x) / keypad.Face().right;
      event.tfinger.y = static_cast<float>(point.y) / keypad.Face().bottom;
      SDL_PushEvent(&event);
      if (stays == 0ms) continue;
      bool goesOn = false;
      window.SetTimer(stays, [&] { goesOn = true; });
      desktop.RunUntil([&] { return goesOn; });
    }
    SDL_Event last{.key = {.type = SDL_KEYDOWN, .keysym = {.sym = SDLK_END}}};
    SDL_PushEvent(&last);
    desktop.RunUntil([&] { return !window.keys.empty() && window.keys.back() == Key::End; });
    window.keys.pop_back();
    EXPECT_EQ(window.keys, expected) << what;
  }
}

TEST(HostWindow, TellsHowSoonAKeyOfTheKeyboardFollowsTheLast) {
  setenv("SDL_VIDEODRIVER", "dummy", 1);
  const Result<std::unique_ptr<Display>> display = OpenWindowDisplay("Kit test", MakeKeypads());
  ASSERT_TRUE(display) << display.Error().message;
  KitDesktop desktop(**display);
  auto& window = desktop.Add<KeyLog>();
  const auto isSoon = [&](SDL_Keycode key, std::chrono::milliseconds pause) {
    const auto before = desktop.InputTime();
    window.keys.clear();
    window.SetTimer(pause, [key] {
      for (const SDL_EventType type : {SDL_KEYDOWN, SDL_KEYUP}) {
        SDL_Event event{.key = {.type = type, .keysym = {.sym = key}}};
        SDL_PushEvent(&event);
      }
    });
    desktop.RunUntil([&] { return !window.keys.empty(); });
    return desktop.InputTime() - before < kTimeToNotice;
  };
  isSoon(SDLK_ESCAPE, 0ms);
  EXPECT_TRUE(isSoon(SDLK_ESCAPE, 200ms));
  EXPECT_FALSE(isSoon(SDLK_ESCAPE, 500ms));
  EXPECT_FALSE(isSoon(SDLK_RETURN, 200ms)) << "who types would lose it";
}

TEST(HostWindow, WithoutADesktopOpeningFails) {
  for (const char* const variable : {"DISPLAY", "SDL_VIDEODRIVER", "WAYLAND_DISPLAY", "XDG_RUNTIME_DIR"})
    unsetenv(variable);
  EXPECT_THAT(OpenWindowDisplay("Kit test", MakeKeypads()).Error().message,
              testing::StartsWith("cannot open a window"));
}

}  // namespace
}  // namespace plotvista::test
