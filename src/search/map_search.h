#pragma once

#include <cstddef>
#include <optional>
#include <string_view>

#include "mapview/view/map_objects.h"
#include "search/map_topics.h"
#include "search/search_hit.h"

namespace plotvista {

// Searches of the map's named objects, whether or not the map shows them at present. Main thread only.

/// The first `limit` objects whose names begin with `prefix`, in alphabetical order; case does not count. Of those
/// with one name, the nearest to `origin` comes first. A street's position is half way along its longest piece.
SearchHits FindMapObjectsByName(MapSet& set, const MapTopic& topic, std::string_view prefix,
                                std::optional<LatLon> origin, std::size_t limit);

/// The `limit` nearest objects at any distance, nearest first. Each position is the object's point nearest to `origin`.
SearchHits FindNearestMapObjects(MapSet& set, const MapTopic& topic, LatLon origin, std::size_t limit);

/// For an object that the user has pointed to at `place`, which stands in when the object is a line or an area.
SearchHit DescribeMapObject(MapSet& set, const MapObject& object, LatLon place);

}  // namespace plotvista
