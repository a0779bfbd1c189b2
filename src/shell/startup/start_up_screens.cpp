#include "shell/startup/start_up_screens.h"

#include <algorithm>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "platform/files/volumes.h"
#include "shell/contrast.h"
#include "shell/screens.h"
#include "shell/startup/splash_picture.h"

namespace plotvista {
namespace {

constexpr int kNoticeRefreshes = 7;
constexpr int kDisclaimerRefreshes = 11;
constexpr int kMargin = 6;

/// These texts break their lines with line feeds.
KitLabel& AddCentredText(KitWidget& screen, Rect area, TextId id, FontId font) {
  std::string text(Text(id));
  std::ranges::replace(text, '\n', '$');
  return screen.Add<KitLabel>(area, text, TextStyle{.font = font, .align = Align::Centre, .multiline = true});
}

void AddBand(KitWidget& screen, Rect area, TextId id, FontId font) {
  KitLabel& band = AddCentredText(screen, area, id, font);
  band.SetFill(theme::kTitleBar);
  band.Style().colour = theme::kTitleText;
}

bool HandleContrastKey(Key key) {
  if (key != Key::Left && key != Key::Right) return false;
  const int contrast = ReadSettings(setting::Contrast) + (key == Key::Left ? 1 : -1);
  WriteSettings(setting::Contrast, std::clamp(contrast, 0, kHighestContrast));
  ApplyDisplayContrast();
  return true;
}

bool AskForLanguageOnce() { return !ReadSettings(setting::LanguageChosen) && TheShell().Run(CommandId::FirstLanguage); }

void OpenStartPageOrWarning() {
  if (GetCurrentFix()) return OpenStartPage();
  TheDesktop().Add<NotInitializedScreen>();
}

}  // namespace

void ShowFirstScreen() {
  ApplyDisplayContrast();
  TheDesktop().Add<Backdrop>();
  if (ReadSettings(setting::StartKind) == StartKind::SkipSplash) {
    WriteSettings(setting::StartKind, StartKind::Normal);
    OpenStartPageOrWarning();
  } else {
    TheDesktop().Add<SplashScreen>();
  }
}

bool StartUpScreen::OnKey(Key key) {
  if (key == Key::Enter) Proceed();
  return true;
}

void StartUpScreen::OnRefresh() {
  if (--refreshesLeft_ == 0) TimeOut();
}

void StartUpScreen::TimeOut() {
  Expire();
  Proceed();
}

SplashScreen::SplashScreen() : StartUpScreen(kNoticeRefreshes) {}

void SplashScreen::Draw(Painter& painter) { DrawSplashBitmap(painter); }

void SplashScreen::Proceed() {
  Destroy();
  if (!TheShell().Queries().copyrightLines().empty()) {
    TheDesktop().Add<CopyrightScreen>();
  } else if (!AskForLanguageOnce()) {
    OpenStartPage();
  }
}

CopyrightScreen::CopyrightScreen() : StartUpScreen(kNoticeRefreshes) {
  Rect room = Client();
  AddBand(*this, room.CutTop(2 * (TextHeight(FontId::ComicSans16) + kMargin)), TextId::DatabaseCopyrightNotices,
          FontId::ComicSans16);
  std::string notices;
  for (const std::string& line : TheShell().Queries().copyrightLines()) notices += line + '\n';
  Add<KitTextBox>(room.Inset(0, kMargin), notices, TextStyle{FontId::BArial16, Align::Centre}, Frame::None);
}

bool CopyrightScreen::OnKey(Key key) { return HandleContrastKey(key) || StartUpScreen::OnKey(key); }

void CopyrightScreen::Proceed() {
  Destroy();
  if (!AskForLanguageOnce()) TheDesktop().Add<DisclaimerScreen>();
}

DisclaimerScreen::DisclaimerScreen() : StartUpScreen(kDisclaimerRefreshes) {
  constexpr int kPromptHeight = 78;
  WriteSettings(setting::StartKind, StartKind::Normal);
  Rect room = Client();
  AddBand(*this, room.CutTop(TextHeight(FontId::ComicSans16) + 2 * kMargin), TextId::WarningCaps, FontId::ComicSans16);
  AddCentredText(*this, room.CutBottom(kPromptHeight), TextId::PressEnterToAgree, FontId::BArial16).SetFocusable(true);
  AddCentredText(*this, room.Inset(kMargin), TextId::Disclaimer, FontId::ComicSans16);
}

bool DisclaimerScreen::OnKey(Key key) { return HandleContrastKey(key) || StartUpScreen::OnKey(key); }

void DisclaimerScreen::Proceed() {
  if (ReadSettings(setting::DataVolume) == DataVolume::Card && !IsVolumeWritable(Volume::Card)) {
    const TextId fault = IsVolumePresent(Volume::Card) ? TextId::CardWriteProtected : TextId::NoSdCard;
    ShowMessage(FormatPattern("%s$%s", {Text(fault), Text(TextId::LoggingToInternal)}), TextId::Attention);
  }
  Destroy();
  OpenStartPageOrWarning();
}

void DisclaimerScreen::TimeOut() { RequestExit(); }

NotInitializedScreen::NotInitializedScreen() {
  AddTitle(TextId::AttentionCaps, false, Align::Centre);
  AddCentredText(*this, Client(), TextId::UnitNotInitialized, FontId::BArial16);
}

bool NotInitializedScreen::OnKey(Key key) {
  Destroy();
  OpenStartPage();
  if (key == Key::Enter) TheShell().Run(CommandId::ChooseRegion);
  return true;
}

bool NotInitializedScreen::OnTap(Point) { return OnKey(Key::Enter); }

void Backdrop::Draw(Painter& painter) { DrawSplashBitmap(painter); }

bool Backdrop::OnKey(Key key) {
  if (key == Key::Menu) OpenContextMenu(ScreenKind::Other);
  return true;
}

void Backdrop::OnFocusGained() { OpenStartPage(); }

}  // namespace plotvista
