#pragma once

#include "mapview/view/map_plugins.h"
#include "shell/shell.h"

namespace plotvista {

/// The menu's lines for jobs and files, the tips and the About screen, and the open job on the map. They need a
/// `JobStore` when they run.
void RegisterJobs(Shell& shell, MapPlugins& map);

}  // namespace plotvista
