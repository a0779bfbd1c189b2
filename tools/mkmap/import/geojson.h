#pragma once

#include <functional>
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

/// Reads a FeatureCollection. A failure names the feature, or the place where the text stops being JSON.
Result<std::vector<SourceFeature>> ParseGeoJson(std::string_view text);

}  // namespace plotvista::mkmap
