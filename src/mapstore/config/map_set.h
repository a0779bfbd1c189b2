#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "mapstore/config/field_decoders.h"
#include "mapstore/config/layer_control_list.h"
#include "mapstore/config/layer_lines.h"
#include "mapstore/config/poi_icons.h"

namespace plotvista {

/// A pixel of the map image, and the place that it shows.
struct CalibrationPoint {
  std::int32_t pixelX = 0;
  std::int32_t pixelY = 0;
  MapPoint world;
};

/// How the main map wants the view set up.
struct ViewSetup {
  /// Two or three. Whether they make a transform is for the map view to find.
  std::vector<CalibrationPoint> calibration;
  double metricInfo = 0;  ///< The factor in every scale value; above 0.
  std::optional<MapRect> initialView;
};

/// The main map and the additional maps of the open containers, with their layers open. Nothing in it points to
/// anything else in it, so it can be moved.
struct MapSet {
  std::vector<MapInfo> maps;  ///< The main map first.
  std::vector<LayerRecord> layers;
  std::unique_ptr<MapDatabaseSet> databases;  ///< Has the draw order and the display flags already.
  LayerOrder drawOrder;
  LayerOrder inspectionOrder;
  LayerControlList layerControls;
  LabelRulesTable labelRules;
  std::vector<PoiIconTable> poiIcons;

  ViewSetup view;
  MapRect extents;
  /// The owners of the data of the first two maps, in at most nine lines, to be shown at start-up.
  std::vector<std::string> mapDataNotices;
  ProfileFile mainProfile;  ///< For the keys that others read, such as those of the relief.

  std::vector<SearchGroup> searchGroups;
  CityGroups cityGroups;
  SearchDatabase search;
  FieldDecoderTable fieldDecoders;
};

/// Fails when any map's configuration or layers cannot be read, or the main map lacks its view set-up. Names that
/// cannot be read do not fail it: the set then has none. All categories of points of interest start as shown.
Result<MapSet> LoadMapSet(std::string_view mainConfig = kMainConfigMember);

}  // namespace plotvista
