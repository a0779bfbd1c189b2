#include "kit/fonts/custom_fonts.h"

#include <algorithm>
#include <limits>

#include "base/text.h"

namespace plotvista {
namespace {

constexpr int kMaxHeight = 255;
constexpr int kMaxWord = 0xFFFF;
constexpr char kSolid = '\xFF';

/// Once something is amiss the reader has failed for good, and gives nothing but lowest values and empty words.
class WordReader {
 public:
  explicit WordReader(std::string_view text) : text_(text) {}

  std::string_view Word() {
    constexpr std::string_view kSpace = " \t\r\n";
    const std::size_t start = text_.find_first_not_of(kSpace, position_);
    Require(start != std::string_view::npos, "the file ends too early");
    if (!Ok()) return {};
    position_ = std::min(text_.find_first_of(kSpace, start), text_.size());
    return text_.substr(start, position_ - start);
  }

  int Number(int lowest, int highest, std::string_view meaning) {
    const std::optional<int> number = ParseNumber<int>(Word());
    if (Ok() && number && *number >= lowest && *number <= highest) return *number;
    Require(false, "bad " + std::string(meaning));
    return lowest;
  }

  std::string_view RestOfLine() {
    const std::size_t start = position_;
    position_ = std::min(text_.find('\n', start), text_.size() - 1) + 1;
    return Trim(text_.substr(start, position_ - start));
  }

  void Require(bool condition, std::string_view complaint) {
    if (condition || !Ok()) return;
    const auto line = 1 + std::ranges::count(text_.substr(0, position_), '\n');
    failure_ = Failure{"line " + std::to_string(line) + ": " + std::string(complaint)};
  }

  bool Ok() const { return !failure_; }
  const Failure& Error() const { return *failure_; }

 private:
  std::string_view text_;
  std::size_t position_ = 0;
  std::optional<Failure> failure_;
};

Glyph ReadGlyph(WordReader& reader, int width, int height, CustomFonts& owner) {
  std::string& pixels = *owner.pixels.emplace_back(std::make_unique<std::string>());
  for (int y = 0; y < height && width > 0 && reader.Ok(); ++y) {
    const std::string_view row = reader.Word();
    reader.Require(std::ssize(row) >= width, "a row is shorter than its glyph's width");
    for (const char pixel : row.substr(0, width)) pixels.push_back(pixel == '*' ? kSolid : '\0');
  }
  return {width, height, pixels.data()};
}

Font::FontRecord ReadSegment(WordReader& reader, CustomFonts& owner) {
  const int height = reader.Number(1, kMaxHeight, "height");
  const int first = reader.Number(0, kMaxWord, "first character");
  const int last = reader.Number(first, kMaxWord, "last character");
  int widthLeft = 8 * reader.Number(0, kMaxWord, "bytes per line");
  Font::FontRecord segment{first};
  for (int code = first; code <= last && reader.Ok(); ++code) {
    reader.Word();  // The character's code is there for the person who edits the file.
    const int width = reader.Number(0, widthLeft, "glyph width");
    widthLeft -= width;
    segment.glyphs.push_back(ReadGlyph(reader, width, height, owner));
  }
  return segment;
}

void ReadFont(WordReader& reader, CustomFonts& custom) {
  reader.RestOfLine();
  reader.RestOfLine();  // the comment
  const std::string_view names = reader.RestOfLine();
  const int segmentCount = reader.Number(1, kMaxWord, "number of segments");
  const int threshold = reader.Number(0, kMaxWord, "lead-byte threshold");
  std::vector<Font::FontRecord> segments;
  while (std::ssize(segments) < segmentCount && reader.Ok()) segments.push_back(ReadSegment(reader, custom));
  if (!reader.Ok()) return;

  const int height = segments.front().glyphs.front().height;
  const Font font(height, height, std::move(segments), custom.doubleByte ? threshold : Font::kSingleByte);
  for (const std::string_view name : Split(names, ' ')) {
    const auto known = std::ranges::find(kFontCatalog, name, &FontDescription::name);
    if (known == kFontCatalog.end() || known->typeface == Typeface::Symbols) continue;
    custom.fonts.insert_or_assign(static_cast<FontId>(known - kFontCatalog.begin()), font);
  }
}

}  // namespace

Result<CustomFonts> ParseCustomFonts(std::string_view text) {
  using Limits = std::numeric_limits<int>;
  WordReader reader(text);
  CustomFonts custom;
  custom.doubleByte = reader.Number(Limits::min(), Limits::max(), "double-byte flag") != 0;
  const int count = reader.Number(0, kMaxWord, "number of fonts");
  for (int i = 0; i < count && reader.Ok(); ++i) ReadFont(reader, custom);
  if (!reader.Ok()) return reader.Error();
  return custom;
}

}  // namespace plotvista
