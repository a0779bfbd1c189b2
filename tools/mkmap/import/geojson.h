#pragma once

#include <functional>
#include <istream>
#include <map>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "mapstore/vector/map_coordinates.h"

namespace plotvista::mkmap {

/// A feature's properties, in UTF-8. Numbers and truth values are written out.
using Tags = std::map<std::string, std::string, std::less<>>;

using MapPath = std::vector<MapPoint>;

/// A GeoJSON feature (RFC 7946), in map coordinates.
struct SourceFeature {
  std::string description;  ///< By which a message names it: its position from 1, and its name or id.
  Tags tags;
  std::vector<MapPoint> points;
  std::vector<MapPath> lines;
  std::vector<std::vector<MapPath>> polygons;  ///< The outer ring of each first.
};

/// Reads a FeatureCollection, and hands over each feature by itself, as those of a country would not fit into memory
/// together. A failure names the feature, or the place where the text stops being JSON in UTF-8.
Result<void> ReadGeoJson(std::istream& file, const std::function<void(const SourceFeature&)>& take);

}  // namespace plotvista::mkmap
