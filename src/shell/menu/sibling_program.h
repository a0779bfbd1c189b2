#pragma once

#include <functional>
#include <string_view>

#include "shell/shell.h"

namespace plotvista {

/// Runs another program of the handheld, such as "lcdcontrol.exe", and returns when it has ended or ours is to end.
/// Keys and the pen do nothing meanwhile. Tells the user when it cannot be started.
void RunSiblingProgram(std::string_view name);

/// While it holds, the window timer's work stands still.
bool IsSiblingProgramRunning();

/// The menu's "DGPS Configuration". That program needs the serial ports for itself: `releasePorts` is called before
/// it and `reopenPorts` after it. Where there is no such program, the ports stay in use.
void RegisterDgpsConfiguration(Shell& shell, std::function<void()> releasePorts, std::function<void()> reopenPorts);

}  // namespace plotvista
