#include "navscreens/pages/instrument_drawing.h"

#include <cmath>

#include "base/angles.h"
#include "texts/texts.h"

namespace plotvista {

Point PointOnDial(Point centre, double radius, double degrees) {
  const double angle = ToRadians(degrees);
  return centre + Point{static_cast<int>(std::lround(radius * std::sin(angle))),
                        static_cast<int>(std::lround(-radius * std::cos(angle)))};
}

std::optional<std::string_view> CardinalLetter(int degrees) {
  switch (degrees) {
    case 0: return Text(TextId::NorthLetter);
    case 90: return Text(TextId::EastLetter);
    case 180: return Text(TextId::SouthLetter);
    case 270: return Text(TextId::WestLetter);
    default: return std::nullopt;
  }
}

void DrawGlyph(Painter& painter, Point centre, char glyph, Colour colour) {
  painter.Unlogged().DrawTextCentred(centre, {&glyph, 1}, FontId::Symbols, colour);
}

}  // namespace plotvista
