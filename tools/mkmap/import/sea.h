#pragma once

#include <vector>

#include "tools/mkmap/import/geojson.h"

namespace plotvista::mkmap {

/// The rings, by the even-odd rule, of the water that lies to the right of the coastlines. A coast that ends is led to
/// the nearest side of `box`, and the sea closed along the sides. None without a coastline.
std::vector<MapPath> CloseCoastlines(std::vector<MapPath> coastlines, MapRect box);

}  // namespace plotvista::mkmap
