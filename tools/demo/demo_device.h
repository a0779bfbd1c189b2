#pragma once

#include <filesystem>

#include "base/result.h"

namespace plotvista::demo {

/// Where the stand-in receiver puts the links to its two terminals.
std::filesystem::path ReceiverLinkIn(const std::filesystem::path& deviceFolder);
std::filesystem::path CorrectionsLinkIn(const std::filesystem::path& deviceFolder);

/// Gives the present `Device` what it lacks for a demonstration: the maps that the build made, its ports, and settings
/// for a real-time survey in the demo town. What the user has put there or changed stays.
Result<void> PrepareDemoDevice(const std::filesystem::path& deviceFolder, const std::filesystem::path& builtMaps);

}  // namespace plotvista::demo
