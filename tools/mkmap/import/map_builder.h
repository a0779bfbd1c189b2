#pragma once

#include <span>
#include <vector>

#include "tools/mkmap/encode/container_encoder.h"
#include "tools/mkmap/import/layer_table.h"
#include "tools/mkmap/import/map_options.h"

namespace plotvista::mkmap {

/// All members of a base or detail container: profiles, layers, names and an empty icon set. Fails when the table
/// picks none of the sources.
Result<std::vector<Member>> BuildMap(std::span<const SourceFeature> sources, const LayerTable& table,
                                     const MapOptions& options);

}  // namespace plotvista::mkmap
