#include "mapview/screens/map_customize_list.h"

#include "core/store/settings.h"
#include "kit/desktop.h"
#include "mapview/view/map_view.h"
#include "shell/screens/message_boxes.h"

namespace plotvista {
namespace {

constexpr Rect kArea{30, 100, 209, 199};

constexpr bool NeedsRelief(MapPaneMode mode) {
  return mode == MapPaneMode::HorizontalProfile || mode == MapPaneMode::TerrainProjection;
}

}  // namespace

MapCustomizeList::MapCustomizeList() : ListPopup(kArea, TextId::Customize) {
  const bool relief = TheMapView().World().Relief() != nullptr;
  if (!relief && NeedsRelief(ReadSettings(setting::MapPaneMode))) {
    WriteSettings(setting::MapPaneMode, MapPaneMode::DataFields);
  }
  const MapPaneMode current = ReadSettings(setting::MapPaneMode);
  const std::pair<MapPaneMode, TextId> choices[] = {
      {MapPaneMode::DataFields, current == MapPaneMode::DataFields ? TextId::CustomizeFields : TextId::TwoDataFields},
      {MapPaneMode::StreetInfo, TextId::StreetInfo},
      {MapPaneMode::HorizontalProfile, TextId::HorizProfile},
      {MapPaneMode::TerrainProjection, TextId::TerrainProject},
  };

  KitVerticalList& list = AddList();
  for (const auto& [mode, text] : choices) {
    if (relief || !NeedsRelief(mode)) list.AddToEnd(text, static_cast<int>(mode));
  }
  list.SelectId(static_cast<int>(current));
  list.onChoose = [this](const KitListItem& item) { Choose(MapPaneMode{item.id}); };
}

void MapCustomizeList::Choose(MapPaneMode mode) {
  Destroy();
  if (mode == MapPaneMode::DataFields && ReadSettings(setting::MapPaneMode) == mode) {
    TheDesktop().PostNotice(EditMapDataFields{});
  }
  WriteSettings(setting::MapPaneMode, mode);
  if (NeedsRelief(mode) && ReadSettings(setting::MapOrientation) != MapOrientation::TrackUp) {
    WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
    ShowMessage(TextId::OrientationSetToTrackUp, TextId::Info);
  }
}

}  // namespace plotvista
