#include "kit/drawing/text_layout.h"

#include <algorithm>

#include "base/text.h"

namespace plotvista {
namespace {

constexpr std::string_view kEllipsis = "...";

/// A line may stick out of its box by the rows that only accents and tails reach.
int LeastHeight(FontId font) { return TextHeight(font) * 4 / 5; }

std::string_view TakeLine(std::string_view& paragraph, const Font& font, int width) {
  std::size_t length = font.Prefix(paragraph, width).size();
  if (length < paragraph.size()) {
    const std::size_t blank = paragraph.rfind(' ', length);
    if (blank != std::string_view::npos && blank > 0) length = blank;
  }
  std::string_view rest = paragraph.substr(length);
  if (length == 0 && !rest.empty()) font.TakeGlyph(rest);
  const std::string_view line = paragraph.substr(0, paragraph.size() - rest.size());
  paragraph = rest.substr(std::min(rest.find_first_not_of(' '), rest.size()));
  return line;
}

std::string Shorten(std::string_view text, FontId font, int width) {
  return std::string(GetFont(font).Prefix(text, width - TextWidth(kEllipsis, font))).append(kEllipsis);
}

/// Fixed-width fields are padded with blanks, which are the first to go when room is short.
std::string_view WithoutPadding(std::string_view text) {
  while (text.starts_with(' ')) text.remove_prefix(1);
  while (text.ends_with(' ')) text.remove_suffix(1);
  return text;
}

FittedText FitLine(std::string_view text, FontId font, int width, int height) {
  while (LeastHeight(font) > height && Describe(font).smaller != font) font = Describe(font).smaller;
  if (TextWidth(text, font) > width) text = WithoutPadding(text);
  for (;; font = Describe(font).smaller) {
    if (TextWidth(text, font) <= width) return {font, {std::string(text)}};
    // The smallest font is hard to read, and worth it only when it shows the whole text.
    const FontId smaller = Describe(font).smaller;
    const bool lastResort = Describe(smaller).smaller == smaller;
    if (lastResort && TextWidth(text, smaller) > width) return {font, {Shorten(text, font, width)}, true};
  }
}

FittedText FitLines(std::string_view text, FontId font, int width, int height) {
  FontId smallest = font;
  while (Describe(smallest).smaller != smallest) smallest = Describe(smallest).smaller;
  // A word that even that one breaks, such as a long path, does not shrink the others.
  const auto fits = [&](std::string_view word) {
    return TextWidth(word, font) <= width || TextWidth(word, smallest) > width;
  };
  const auto fitsUnbroken = [&](std::string_view line) { return std::ranges::all_of(Split(line, ' '), fits); };
  for (;; font = Describe(font).smaller) {
    const std::vector<std::string_view> lines = WrapText(text, font, width, '$');
    const std::size_t room = std::max(1, (height - LeastHeight(font)) / TextHeight(font) + 1);
    const bool isWhole =
        lines.size() <= room && LeastHeight(font) <= height && std::ranges::all_of(Split(text, '$'), fitsUnbroken);
    if (!isWhole && Describe(font).smaller != font) continue;
    FittedText fitted{font, {lines.begin(), lines.end()}, lines.size() > room};
    if (fitted.shortened) {
      fitted.lines.resize(room);
      fitted.lines.back() = Shorten(fitted.lines.back(), font, width);
    }
    return fitted;
  }
}

}  // namespace

std::vector<std::string_view> WrapText(std::string_view text, FontId font, int width, char lineBreak) {
  std::vector<std::string_view> lines;
  for (std::string_view paragraph : Split(text, lineBreak)) {
    do {
      lines.push_back(TakeLine(paragraph, GetFont(font), width));
    } while (!paragraph.empty());
  }
  return lines;
}

FittedText FitText(std::string_view text, const TextStyle& style, int width, int height) {
  return style.multiline ? FitLines(text, style.font, width, height) : FitLine(text, style.font, width, height);
}

}  // namespace plotvista
