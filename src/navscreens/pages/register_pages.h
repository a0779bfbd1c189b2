#pragma once

#include "shell/shell.h"

namespace plotvista {

/// Gives the shell every navigation page but the map.
void RegisterNavigationPages(Shell& shell);

}  // namespace plotvista
