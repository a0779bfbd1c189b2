#pragma once

#include "shell/shell.h"

namespace plotvista {

/// Gives the shell the Survey key and the menu lines for the base station and for RTK. A unit is a rover or a base,
/// never both, so each hides the other's.
void RegisterSurvey(Shell& shell);

/// For when the unit may have been carried elsewhere unnoticed: closes what shows a base station or an initialisation
/// at the old place, and has the next base station ask for its position. Whether the surveyor has to begin something
/// again.
bool LeaveSurveyedPlace();

/// Again and again: a base station that is carried off must not go on sending where it was.
void WatchBaseStation();

}  // namespace plotvista
