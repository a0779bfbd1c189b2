#pragma once

#include "shell/screens/popup_window.h"

namespace plotvista {

/// The list of languages, each under its own name for itself. Choosing one puts it in use at once.
class LanguageScreen : public ListPopup {
 public:
  enum class Occasion {
    Setup,
    FirstStart,  ///< it cannot be left without a choice, and goes on to the disclaimer
  };

  explicit LanguageScreen(Occasion occasion = Occasion::Setup);

  bool OnKey(Key key) override;

 private:
  void Choose(Language language);

  Occasion occasion_;
};

/// Puts the texts and fonts of the Language setting in use. A language that does not exist becomes English.
void ApplyLanguageSetting();

}  // namespace plotvista
