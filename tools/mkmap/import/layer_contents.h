#pragma once

#include <cstddef>
#include <map>
#include <optional>
#include <string>
#include <utility>
#include <vector>

#include "tools/mkmap/encode/record_encoder.h"
#include "tools/mkmap/import/layer_table.h"
#include "tools/mkmap/import/line_work.h"

namespace plotvista::mkmap {

/// The map view fills no area of more than 5000 points, and clipping adds some.
inline constexpr std::size_t kMostFeaturePoints = 4000;

struct NamedFeature {
  MapFeature feature;
  std::string name;  ///< Windows-1252; may be empty.
};

/// The features of each of a table's layers.
using LayerContents = std::vector<std::vector<NamedFeature>>;

/// Nothing when there is no feature.
std::optional<UnitBox> BoundsOf(const LayerContents& contents);

/// Gives each source to the last layer that wants it in each group, and to the first kind of point of interest.
/// Lines of one name are joined and all are thinned by up to a unit, because a name is only written along a long
/// segment. Large lines and areas are cut, and those too small for the frame's units left out. The sea beside
/// coastlines is added as an area tagged natural=water.
class LayerSorter {
 public:
  /// The table must outlive it.
  LayerSorter(const LayerTable& table, const UnitFrame& frame)
      : table_(table), frame_(frame), contents_(table.layers.size()) {}

  void Add(const SourceFeature& source);
  LayerContents Finish() &&;

 private:
  void AddToLayer(const SourceFeature& source, std::size_t layer);
  void AddPointsOfInterest(const SourceFeature& source);
  void AddLine(std::size_t layer, const std::string& name, const MapPath& path);
  void AddSea();
  void StorePoint(std::size_t layer, const std::string& name, MapPoint point, MapFeature feature);
  void StoreLine(std::size_t layer, const std::string& name, const Polyline& line);
  void StoreArea(std::size_t layer, const std::string& name, const std::vector<MapPath>& rings);

  const LayerTable& table_;
  UnitFrame frame_;
  LayerContents contents_;
  std::map<std::pair<std::size_t, std::string>, std::vector<Polyline>> namedLines_;  ///< By layer and name.
  std::vector<MapPath> coastlines_;
};

}  // namespace plotvista::mkmap
