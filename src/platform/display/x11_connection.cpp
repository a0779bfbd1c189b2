#include "platform/display/x11_connection.h"

#include <SDL.h>
#include <SDL_syswm.h>
#include <poll.h>

#include "platform/failure_log.h"

namespace {

/// Null on another kind of desktop.
Display* X11ConnectionOf(SDL_Window* window) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  const bool isX11 = SDL_GetWindowWMInfo(window, &info) == SDL_TRUE && info.subsystem == SDL_SYSWM_X11;
  return isX11 ? info.info.x11.display : nullptr;
}

}  // namespace

void plotvista::WatchX11Connection(SDL_Window* window, bool& lost) {
  Display* const connection = X11ConnectionOf(window);
  if (!connection) return;
  // Xlib calls the first handler and then the second, and its own would each end the process.
  XSetIOErrorHandler([](Display*) {
    ReportFailure({"the X server has gone"});
    return 0;
  });
  const auto onLoss = [](Display*, void* flag) { *static_cast<bool*>(flag) = true; };
  XSetIOErrorExitHandler(connection, onLoss, &lost);
  // Of each property that changes there, as many do when the desktop ends, SDL asks for the name. Without an answer it
  // crashes.
  XSelectInput(connection, DefaultRootWindow(connection), NoEventMask);
}

bool plotvista::AwaitX11Event(SDL_Window* window, int milliseconds) {
  Display* const connection = X11ConnectionOf(window);
  if (!connection) return false;
  pollfd server{.fd = ConnectionNumber(connection), .events = POLLIN, .revents = 0};
  if (XPending(connection) == 0) poll(&server, 1, milliseconds);
  return true;
}

bool plotvista::HasOutgrownX11Screen(SDL_Window* window) {
  Display* const connection = X11ConnectionOf(window);
  XWindowAttributes screen;
  if (!connection || XGetWindowAttributes(connection, DefaultRootWindow(connection), &screen) == 0) return false;
  int width = 0;
  int height = 0;
  SDL_GetWindowSize(window, &width, &height);
  return width > screen.width || height > screen.height;
}
