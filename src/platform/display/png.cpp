#include "platform/display/png.h"

#include <png.h>

#include "base/bytes.h"

namespace plotvista {

Result<void> SavePng(const Surface& surface, const std::filesystem::path& file, int scale) {
  const int width = surface.Width() * scale;
  const int height = surface.Height() * scale;
  Bytes rgb;
  for (int y = 0; y < height; ++y) {
    for (int x = 0; x < width; ++x) {
      const Colour pixel = surface.At({x / scale, y / scale});
      for (const int part : {pixel.Red(), pixel.Green(), pixel.Blue()}) rgb.push_back(static_cast<std::uint8_t>(part));
    }
  }

  std::error_code reportedByTheWrite;
  std::filesystem::create_directories(file.parent_path(), reportedByTheWrite);
  png_image image{};
  image.version = PNG_IMAGE_VERSION;
  image.width = width;
  image.height = height;
  image.format = PNG_FORMAT_RGB;
  if (!png_image_write_to_file(&image, file.c_str(), 0, rgb.data(), 0, nullptr)) {
    return Failure{"cannot write " + file.string() + ": " + image.message};
  }
  return {};
}

}  // namespace plotvista
