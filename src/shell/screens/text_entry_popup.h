#pragma once

#include <functional>
#include <string>

#include "kit/controls/edit_string.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// A whole screen for typing one free text, with the input panel. Esc takes back what was typed; with nothing to take
/// back, it cancels.
class TextEntryPopup : public TitledDialog {
 public:
  static constexpr int kLongestText = 119;
  /// Gets the text on Enter, after the popup has closed.
  using Receiver = std::function<void(const std::string&)>;

  /// An `initial` text beyond `lengthLimit` is left out, and Enter on the empty field then leaves it as it was. `note`
  /// stands below the field.
  TextEntryPopup(KitText title, int lengthLimit, std::string_view initial, Receiver onEnter = {}, KitText note = {});

  KitEditString& Field() { return field_; }
  const std::string& GetEntryFieldText() const { return field_.GetText(); }

  bool OnKey(Key key) override;

 protected:
  /// On Enter. A screen that may refuse the text overrides it, and stays open then.
  virtual void Accept();

 private:
  void ShowInitialText();

  KitEditString& field_;
  std::string initial_;
  bool initialLeftOut_;
  Receiver onEnter_;
};

}  // namespace plotvista
