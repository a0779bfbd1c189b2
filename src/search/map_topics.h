#pragma once

#include <cstddef>
#include <string>
#include <vector>

#include "mapstore/config/map_set.h"

namespace plotvista {

/// What a search of the map looks through: the search groups of all maps that hold one kind of object.
struct MapTopic {
  /// In the order in which they are offered.
  enum class Kind { Cities, Streets, PointsOfInterest, Parks, Waterways, Other };

  /// Whether a feature with these numbers in that table belongs to the topic.
  bool Includes(const SearchTable& table, int categoryNumber, int subcategoryNumber) const;

  Kind kind = Kind::Other;
  std::string title;                ///< In the current language, unless it is the map's own word.
  std::vector<std::size_t> groups;  ///< Places in the set's search groups; each has a search table.
  // These narrow points of interest down; empty for all. They are names, as each map has numbers of its own.
  std::string category;
  std::string subcategory;
};

/// What the maps of the set offer to be searched.
std::vector<MapTopic> ListMapTopics(const MapSet& set);

/// The next narrower topics, by name: the categories of points of interest, or the subcategories of a category.
std::vector<MapTopic> ListSubtopics(MapSet& set, const MapTopic& topic);

/// The map's word for the objects of a layer, or for those of one subcategory in it.
std::string DescribeObjectKind(MapSet& set, std::size_t layer, int categoryNumber, int subcategoryNumber);

}  // namespace plotvista
