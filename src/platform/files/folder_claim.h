#pragma once

#include <filesystem>

#include "base/result.h"
#include "platform/descriptor.h"

namespace plotvista {

/// Reserves an existing folder for this program while the descriptor is open, or fails if another program holds it.
/// Each program saves all of its waypoints, routes and settings, so of two on one device folder the last to save would
/// wipe out the other's work. Nothing is left behind by a crash. A file system without locks grants every claim.
Result<Descriptor> ClaimFolder(const std::filesystem::path& folder);

}  // namespace plotvista
