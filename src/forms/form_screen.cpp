#include "forms/form_screen.h"

#include <algorithm>
#include <cmath>

#include "base/text.h"
#include "core/text/unit_glyphs.h"
#include "texts/format_text.h"

namespace plotvista {
namespace {

constexpr int kRowPadding = 3;
constexpr int kIndent = 4;
constexpr int kRoomForBoth = 210;  ///< Pixels, leaving a gap and the scroll bar.
constexpr FontId kCaptionFont = FontId::BArial15;
constexpr FontId kValueFont = FontId::BArial13;

/// The value stands beside the caption where both fit, and else below it, so that neither is cut in any language.
struct FormRow final : KitListItem {
  bool NeedsTwoLines() const {
    const std::string value = detail.Get();
    return !value.empty() && TextWidth(text.Get(), kCaptionFont) + TextWidth(value, kValueFont) > kRoomForBoth;
  }

  int Height() const override {
    return TextHeight(kCaptionFont) + (NeedsTwoLines() ? TextHeight(kValueFont) : 0) + 2 * kRowPadding;
  }

  void Draw(Painter& painter, Rect row, Colour ink) const override {
    const std::string value = detail.Get();
    Rect captionArea = row.Inset(kIndent, kRowPadding);
    const Rect valueArea = NeedsTwoLines() ? captionArea.CutBottom(TextHeight(kValueFont))
                                           : captionArea.CutRight(TextWidth(value, kValueFont));
    painter.DrawText(captionArea, text.Get(), {.font = kCaptionFont, .colour = ink});
    const Colour valueInk = ink == theme::kText ? theme::kFocus : ink;
    painter.DrawText(valueArea, value, {.font = kValueFont, .align = Align::Right, .colour = valueInk});
  }
};

class CheckedTextPopup : public TextEntryPopup {
 public:
  CheckedTextPopup(KitText title, int lengthLimit, const Binding<std::string>& binding,
                   std::function<Refusal(const std::string&)> refuse)
      : TextEntryPopup(std::move(title), lengthLimit, binding.get(), binding.set), refuse_(std::move(refuse)) {}

 private:
  void Accept() override {
    if (const Refusal refusal = refuse_ ? refuse_(GetEntryFieldText()) : std::nullopt) return ShowError(*refusal);
    TextEntryPopup::Accept();
  }

  std::function<Refusal(const std::string&)> refuse_;
};

std::string WithoutBlanks(std::string_view text) {
  std::string packed(text);
  std::erase(packed, ' ');
  return packed;
}

}  // namespace

EntryFormat<double> NumberFormat(double lowest, double highest, int decimals) {
  const bool hasSign = lowest < 0;
  const int width = static_cast<int>(Format("%.*f", decimals, std::max(-lowest, highest)).size());
  const auto build = [=](double value) {
    EntryField entry{Format("%0*.*f", width, decimals, std::abs(std::clamp(value, lowest, highest)))};
    for (const char c : entry.text) entry.entryMask += c == '.' ? 's' : 'n';
    return hasSign ? EntryField{(value < 0 ? '-' : '+') + entry.text, 't' + entry.entryMask} : entry;
  };
  const auto parse = [=](std::string_view text) -> std::optional<double> {
    const std::optional<double> value = ParseNumber<double>(WithoutBlanks(text));
    const double halfStep = std::pow(10, -decimals) / 2;  // A limit of 1 m is typed as 3.281 feet, which is more.
    if (!value || *value < lowest - halfStep || *value > highest + halfStep) return std::nullopt;
    return std::clamp(*value, lowest, highest);
  };
  return {build, parse, [=] { return FormatText(TextId::EnterNumberBetween, decimals, lowest, decimals, highest); }};
}

bool Succeeded(const Result<void>& result) {
  if (!result) ShowMessage(result.Error().message, TextId::FileError);
  return static_cast<bool>(result);
}

FormScreen::FormScreen(KitText title) : TitledDialog(std::move(title)), list_(Add<KitVerticalList>(Client())) {}

KitListItem& FormScreen::AddAction(KitText caption, std::function<void()> action, KitText value) {
  KitListItem& row = list_.Insert(list_.Count(), std::make_unique<FormRow>());
  row.text = std::move(caption);
  row.detail = std::move(value);
  row.action = std::move(action);
  return row;
}

void FormScreen::AddSwitch(KitText caption, Binding<bool> binding) {
  AddAction(
      std::move(caption), [binding] { binding.set(!binding.get()); },
      [binding] { return Text(binding.get() ? TextId::On : TextId::Off); });
}

void FormScreen::AddText(KitText caption, Binding<std::string> binding, int lengthLimit,
                         std::function<Refusal(const std::string&)> refuse) {
  AddAction(
      caption, [=] { TheDesktop().Add<CheckedTextPopup>(caption, lengthLimit, binding, refuse); }, binding.get);
}

void FormScreen::AddChoiceOfIds(KitText caption, Binding<int> binding, Options options) {
  const auto present = [binding, options] {
    const auto found = std::ranges::find(options, binding.get(), &Option::id);
    return found == options.end() ? "-" : found->text.Get();
  };
  AddAction(
      caption, [=] { TheDesktop().Add<ChoiceList>(caption, options, binding.get(), binding.set); }, present);
}

void FormScreen::AddStatusPanel(std::vector<StatusRow> rows) {
  Rect area = list_.Bounds();
  area.CutTop(Add<StatusPanel>(area, std::move(rows)).Bounds().Height());
  list_.Resize(area);
}

void FormScreen::SetRows(std::function<void()> addRows) {
  addRows_ = std::move(addRows);
  Rebuild();
}

void FormScreen::Rebuild() {
  const int selected = std::max(list_.SelectedIndex(), 0);
  list_.Clear();
  addRows_();
  list_.Select(selected);
}

std::string FormScreen::ForDisplay(const EntryField& entry) {
  std::string text = entry.text;
  const std::size_t afterNumber = text.find_first_not_of("+-.0123456789");
  if (afterNumber != std::string::npos && text[afterNumber] != glyph::kMetres && text[afterNumber] != glyph::kFeet) {
    return text;
  }
  const std::size_t first = text.starts_with('+') || text.starts_with('-') ? 1 : 0;
  while (text.size() > first + 1 && text[first] == '0' && IsDigit(text[first + 1])) text.erase(first, 1);
  return text;
}

}  // namespace plotvista
