#include "mapview/screens/map_panes.h"

#include "core/fields/nav_fields.h"
#include "core/store/settings.h"
#include "kit/desktop.h"
#include "mapview/screens/map_widget.h"
#include "shell/menu/customize_popup.h"

namespace plotvista {
namespace {

constexpr std::size_t kLongestCursorText = 20;
constexpr std::size_t kLongestStreetName = 23;

std::string CursorText() {
  const CursorInfo& info = TheMapView().Info();
  if (info.elevation) return info.Text();  // Whole, or it would lose its unit.
  return info.names.empty() ? std::string(Text(TextId::Cursor)) : info.Text().substr(0, kLongestCursorText);
}

KitText StreetName(std::size_t line) {
  return [line] {
    const std::vector<std::string>& names = TheMapView().Info().names;
    return line < names.size() ? names[line].substr(0, kLongestStreetName) : std::string();
  };
}

}  // namespace

MapTextPane::MapTextPane(KitText first, KitText second, TextStyle style) : KitWidget(kMapPaneRect, Frame::Thin) {
  SetFill(theme::kWindow);
  const Rect room = Bounds().Inset(6, 5);
  Add<KitLabel>(room.Row(0, 2), std::move(first), style);
  Add<KitLabel>(room.Row(1, 2), std::move(second), style);
}

MapPositionPane::MapPositionPane() : MapTextPane(&CursorText, &FormatLegText) {}

StreetInfoPane::StreetInfoPane() : MapTextPane(StreetName(0), StreetName(1)) {}

MapDataFieldsPane::MapDataFieldsPane() : KitWidget(kMapPaneRect, Frame::Thin) {
  SetFill(theme::kWindow);
  for (std::size_t i = 0; i < fields_.size(); ++i) {
    const Rect area = Bounds().Inset(2, 4).Column(static_cast<int>(i), 2).Inset(2, 0);
    fields_[i] =
        &Add<PageHeader>(area, [i] { return FormatNavField(ReadSettings(setting::MapPageFields[i])).value_or(""); });
  }
  NameFields();
}

void MapDataFieldsPane::NameFields() {
  for (std::size_t i = 0; i < fields_.size(); ++i) fields_[i]->SetFieldByCode(ReadSettings(setting::MapPageFields[i]));
}

void MapDataFieldsPane::SetDataFieldEditing(bool editing) {
  editing_ = editing;
  fields_[1]->SetFocusMode(editing);
  fields_[0]->SetFocusMode(editing);
}

/// Keys only get here while a field has the focus.
bool MapDataFieldsPane::OnKey(Key key) {
  if (key == Key::Escape) {
    SetDataFieldEditing(false);
  } else if (key == Key::Enter) {
    const std::size_t chosen = fields_[0]->HasFocus() ? 0 : 1;
    fields_[1 - chosen]->Caption().TakeFocus();
    TheDesktop().Add<CustomizePopup>(setting::MapPageFields[chosen]);
  } else {
    return key == Key::Left || key == Key::Right || key == Key::Up || key == Key::Down;
  }
  return true;
}

}  // namespace plotvista
