#pragma once

#include "mapview/screens/map_panes.h"
#include "mapview/screens/map_widget.h"
#include "mapview/screens/profile_pane.h"
#include "shell/screens/navigation_page.h"

namespace plotvista {

class Shell;

/// The navigation page with the map. It follows the unit until the user moves the cursor, and again after Esc.
class MapPage : public NavigationPage {
 public:
  MapPage();

  bool OnKey(Key key) override;
  bool OnNotice(const KitNotice& notice) override;
  void OnDestroy() override;

 private:
  /// Null while the data fields are hidden.
  const KitWidget* PaneToShow() const;
  void LayoutMapPagePanels();
  void ShowWhatIsUnderCursor();

  MapView& view_ = TheMapView();
  MapWidget& map_ = Add<MapWidget>();
  MapDataFieldsPane& dataFields_ = Add<MapDataFieldsPane>();
  StreetInfoPane& streets_ = Add<StreetInfoPane>();
  MapPositionPane& position_ = Add<MapPositionPane>();
  ProfilePane& profile_ = Add<ProfilePane>();
};

/// The page and its menu lines. The map view must be open by the time a page is shown.
void RegisterMapPage(Shell& shell);

}  // namespace plotvista
