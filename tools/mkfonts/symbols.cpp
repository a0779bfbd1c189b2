#include <fstream>
#include <iterator>
#include <sstream>
#include <vector>

#include "base/text.h"
#include "tools/mkfonts/strike.h"

namespace plotvista::mkfonts {
namespace {

std::vector<std::string> Words(const std::string& line) {
  std::istringstream stream(line);
  return {std::istream_iterator<std::string>(stream), {}};
}

/// Reads the rows below a line of headings such as "1:flag 2:box".
bool ReadBlock(std::istream& file, const std::vector<std::string>& headings, int size, Strike& strike) {
  for (int y = 0; y < size; ++y) {
    std::string line;
    std::getline(file, line);
    const std::vector<std::string> rows = Words(line);
    if (rows.size() != headings.size()) return false;
    for (std::size_t i = 0; i < rows.size(); ++i) {
      const std::optional<std::uint8_t> code = ParseNumber<std::uint8_t>(Split(headings[i], ':').front());
      if (!code || std::ssize(rows[i]) != size) return false;
      GlyphImage& glyph = strike.glyphs[*code];
      if (std::ssize(glyph.opacities) != y * size) return false;
      glyph.width = size;
      for (const char pixel : rows[i]) glyph.opacities.push_back(pixel == '#' ? 255 : 0);
    }
  }
  return true;
}

}  // namespace

Result<Strike> ReadSymbols(const std::filesystem::path& drawing, const FontDescription& font) {
  std::ifstream file(drawing);
  if (!file) return Failure{"cannot read " + drawing.string()};
  Strike strike{font.height};
  for (std::string line; std::getline(file, line);) {
    if (Trim(line).empty() || line.starts_with(';')) continue;
    if (!ReadBlock(file, Words(line), font.height, strike)) {
      return Failure{drawing.string() + ": malformed glyphs below \"" + line + '"'};
    }
  }
  return strike;
}

}  // namespace plotvista::mkfonts
