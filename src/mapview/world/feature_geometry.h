#pragma once

#include <optional>
#include <span>

#include "mapstore/config/map_set.h"

// Where the objects that a search finds lie on the map.

namespace plotvista {

/// The feature of a name record of `group`. When the top bit of the record's cell is set, the other bits number another
/// record of the group's table, which has the address.
std::optional<FeatureAddress> FindFeatureRecord(MapSet& set, const SearchGroup& group, const NameRecord& record);

struct FeaturePlace {
  FeatureAddress address;
  MapRect box;
  MapPoint position;  ///< The point of the feature that is nearest to the centre of its box.
};

/// Nothing when the record leads to no readable feature.
std::optional<FeaturePlace> GetFeatureBox(MapSet& set, const SearchGroup& group, const NameRecord& record);

/// The point at a fraction of a line's length on the ground; its start for a fraction outside 0 to 1. Nothing for a
/// feature that is no line.
std::optional<MapPoint> GetPointAlongLine(MapSet& set, const FeatureAddress& address, double fraction);

/// Of at least one point. The fraction is taken to be within 0 to 1.
MapPoint PointAlongPolyline(std::span<const MapPoint> points, double fraction);

}  // namespace plotvista
