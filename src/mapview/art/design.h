#pragma once

#include <span>
#include <string_view>

#include "platform/display/surface.h"

// The artwork as the build reads it from data/artwork, whose README describes the tools.

namespace plotvista::artwork {

enum class Tool { Line, Fill, Box, Plate, Disc, Ring, Glyph, Sign, Outline };

struct Stroke {
  Tool tool;
  Colour colour;
  std::span<const Point> points;
  int value;  ///< a radius or a character code
};

struct Design {
  std::string_view name;
  int number;  ///< as a built-in symbol, or -1
  int width;
  int height;
  std::span<const Stroke> strokes;
};

std::span<const Design> Designs();

/// With its polygons turned clockwise about the middle pixel.
Surface PaintDesign(const Design& design, double degrees = 0);

}  // namespace plotvista::artwork
