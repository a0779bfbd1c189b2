#pragma once

namespace plotvista {

/// Has the desktop bring this program's windows to the front that other processes have opened, from wherever they are
/// hidden. False when there is none, or no desktop that can do it: a Wayland one shows only the windows of the asker.
bool BringUpRunningWindow();

}  // namespace plotvista
