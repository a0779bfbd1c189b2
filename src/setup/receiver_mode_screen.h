#pragma once

#include "forms/form_screen.h"

namespace plotvista {

/// Whether the unit navigates, surveys in real time, or records for post-processing.
class ReceiverModeScreen : public FormScreen {
 public:
  ReceiverModeScreen();
};

/// Puts the receiver mode of the settings in use: the survey menus, the corrections, the checks on data collection and,
/// for post-processing, the recording of every epoch.
void ApplyReceiverMode();

/// The same while the program runs. The raw-data file and the base station of the mode before it end.
void SwitchReceiverMode();

}  // namespace plotvista
