#include "shell/screens/text_entry_popup.h"

#include <algorithm>

#include "kit/controls/label.h"

namespace plotvista {
namespace {

constexpr Rect kField{9, 57, 230, 81};
constexpr Rect kNote{9, 86, 230, 140};

}  // namespace

TextEntryPopup::TextEntryPopup(KitText title, int lengthLimit, std::string_view initial, Receiver onEnter, KitText note)
    : TitledDialog(std::move(title)),
      field_(Add<KitEditString>(kField, "", std::clamp(lengthLimit, 0, kLongestText))),
      initial_(std::ssize(initial) <= std::min(lengthLimit, kLongestText) ? initial : ""),
      initialLeftOut_(initial_.size() != initial.size()),
      onEnter_(std::move(onEnter)) {
  ShowInitialText();
  Add<KitLabel>(kNote, std::move(note), TextStyle{.font = theme::kBodyFont, .multiline = true});
}

bool TextEntryPopup::OnKey(Key key) {
  if (key == Key::Enter) {
    Accept();
  } else if (key == Key::Escape && field_.GetText() != initial_) {
    ShowInitialText();
  } else {
    return TitledDialog::OnKey(key);
  }
  return true;
}

void TextEntryPopup::ShowInitialText() {
  field_.SetText(initial_);
  field_.SelectAll();
}

void TextEntryPopup::Accept() {
  Destroy();
  const bool untouched = initialLeftOut_ && GetEntryFieldText().empty();
  if (onEnter_ && !untouched) onEnter_(GetEntryFieldText());
}

}  // namespace plotvista
