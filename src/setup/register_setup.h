#pragma once

#include "shell/shell.h"

namespace plotvista {

/// Gives the shell the commands that open the setup screens.
void RegisterSetup(Shell& shell);

}  // namespace plotvista
