#pragma once

#include "core/store/setting_values.h"
#include "forms/form_screen.h"

// The pages of the setup menu. Each function puts its page on the desktop.

namespace plotvista {

void OpenNavScreensSetup();
void OpenUnitsSetup();
void OpenCoordinateSetup(PositionDisplay display);
void OpenUserDatumSetup(PositionDisplay display);
void OpenUserGridSetup(PositionDisplay display);
void OpenMapSetup();
void OpenMapSelection();
void OpenSimulatorSetup();
void OpenNmeaSetup();
void OpenClearMemoryMenu();

/// Where data files go. It can be changed only while none is being written.
void ChooseStorage();

/// These put changed settings in use.
void ApplyMapSettings();
void ApplyNmeaSettings();

/// An empty form on the desktop.
inline FormScreen& OpenForm(KitText title) { return TheDesktop().Add<FormScreen>(std::move(title)); }

}  // namespace plotvista
