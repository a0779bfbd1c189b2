#include "shell/menu/context_menu.h"

#include <algorithm>

#include "base/text.h"
#include "shell/menu/menu_lines.h"
#include "shell/shell.h"

namespace plotvista {
namespace {

/// The menu is as high as its lines need, in the middle of this.
constexpr Rect kContextMenuRect{42, 14, 197, 305};

/// After these, a feature screen would show a job or a feature that is no longer the current one.
constexpr CommandId kEndFeatureScreen[] = {CommandId::NewJob,     CommandId::OpenJob,        CommandId::CloseJob,
                                           CommandId::NewFeature, CommandId::CurrentFeature, CommandId::RepeatFeature};

}  // namespace

ContextMenu::ContextMenu(ScreenKind kind) : ListPopup(kContextMenuRect, TextId::Menu), kind_(kind), list_(AddList()) {
  for (const MenuLine line : ListMenuLines(kind)) {
    list_.AddToEnd(Trim(Text(line.text)), [this, line] { RunCommand(line.command); });
  }
  FitToLines();
}

void ContextMenu::FitToLines() {
  int height = Bounds().Height() - Client().Height();
  for (int row = 0; row < list_.Count() && height + list_.Item(row).Height() <= kContextMenuRect.Height(); ++row) {
    height += list_.Item(row).Height();
  }
  Resize(kContextMenuRect.Centred(kContextMenuRect.Width(), height));
  list_.Resize(Client());
}

bool ContextMenu::OnKey(Key key) {
  if (key != Key::Menu) return ListPopup::OnKey(key);
  list_.Select(0);
  return true;
}

void ContextMenu::RunCommand(CommandId command) {
  Destroy();
  KitWindow* const caller = TheDesktop().FrontWindow();
  if (caller && kind_ == ScreenKind::FeatureScreen && std::ranges::count(kEndFeatureScreen, command) > 0) {
    caller->Destroy();
  }
  TheShell().Run(command);
}

}  // namespace plotvista
