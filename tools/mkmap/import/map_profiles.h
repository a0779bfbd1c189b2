#pragma once

#include <vector>

#include "tools/mkmap/encode/container_encoder.h"
#include "tools/mkmap/import/layer_table.h"
#include "tools/mkmap/import/map_options.h"

namespace plotvista::mkmap {

/// The members that describe a map whose features lie within `bounds`: its profiles, and the member by which its sort
/// of container is known. Fails for what the profiles cannot say.
Result<std::vector<Member>> WriteMapProfiles(const LayerTable& table, const MapOptions& options, const MapRect& bounds);

}  // namespace plotvista::mkmap
