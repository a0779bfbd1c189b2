#pragma once

#include <optional>
#include <string_view>

#include "kit/drawing/painter.h"

// What the dials and scales of the pages have in common.

namespace plotvista {

/// Marks the direction of travel.
inline constexpr std::uint32_t kLubberLineDashes = 0x66666666;
inline constexpr char kDestinationFlag = symbol::Waypoint(0);

/// The pixel at `radius` from `centre`, `degrees` clockwise from straight up.
Point PointOnDial(Point centre, double radius, double degrees);

/// "N", "E", "S" or "W" in the current language, for 0, 90, 180 and 270; nothing for other directions.
std::optional<std::string_view> CardinalLetter(int degrees);

/// A character of the symbol font.
void DrawGlyph(Painter& painter, Point centre, char glyph, Colour colour);

}  // namespace plotvista
