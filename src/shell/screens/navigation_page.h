#pragma once

#include <string>

#include "kit/window.h"
#include "shell/menu/screen_kind.h"

namespace plotvista {

/// The base of the nine pages, of which one is open at a time. Next Page and Esc replace it by the following or the
/// preceding page; Menu, Mark and Survey open their screens. A page keeps its state in the settings.
class NavigationPage : public KitDecoratedWindow {
 public:
  /// `kind` chooses the lines of its context menu.
  explicit NavigationPage(ScreenKind kind) : kind_(kind) {}

  /// The title bar that always names the destination.
  KitTitleBar& AddPageTitle();

  bool OnKey(Key key) override;

 private:
  void TurnPage(int direction);

  ScreenKind kind_;
};

/// Opens the page that the settings name.
void OpenStartPage();

/// The Survey key: closes the front window and opens the survey settings, or else uncovers the survey that is open.
void ShowSurveySettingsScreen();

/// "To:" and the name of the waypoint being steered to, at most `width` characters in all.
std::string FormatDestinationText(std::size_t width = 20);

}  // namespace plotvista
