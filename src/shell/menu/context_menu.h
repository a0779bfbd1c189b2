#pragma once

#include "kit/desktop.h"
#include "shell/command_id.h"
#include "shell/menu/screen_kind.h"
#include "shell/screens/popup_window.h"

namespace plotvista {

/// What the Menu key opens. It closes before the chosen command runs.
class ContextMenu : public ListPopup {
 public:
  explicit ContextMenu(ScreenKind kind);

  bool OnKey(Key key) override;
  void OnPenOutside() override { Destroy(); }

 private:
  void FitToLines();
  void RunCommand(CommandId command);

  ScreenKind kind_;
  KitVerticalList& list_;
};

inline void OpenContextMenu(ScreenKind kind) { TheDesktop().Add<ContextMenu>(kind); }

}  // namespace plotvista
