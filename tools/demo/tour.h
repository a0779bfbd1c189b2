#pragma once

#include <filesystem>
#include <ostream>

#include "base/result.h"

namespace plotvista::demo {

/// Runs the program on the present `Device` with a screen in memory: waits for a fixed solution, reporting each change
/// of status to `log`, and then saves a picture of each page and of the menus. Fails when no fixed solution comes.
Result<void> PlayTour(const std::filesystem::path& pictureFolder, std::ostream& log);

}  // namespace plotvista::demo
