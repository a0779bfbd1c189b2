#include "shell/menu/customize_popup.h"

#include "core/fields/nav_fields.h"
#include "core/store/settings.h"

namespace plotvista {
namespace {

constexpr Rect kArea{10, 12, 229, 306};

}  // namespace

CustomizePopup::CustomizePopup(Setting<NavFieldKind> field) : ListPopup(kArea, TextId::Customize) {
  KitVerticalList& list = AddList();
  for (const NavFieldChoice& choice : NavDataFieldChoices()) list.AddToEnd(choice.label, static_cast<int>(choice.kind));
  if (!list.SelectId(static_cast<int>(ReadSettings(field)))) list.Select(KitVerticalList::kNone);
  list.onChoose = [this, field](const KitListItem& item) {
    WriteSettings(field, NavFieldKind{item.id});
    Destroy();
  };
}

bool CustomizePopup::OnKey(Key key) {
  // Enter only gets here while no line is selected.
  return ListPopup::OnKey(key == Key::Enter ? Key::Escape : key);
}

}  // namespace plotvista
