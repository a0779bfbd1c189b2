#pragma once

#include "shell/shell.h"

namespace plotvista {

/// The "GOTO" line of the menu, the `WaypointFinder`, and the detail screens among the `MapPlugins`. Both must exist.
void RegisterSearch(Shell& shell);

}  // namespace plotvista
