#pragma once

#include <filesystem>

#include "mapstore/vector/map_coordinates.h"
#include "platform/display/colour.h"
#include "platform/display/geometry.h"

namespace plotvista::test {

inline constexpr Colour kRasterPaper = Colour::Rgb(232, 216, 176);
inline constexpr Colour kRasterRuling = Colour::Rgb(176, 152, 104);
inline constexpr Colour kRasterMark = Colour::Rgb(255, 0, 128);

/// A picture of ruled paper, with a mark of three by three pixels.
struct TestGeoTiff {
  int width = 300;
  int height = 200;
  Point mark{270, 195};
  MapPoint markAt;  ///< The middle of the mark: east and north in the file's own system.
  double pixelSize = 2e-5;
  int epsg = 4326;  ///< From 4000 to 4999 in degrees, else projected; 0 for a plain TIFF.
  bool tiled = false;
  bool pixelIsPoint = false;
  const char* esriText = nullptr;  ///< The system in ESRI's words. With it, the keys call the model "user-defined".

  void Write(const std::filesystem::path& path) const;
};

}  // namespace plotvista::test
