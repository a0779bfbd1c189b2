#include "tests/kit/bitmap.h"

#include "base/text.h"

namespace plotvista::test {

Surface MakeBitmap(std::span<const std::string_view> rows) {
  constexpr Colour kNotInPalette = Colour::Rgb(8, 252, 8);
  constexpr std::string_view kDigits = "0123456789ABCDEF";
  std::size_t width = 0;
  for (const std::string_view row : rows) width = std::max(width, row.size());

  Surface bitmap(static_cast<int>(width), static_cast<int>(rows.size()), kNotInPalette);
  bitmap.SetTransparent(kNotInPalette);
  for (int y = 0; y < bitmap.Height(); ++y) {
    for (int x = 0; x < std::ssize(rows[y]); ++x) {
      const std::size_t index = kDigits.find(ToUpper(rows[y][x]));
      if (index != std::string_view::npos) bitmap.At({x, y}) = kPalette[index];
    }
  }
  return bitmap;
}

}  // namespace plotvista::test
