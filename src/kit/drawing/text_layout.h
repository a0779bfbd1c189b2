#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "kit/fonts/font.h"
#include "platform/display/colour.h"

namespace plotvista {

enum class Align { Left, Centre, Right };

struct TextStyle {
  FontId font = FontId::BArial13;
  Align align = Align::Left;
  Colour colour = colour::Black;
  bool multiline = false;  ///< "$" starts a new line, and long lines wrap
};

/// The lines of `text`: broken at each `lineBreak`, and between words where wider than `width` pixels. A word that
/// is wider by itself is broken too.
std::vector<std::string_view> WrapText(std::string_view text, FontId font, int width, char lineBreak);

struct FittedText {
  FontId font;
  std::vector<std::string> lines;
  bool shortened = false;  ///< the last line ends in "..." in place of the rest
};

/// Makes a text fit a box: in the style's font if possible, else in a smaller one, else shortened.
FittedText FitText(std::string_view text, const TextStyle& style, int width, int height);

}  // namespace plotvista
