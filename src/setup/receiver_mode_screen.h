#pragma once

#include "forms/form_screen.h"

namespace plotvista {

/// Whether the unit navigates, surveys in real time, or records for post-processing.
class ReceiverModeScreen : public FormScreen {
 public:
  ReceiverModeScreen();
};

/// Puts the receiver mode of the settings in use: the survey menus, the corrections and the checks on data collection.
void ApplyReceiverMode();

}  // namespace plotvista
