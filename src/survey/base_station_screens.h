#pragma once

#include <optional>

#include "core/geodesy/position.h"
#include "forms/form_screen.h"

namespace plotvista {

/// Makes the unit a base station, over a mark that is typed, a control point, or wherever the unit finds itself.
class BaseStationSetupScreen : public FormScreen {
 public:
  BaseStationSetupScreen();

 private:
  void AddMarkRows();
  void Start();

  std::optional<GeodeticPosition> mark_;  ///< Nothing for the current position, which is then taken at the start.
  int period_ = 1;                        ///< Seconds between two sets of observations.
  bool withBar_ = false;                  ///< A rover is going to initialise on this station's bar.
};

/// A running base station, which goes on when the screen is left. "Stop" ends it.
class BaseStationStatusScreen : public FormScreen {
 public:
  BaseStationStatusScreen();

 private:
  void AskToStop();
};

}  // namespace plotvista
