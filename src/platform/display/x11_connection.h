#pragma once

struct SDL_Window;

namespace plotvista {

/// Sets `lost` when the X server of the window goes away, where Xlib would otherwise end the process at once. Only the
/// thread that uses the window touches it. Nothing happens on another kind of desktop: SDL then reports its end.
void WatchX11Connection(SDL_Window* window, bool& lost);

/// Waits until the X server of the window sends something, for so long at most. False at once on another kind of
/// desktop. In SDL's own wait, each event that comes in or is pushed has SDL write to the server over a second
/// connection. That one cannot be watched: Xlib would end the process at its loss, whatever is still to be saved.
/// What another thread pushes does not end this wait, but is found after it.
bool AwaitX11Event(SDL_Window* window, int milliseconds);

/// Whether an X server's screen has become too small for the window. Of a screen that is turned SDL does not hear.
bool HasOutgrownX11Screen(SDL_Window* window);

}  // namespace plotvista
