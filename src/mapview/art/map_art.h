#pragma once

#include <cstddef>
#include <string_view>

#include "platform/display/surface.h"

// The pictures of data/artwork. Each has a transparent background and marks the pixel (width / 2, height / 2), which
// is where MapPainter::DrawSymbolBitmap puts it. They last as long as the program.

namespace plotvista {

/// Symbols 0 to 41 are those of waypoints, 0 to 86 those of points of interest. Then come the 22 of a job's features,
/// each followed by its form for an updated feature, and the same pair for grid points.
inline constexpr int kPlainSymbol = 0;
inline constexpr int kFirstJobSymbol = 87;
inline constexpr int kBuiltInSymbolCount = 133;

/// 13 by 13 pixels, cities less. Null for a number without a symbol.
const Surface* BuiltInSymbol(int number);
/// By its name in the artwork, which for the first 87 is the one that maps use.
const Surface* BuiltInSymbol(std::string_view name);

/// The marker of a position that does not move.
inline constexpr int kNoDirectionMarker = 16;
/// 16 by 16 pixels. Markers 0 to 15 are arrows, clockwise from straight up in steps of 22.5 degrees.
const Surface& PositionMarker(int marker);

/// 16 by 16 pixels, pointing that many degrees clockwise from straight up, to the nearest 45.
const Surface& NorthArrow(int degrees);

/// 20 by 16 pixels.
const Surface& CursorPicture();

enum class Shield { Interstate, State, Us, ByLength };
inline constexpr std::size_t kLongestShieldText = 7;
/// 18 by 16 pixels; Shield::ByLength is a box 12 high for a text of `length` characters.
const Surface& ShieldPicture(Shield shield, std::size_t length = 1);

}  // namespace plotvista
