#pragma once

#include <optional>
#include <string_view>

#include "mapview/art/map_art.h"
#include "mapview/gfx/map_painter.h"

// What the style numbers of a map's layers look like. `current` is the layer's own colour, which some styles use.

namespace plotvista {

namespace line_style {
inline constexpr int None = 0;
inline constexpr int Single = 19;  ///< also stands in for an unknown number
inline constexpr int Route = 34;
inline constexpr int ActiveLeg = 35;
}  // namespace line_style

namespace area_style {
inline constexpr int Solid = 2;
inline constexpr int Outline = 8;  ///< also stands in for an unknown number
}  // namespace area_style

namespace point_style {
inline constexpr int Dot = 25;            ///< also stands in for an unknown number
inline constexpr int Name = 31;           ///< no picture: the feature's name is centred on the point
inline constexpr int FirstMapIcon = 256;  ///< this plus n is icon n of the map's icon set
}  // namespace point_style

/// Nothing for line_style::None.
std::optional<CasedPen> LinePen(int style, Colour current);
void DrawStyledLine(MapPainter& painter, int style, Segment segment, Colour current = colour::Black);

struct AreaFill {
  std::optional<Colour> fill;
  std::optional<CasedPen> outline;
};
AreaFill AreaStyle(int style, Colour current);

/// Null for a style that has no picture.
const Surface* PointSymbol(int style);

/// For a layer of texts.
FontId TextLayerFont(int style);

/// How a label looks: a text, maybe on a picture.
struct LabelStyle {
  const Surface* picture = nullptr;
  MapTextStyle text;

  /// Of the text and the picture together.
  int Width(std::string_view label) const;
  int Height() const;
};

inline constexpr LabelStyle kLabelStyle = {nullptr, {.backing = TextBacking::Halo}};
/// For a road number of `length` characters.
LabelStyle ShieldStyle(Shield shield, std::size_t length);

/// Both centred on the point.
void DrawSymbolAndText(MapPainter& painter, const LabelStyle& style, Point centre, std::string_view text);

}  // namespace plotvista
