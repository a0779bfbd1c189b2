#include "kit/input/input_panel.h"

#include "base/code_page.h"
#include "kit/desktop.h"

namespace plotvista {
namespace {

constexpr int kMargin = 2;
constexpr int kRows = 5;
constexpr int kRowHeight = 21;
constexpr int kHalvesPerRow = 20;
constexpr int kWideKey = 3;
constexpr Rect kAtTop = Rect::At({kMargin, kMargin}, kScreenWidth - 2 * kMargin, kRows* kRowHeight + 2 * kMargin);
constexpr Rect kAtBottom = kAtTop.Moved({0, kScreenRect.bottom - kMargin - kAtTop.bottom});

/// In the order of the layers; UTF-8.
constexpr std::string_view kCharacters[][kRows - 1] = {
    {"1234567890", "QWERTYUIOP", "ASDFGHJKL-", "ZXCVBNM"},   {"1234567890", "qwertyuiop", "asdfghjkl-", "zxcvbnm"},
    {"!\"#$%&'()*", "+,/:;<=>?@", "[\\]^_`{|}~", "°±²µ€¿¡"}, {"ÀÁÂÃÄÅÆÇÈÉ", "ÊËÌÍÎÏÑÒÓÔ", "ÕÖØŒŠÙÚÛÜÝ", "ŸŽÐÞß«»"},
    {"àáâãäåæçèé", "êëìíîïñòóô", "õöøœšùúûüý", "ÿžðþßªº"},
};

}  // namespace

KitInputPanel::KitInputPanel() : KitWidget(kAtBottom, Frame::Thin) {
  SetFill(theme::kRule);
  SetFloating();
}

void KitInputPanel::ShowFor(KitWidget& field) {
  if (field_ && !SipShown()) Hide();
  if (field_.Get() != &field) ++fieldNumber_;
  field_ = field;
  const Rect place = field.Bounds();
  const bool below = place.top > kScreenHeight / 2 || (place.Overlaps(kAtBottom) && !place.Overlaps(kAtTop));
  Resize(below ? kAtTop : kAtBottom);
}

void KitInputPanel::Hide() {
  field_ = {};
  layer_ = Layer::Capitals;
}

Rect KitInputPanel::Beside(Rect window) const {
  const Rect panel = Bounds();
  const bool above = panel.top > window.top;
  return window.Moved({0, above ? panel.top - 1 - window.bottom : panel.bottom + 1 - window.top})
      .Intersection(kScreenRect);
}

Rect KitInputPanel::Cell(int row, int firstHalf, int halves) const {
  const Rect line = Bounds().Inset(kMargin).Row(row, kRows);
  return line.Column(firstHalf, kHalvesPerRow).Union(line.Column(firstHalf + halves - 1, kHalvesPerRow));
}

std::vector<KitInputPanel::Cap> KitInputPanel::Caps() const {
  std::vector<Cap> caps;
  for (int row = 0; row < kRows - 1; ++row) {
    const std::string characters = Utf8ToWindows1252(kCharacters[static_cast<int>(layer_)][row]);
    int half = kHalvesPerRow / 2 - static_cast<int>(characters.size());
    for (const char character : characters) {
      caps.push_back({Cell(row, half, 2), {character}, CharacterKey(character)});
      half += 2;
    }
  }
  AddControlCaps(caps);
  return caps;
}

void KitInputPanel::AddControlCaps(std::vector<Cap>& caps) const {
  struct Switch {
    std::string_view label;
    Layer layer;
  };
  // For each layer, where the shift key and the mode key lead.
  constexpr Switch kSwitches[][2] = {
      {{"abc", Layer::Small}, {"+#?", Layer::Signs}},
      {{"ABC", Layer::Capitals}, {"+#?", Layer::Signs}},
      {{"ABC", Layer::Capitals}, {"ÀÉÖ", Layer::AccentedCapitals}},
      {{"àéö", Layer::AccentedSmall}, {"ABC", Layer::Capitals}},
      {{"ÀÉÖ", Layer::AccentedCapitals}, {"abc", Layer::Small}},
  };
  const auto& [shift, mode] = kSwitches[static_cast<int>(layer_)];
  caps.push_back({Cell(3, 0, kWideKey), Utf8ToWindows1252(shift.label), Key::None, shift.layer});
  caps.push_back({Cell(3, kHalvesPerRow - kWideKey, kWideKey), "Del", Key::Backspace});

  int half = 0;
  const auto next = [&](int halves) { return Cell(kRows - 1, std::exchange(half, half + halves), halves); };
  caps.push_back({next(kWideKey), "Esc", Key::Escape});
  caps.push_back({next(kWideKey), Utf8ToWindows1252(mode.label), Key::None, mode.layer});
  caps.push_back({next(2), "", Key::Left});
  caps.push_back({next(5), " ", CharacterKey(' ')});
  caps.push_back({next(2), "", Key::Right});
  caps.push_back({next(2), ".", CharacterKey('.')});
  caps.push_back({next(kWideKey), "OK", Key::Enter});
}

void KitInputPanel::Draw(Painter& painter) {
  KitWidget::Draw(painter);
  for (const Cap& cap : Caps()) {
    const bool lit = IsPressed() && cap.area.Contains(pen_);
    const bool types = TypedCharacter(cap.key).has_value();
    const Colour ink = lit ? theme::kFocusText : theme::kText;
    const Rect face = cap.area.Inset(1);
    painter.FillRoundedRect(face, 2, lit ? theme::kFocus : types ? theme::kWindow : theme::kButton);
    if (cap.label.empty()) {
      painter.FillArrow(face.Centre(), 5, cap.key == Key::Left ? Direction::Left : Direction::Right, ink);
    } else {
      painter.DrawText(face, cap.label, {types ? FontId::Arial15 : FontId::B11Arial, Align::Centre, ink});
    }
  }
}

/// In fast typing the pen may slip off a key. "OK" leads from field to field, and so means another thing each time.
TapTarget KitInputPanel::TargetAt(Point point) const {
  constexpr int kSlip = kRowHeight / 2;
  for (const Cap& cap : Caps()) {
    if (!cap.area.Contains(point)) continue;
    return {cap.area.Inset(-kSlip), cap.key == Key::Enter ? std::to_string(fieldNumber_) : std::string()};
  }
  return KitWidget::TargetAt(point);
}

bool KitInputPanel::OnPenDown(Point point) {
  pen_ = point;
  return true;
}

bool KitInputPanel::OnTap(Point point) {
  for (const Cap& cap : Caps()) {
    if (!cap.area.Contains(point)) continue;
    if (cap.layer) {
      layer_ = *cap.layer;
    } else {
      TheDesktop().PostKey(cap.key);
    }
  }
  return true;
}

}  // namespace plotvista
