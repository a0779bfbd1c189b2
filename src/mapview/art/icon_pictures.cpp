#include "mapview/art/icon_pictures.h"

#include "mapview/art/map_art.h"
#include "mapview/gfx/map_colours.h"

namespace plotvista {

std::optional<Surface> IconPicture(const IconBitmap& icon) {
  const int depth = icon.bitsPerPixel;
  const std::optional<std::size_t> size = icon.StoredSize();
  if (!size || depth > 4 || icon.image.size() < *size) return std::nullopt;

  const int pixelsPerByte = 8 / depth;
  const int bytesPerColumn = static_cast<int>(*size) / icon.width;
  Surface picture(icon.width, icon.height);
  for (int x = 0; x < icon.width; ++x) {
    for (int y = 0; y < icon.height; ++y) {
      const unsigned byte = icon.image[x * bytesPerColumn + y / pixelsPerByte];
      const int shift = 8 - depth * (y % pixelsPerByte + 1);
      picture.At({x, y}) = SlotColour(byte >> shift & ((1U << depth) - 1));
    }
  }
  if (!icon.mask.empty()) picture.SetTransparent(colour::White);
  return picture;
}

std::optional<Surface> ReadIconPicture(IconSetKind kind, int position) {
  const std::optional<IconBitmap> icon = IconSets::Exists() ? ReadIconImage(kind, position) : std::nullopt;
  return icon ? IconPicture(*icon) : std::nullopt;
}

Surface GetWaypointIconImage(int number) {
  if (std::optional<Surface> picture = ReadIconPicture(IconSetKind::Waypoints, number)) return std::move(*picture);
  const Surface* const builtIn = BuiltInSymbol(number);
  return builtIn ? *builtIn : *BuiltInSymbol(kPlainSymbol);
}

}  // namespace plotvista
