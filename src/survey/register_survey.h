#pragma once

#include "shell/shell.h"

namespace plotvista {

/// Gives the shell the Survey key and the menu lines for the base station and for RTK. A unit is a rover or a base,
/// never both, so each hides the other's.
void RegisterSurvey(Shell& shell);

}  // namespace plotvista
