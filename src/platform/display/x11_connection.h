#pragma once

struct SDL_Window;

namespace plotvista {

/// Sets `lost` when the X server of the window goes away, where Xlib would otherwise end the process at once. Only the
/// thread that uses the window touches it. Nothing happens on another kind of desktop: SDL then reports its end.
void WatchX11Connection(SDL_Window* window, bool& lost);

/// Whether an X server's screen has become too small for the window. Of a screen that is turned SDL does not hear.
bool HasOutgrownX11Screen(SDL_Window* window);

}  // namespace plotvista
