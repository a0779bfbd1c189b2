#include "kit/input/keypad.h"

#include "kit/drawing/painter.h"
#include "kit/input/key_translator.h"
#include "kit/theme.h"

namespace plotvista {
namespace {

constexpr Colour kCase = Colour::Rgb(40, 44, 52);
constexpr Colour kCap = Colour::Rgb(72, 80, 92);
constexpr Colour kRocker = Colour::Rgb(96, 108, 128);
constexpr Colour kShortcut = Colour::Rgb(255, 208, 112);

/// Where the keys lie, and how they are labelled.
struct Shape {
  Rect area;
  int columns;
  int rows;
  FontId nameFont;
  FontId shortcutFont;
  int labelHeight;
  int arrowSize;
};

constexpr Shape kBelow{.area = Rect::At({0, kScreenHeight}, kScreenWidth, 96),
                       .columns = 5,
                       .rows = 3,
                       .nameFont = FontId::Small9Bold,
                       .shortcutFont = FontId::Small9,
                       .labelHeight = 22,
                       .arrowSize = 7};
/// With it, a window that is wider than high shows a larger screen than with the one below.
constexpr Shape kBeside{.area = Rect::At({kScreenWidth, 0}, 160, kScreenHeight),
                        .columns = 3,
                        .rows = 5,
                        .nameFont = FontId::BArial13,
                        .shortcutFont = FontId::Arial11,
                        .labelHeight = 40,
                        .arrowSize = 14};

/// A column and a row.
using Cell = Point;

struct KeyCap {
  Key key;
  Cell below;
  Cell beside;
  std::string_view name;
  std::string_view shortcut;
  std::optional<Direction> arrow;
};

constexpr KeyCap kCaps[] = {
    {Key::ZoomIn, {0, 0}, {0, 1}, "IN", "+"},
    {Key::ZoomOut, {0, 1}, {0, 3}, "OUT", "-"},
    {Key::Escape, {0, 2}, {0, 0}, "ESC", "Esc"},
    {Key::Survey, {1, 0}, {2, 1}, "LOG", "g"},
    {Key::Mark, {3, 0}, {2, 3}, "MARK", "Shift+M"},
    {Key::NextPage, {4, 0}, {1, 0}, "NAV", "n"},
    {Key::Menu, {4, 1}, {2, 0}, "MENU", "m"},
    {Key::Power, {4, 2}, {2, 4}, "PWR", "F12"},
    {Key::Enter, {2, 1}, {1, 2}, "ENTER", "Enter"},
    {.key = Key::Up, .below = {2, 0}, .beside = {1, 1}, .arrow = Direction::Up},
    {.key = Key::Left, .below = {1, 1}, .beside = {0, 2}, .arrow = Direction::Left},
    {.key = Key::Right, .below = {3, 1}, .beside = {2, 2}, .arrow = Direction::Right},
    {.key = Key::Down, .below = {2, 2}, .beside = {1, 3}, .arrow = Direction::Down},
};

void DrawCap(Painter painter, const KeyCap& cap, const Shape& shape, Rect area, Colour fill) {
  painter.FillRoundedRect(area, 4, fill);
  if (cap.arrow) return painter.FillArrow(area.Centre(), shape.arrowSize, *cap.arrow, colour::White);
  const Rect face = area.Centred(area.Width() - 2, shape.labelHeight);
  painter.DrawText(face.Row(0, 2), cap.name, {shape.nameFont, Align::Centre, colour::White});
  painter.DrawText(face.Row(1, 2), cap.shortcut, {shape.shortcutFont, Align::Centre, kShortcut});
}

Keypad MakeKeypad(const Shape& shape, Cell KeyCap::*place) {
  const Surface blank(shape.area.Width(), shape.area.Height(), kCase);
  Keypad keypad{shape.area, blank, blank, {}};
  for (const KeyCap& cap : kCaps) {
    const Cell cell = cap.*place;
    const Rect area = blank.Bounds().Inset(1, 3).Column(cell.x, shape.columns).Row(cell.y, shape.rows).Inset(1, 2);
    DrawCap(Painter(keypad.picture), cap, shape, area, cap.arrow || cap.key == Key::Enter ? kRocker : kCap);
    DrawCap(Painter(keypad.pressedPicture), cap, shape, area, theme::kFocus);
    keypad.buttons.push_back({area.Moved(shape.area.TopLeft()), StrokeFor(cap.key)});
  }
  return keypad;
}

}  // namespace

std::vector<Keypad> MakeKeypads() { return {MakeKeypad(kBelow, &KeyCap::below), MakeKeypad(kBeside, &KeyCap::beside)}; }

}  // namespace plotvista
