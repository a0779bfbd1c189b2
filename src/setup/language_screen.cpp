#include "setup/language_screen.h"

#include "base/code_page.h"
#include "core/store/settings.h"
#include "kit/desktop.h"
#include "kit/fonts/font_table.h"
#include "shell/startup/start_up_screens.h"

namespace plotvista {
namespace {

/// In the order of Language; UTF-8.
constexpr std::string_view kLanguageNames[] = {"English", "Français", "Deutsch",   "Nederlands", "Suomi",
                                               "Español", "Italiano", "Português", "Svenska"};
static_assert(std::size(kLanguageNames) == static_cast<std::size_t>(Language::Custom));
static_assert(setting::Language.Accepts(static_cast<int>(Language::Custom)));

}  // namespace

LanguageScreen::LanguageScreen(Occasion occasion)
    : ListPopup(kScreenRect, TextId::Language, occasion == Occasion::Setup ? TitleButton::Back : TitleButton::None),
      occasion_(occasion) {
  KitVerticalList& list = AddList({.font = FontId::BArial16});
  for (const std::string_view name : kLanguageNames) list.AddToEnd(Utf8ToWindows1252(name), list.Count());
  const Texts& texts = Texts::Instance();
  if (texts.HasCustomStrings()) list.AddToEnd(texts.GetCustomLanguageName(), static_cast<int>(Language::Custom));
  list.SelectId(ReadSettings(setting::Language));
  list.onChoose = [this](const KitListItem& item) { Choose(static_cast<Language>(item.id)); };
}

bool LanguageScreen::OnKey(Key key) { return occasion_ == Occasion::FirstStart || ListPopup::OnKey(key); }

void LanguageScreen::Choose(Language language) {
  WriteSettings(setting::Language, static_cast<int>(language));
  WriteSettings(setting::LanguageChosen, true);
  ApplyLanguageSetting();
  Destroy();
  if (occasion_ == Occasion::FirstStart) TheDesktop().Add<DisclaimerScreen>();
}

void ApplyLanguageSetting() {
  const Language inUse = Texts::Instance().LoadLanguageTexts(static_cast<Language>(ReadSettings(setting::Language)));
  WriteSettings(setting::Language, static_cast<int>(inUse));
  ApplyFontSettings();
}

}  // namespace plotvista
