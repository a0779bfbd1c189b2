#pragma once

#include <optional>
#include <vector>

#include "mapstore/elevation/relief_level.h"
#include "mapstore/profile/profile_file.h"

namespace plotvista {

/// The levels in the sections "BLX0" to "BLX9" of a profile, with every value brought into its range. Nothing when a
/// level lacks the name of one of its files.
std::optional<std::vector<ReliefLevelSettings>> ReadReliefConfig(const ProfileFile& profile);

}  // namespace plotvista
