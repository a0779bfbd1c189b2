#include "platform/display/x11_connection.h"

#include <SDL.h>
#include <SDL_syswm.h>

#include "platform/failure_log.h"

void plotvista::WatchX11Connection(SDL_Window* window, bool& lost) {
  SDL_SysWMinfo info;
  SDL_VERSION(&info.version);
  if (SDL_GetWindowWMInfo(window, &info) != SDL_TRUE || info.subsystem != SDL_SYSWM_X11) return;
  // Xlib calls the first handler and then the second, and its own would each end the process.
  XSetIOErrorHandler([](Display*) {
    ReportFailure({"the X server has gone"});
    return 0;
  });
  const auto onLoss = [](Display*, void* flag) { *static_cast<bool*>(flag) = true; };
  XSetIOErrorExitHandler(info.info.x11.display, onLoss, &lost);
}
