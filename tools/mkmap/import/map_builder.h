#pragma once

#include <vector>

#include "tools/mkmap/encode/container_encoder.h"
#include "tools/mkmap/import/layer_contents.h"
#include "tools/mkmap/import/map_options.h"

namespace plotvista::mkmap {

/// Makes a map out of features that come one by one, and keeps of each only what the map will show.
class MapBuilder {
 public:
  /// The table must outlive it.
  MapBuilder(const LayerTable& table, MapOptions options);

  void Add(const SourceFeature& source) { sorter_.Add(source); }
  /// All members of a base or detail container: profiles, layers, names and an empty icon set. Fails when the table
  /// picks none of the features.
  Result<std::vector<Member>> Build() &&;

 private:
  const LayerTable& table_;
  MapOptions options_;
  MapNaming naming_;
  UnitFrame frame_;
  LayerSorter sorter_;
};

}  // namespace plotvista::mkmap
