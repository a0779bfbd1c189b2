#include "mapview/screens/map_page.h"

#include "core/store/settings.h"
#include "mapview/overlays/terrain_marker.h"
#include "mapview/screens/map_customize_list.h"
#include "mapview/screens/map_go_to.h"
#include "mapview/screens/map_pick_list.h"
#include "mapview/view/map_plugins.h"
#include "shell/shell.h"

namespace plotvista {
namespace {

bool DataFieldsShown() { return ReadSettings(setting::MapDataFieldsShown); }

}  // namespace

MapPage::MapPage() : NavigationPage(ScreenKind::MapPage) {
  map_.onUpdate = [this] { LayoutMapPagePanels(); };
  LayoutMapPagePanels();
}

const KitWidget* MapPage::PaneToShow() const {
  if (!DataFieldsShown()) return nullptr;
  if (view_.CursorActive()) return &position_;
  if (ShownProfile(view_.World())) return &profile_;
  if (ReadSettings(setting::MapPaneMode) == MapPaneMode::StreetInfo && !view_.Info().names.empty()) return &streets_;
  return &dataFields_;
}

void MapPage::LayoutMapPagePanels() {
  const KitWidget* const shown = PaneToShow();
  if (shown != &dataFields_ && dataFields_.IsEditing()) dataFields_.SetDataFieldEditing(false);
  for (KitWidget* const pane : std::initializer_list<KitWidget*>{&dataFields_, &streets_, &position_, &profile_}) {
    pane->SetVisible(pane == shown);
  }
  if (shown != &profile_) return map_.SetScaleNote({});
  profile_.SampleProfile(*ShownProfile(view_.World()));
  map_.SetScaleNote(std::string(Text(TextId::Max)) + FormatProfileElevation(static_cast<float>(profile_.Highest())));
}

bool MapPage::OnKey(Key key) {
  switch (key) {
    case Key::ZoomIn:
    case Key::ZoomOut: return map_.OnKey(key);  // While a data field has the focus.
    case Key::Enter: ShowWhatIsUnderCursor(); return true;
    case Key::Mark: TheShell().Run(CommandId::Mark); return true;
    case Key::Escape:
    case Key::NextPage: {
      const bool hadCursor = view_.CursorActive();
      if (hadCursor) view_.FollowPosition();
      LayoutMapPagePanels();
      return (hadCursor && key == Key::Escape) || NavigationPage::OnKey(key);
    }
    default: return NavigationPage::OnKey(key);
  }
}

void MapPage::ShowWhatIsUnderCursor() {
  if (view_.Info().onJobFeature && TheMapPlugins().showSelectedFeature) {
    TheMapPlugins().showSelectedFeature();
  } else if (view_.Info().HasHighlights()) {
    TheDesktop().Add<MapPickList>();
  }
}

bool MapPage::OnNotice(const KitNotice& notice) {
  if (!notice.As<EditMapDataFields>()) return NavigationPage::OnNotice(notice);
  if (dataFields_.IsVisible()) dataFields_.SetDataFieldEditing(true);
  return true;
}

/// The menus of the other pages, and the alarms, go by whether there is a cursor.
void MapPage::OnDestroy() {
  if (view_.CursorActive()) view_.FollowPosition();
}

void RegisterMapPage(Shell& shell) {
  shell.RegisterPage<MapPage>(PageId::Map);
  shell.RegisterCommand(CommandId::GoToCursor, GoToMapPosition);
  shell.RegisterCommand(
      CommandId::ShowMapInfo, [] { WriteSettings(setting::MapDataFieldsShown, true); }, std::not_fn(DataFieldsShown));
  shell.RegisterCommand(
      CommandId::HideMapInfo, [] { WriteSettings(setting::MapDataFieldsShown, false); }, DataFieldsShown);
  shell.RegisterScreen<MapCustomizeList>(CommandId::CustomizeMap,
                                         [] { return DataFieldsShown() && !TheMapView().CursorActive(); });
}

}  // namespace plotvista
