#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "mapstore/config/layer_control.h"
#include "mapstore/config/layer_order.h"

namespace plotvista {

inline constexpr std::size_t kLongestMapName = 18;

enum class MapType { None, Other, NavMarine, MarineBase, StreetRoute };

enum class MapDrawing { Hidden, OutlineOnly, BaseMap, Drawn };

/// The passes in which all maps are drawn, in order. The last has no layers.
enum class DrawPass { Ordinary, Symbols, Boxes, Outlines };

/// The roads of one class get shields. Types 0 to 4 are known.
struct HighwayShield {
  int roadClass = 0;
  int shieldType = 0;

  bool operator==(const HighwayShield&) const = default;
};

struct NavAidRange {
  int range = 0;
  std::uint16_t style = 0;
};

/// One map of the set. A base map is drawn everywhere. A regional map is drawn while the view is close enough and
/// centred within its outline's box; otherwise only its outline is.
struct MapInfo {
  static constexpr std::size_t kCustomColourSlots = 7;

  bool loaded = false;  ///< If not, the map is never drawn.
  bool isBaseMap = false;
  std::string name;
  std::string version;
  std::string identifier;
  int versionNumber = 0;  ///< "2.5" is 2500 and "2.0" is 2000, but "2" is 2.
  MapType type = MapType::None;
  std::vector<std::string> notices;

  IndexRange layers;
  IndexRange searchGroups;
  DrawGroups drawGroups;
  LayerControl layerControl;

  bool greyOnly = false;       ///< The map view then chooses colours for water, parks and roads.
  bool hasOwnColours = false;  ///< An additional map that is not a sea chart.
  /// By feature class, for layers of `kStylePerFeature`.
  StyleRangeTable pointStyles;
  StyleRangeTable lineStyles;
  StyleRangeTable areaStyles;
  std::uint8_t backgroundColour = kYellowColour;  ///< In marine use.
  /// As 0xRGB. Slots 1 to 6 stand for the colours 9 to 14.
  std::array<std::optional<std::uint16_t>, kCustomColourSlots> customColours;

  // The rest is read for regional maps only.

  std::vector<int> searchedGroups;  ///< Counted from the map's first search group, as is the next.
  int addressGroup = -1;
  bool symbolLayersOff = false;  ///< While it is in view, no symbol layers but points of interest are drawn.
  NavAidRange navAidRange;
  std::optional<HighwayShield> highwayShield;
  /// The widest scale at which it is drawn. The map view changes it with the map-detail setting.
  double startScale = -1;
  MapRect boundingBox;
  std::vector<MapPoint> outline;  ///< Not closed.
  MapRect outlineBox;
  bool outlineIsBox = false;

  MapDrawing drawState = MapDrawing::Hidden;

  /// Sets `drawState`. A negative level counts as too wide for any regional map.
  void UpdateVisibility(const MapRect& view, int level);
  bool IsActiveAtLevel(int level) const;
  bool LayersAreDrawn() const { return drawState == MapDrawing::BaseMap || drawState == MapDrawing::Drawn; }
  /// The stretch of the draw order to draw in a pass; nothing when there is none or the layers are not drawn.
  std::optional<IndexRange> BeginDrawPass(DrawPass pass) const;
};

/// Fills in what the map's own profile says. False, leaving it not loaded, for a regional map without a bounding box.
bool ReadMapInfo(const MapConfig& map, MapInfo& info);

}  // namespace plotvista
