#include "kit/input/keypad.h"

#include "kit/drawing/painter.h"
#include "kit/input/key_translator.h"
#include "kit/theme.h"

namespace plotvista {
namespace {

constexpr int kHeight = 96;
constexpr int kColumns = 5;
constexpr int kRows = 3;
constexpr Colour kCase = Colour::Rgb(40, 44, 52);
constexpr Colour kCap = Colour::Rgb(72, 80, 92);
constexpr Colour kRocker = Colour::Rgb(96, 108, 128);
constexpr Colour kShortcut = Colour::Rgb(255, 208, 112);

struct KeyCap {
  Key key;
  int column;
  int row;
  std::string_view name;
  std::string_view shortcut;
  std::optional<Direction> arrow;
};

constexpr KeyCap kCaps[] = {
    {Key::ZoomIn, 0, 0, "IN", "+"},
    {Key::ZoomOut, 0, 1, "OUT", "-"},
    {Key::Escape, 0, 2, "ESC", "Esc"},
    {Key::Survey, 1, 0, "LOG", "g"},
    {Key::Mark, 3, 0, "MARK", "Shift+M"},
    {Key::NextPage, 4, 0, "NAV", "n"},
    {Key::Menu, 4, 1, "MENU", "m"},
    {Key::Power, 4, 2, "PWR", "F12"},
    {Key::Enter, 2, 1, "ENTER", "Enter"},
    {.key = Key::Up, .column = 2, .row = 0, .arrow = Direction::Up},
    {.key = Key::Left, .column = 1, .row = 1, .arrow = Direction::Left},
    {.key = Key::Right, .column = 3, .row = 1, .arrow = Direction::Right},
    {.key = Key::Down, .column = 2, .row = 2, .arrow = Direction::Down},
};

void DrawCap(Painter painter, const KeyCap& cap, Rect area, Colour fill) {
  painter.FillRoundedRect(area, 4, fill);
  if (cap.arrow) return painter.FillArrow(area.Centre(), 7, *cap.arrow, colour::White);
  const Rect face = area.Inset(1, 2);
  painter.DrawText(face.Row(0, 2), cap.name, {FontId::Small9Bold, Align::Centre, colour::White});
  painter.DrawText(face.Row(1, 2), cap.shortcut, {FontId::Small9, Align::Centre, kShortcut});
}

}  // namespace

Keypad MakeKeypad() {
  const Surface blank(kScreenWidth, kHeight, kCase);
  Keypad keypad{blank, blank};
  for (const KeyCap& cap : kCaps) {
    const Rect area = blank.Bounds().Inset(1, 3).Column(cap.column, kColumns).Row(cap.row, kRows).Inset(1, 2);
    DrawCap(Painter(keypad.picture), cap, area, cap.arrow || cap.key == Key::Enter ? kRocker : kCap);
    DrawCap(Painter(keypad.pressedPicture), cap, area, theme::kFocus);
    keypad.buttons.push_back({area, StrokeFor(cap.key)});
  }
  return keypad;
}

}  // namespace plotvista
