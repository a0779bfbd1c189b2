#include "platform/display/running_window.h"

#include <X11/Xatom.h>
#include <X11/Xutil.h>

#include <memory>
#include <span>

#include "platform/process.h"

namespace plotvista {
namespace {

struct XDeleter {
  void operator()(Display* server) const { XCloseDisplay(server); }
  void operator()(void* data) const { XFree(data); }
};
using Server = std::unique_ptr<Display, XDeleter>;

/// As the window manager lists them.
std::vector<Window> OpenWindows(Display* server) {
  Atom type = 0;
  int format = 0;
  unsigned long count = 0;
  unsigned long left = 0;
  unsigned char* data = nullptr;
  XGetWindowProperty(server, DefaultRootWindow(server), XInternAtom(server, "_NET_CLIENT_LIST", False), 0, 1 << 16,
                     False, XA_WINDOW, &type, &format, &count, &left, &data);
  const std::unique_ptr<void, XDeleter> owned(data);
  if (type != XA_WINDOW || !data) return {};
  const std::span windows(reinterpret_cast<const Window*>(data), count);
  return {windows.begin(), windows.end()};
}

/// SDL names the class of a window after the program's file.
bool IsOurs(Display* server, Window window) {
  XClassHint names{};
  if (!XGetClassHint(server, window, &names)) return false;
  const std::unique_ptr<void, XDeleter> name(names.res_name);
  const std::unique_ptr<void, XDeleter> kind(names.res_class);
  return ProgramPath().filename() == names.res_class;
}

void Activate(Display* server, Window window) {
  constexpr long kAskedByUser = 2;
  XEvent event{};
  event.xclient = {.type = ClientMessage,
                   .window = window,
                   .message_type = XInternAtom(server, "_NET_ACTIVE_WINDOW", False),
                   .format = 32,
                   .data = {.l = {kAskedByUser, CurrentTime}}};
  XSendEvent(server, DefaultRootWindow(server), False, SubstructureRedirectMask | SubstructureNotifyMask, &event);
}

}  // namespace

bool BringUpRunningWindow() {
  const Server server(XOpenDisplay(nullptr));
  if (!server) return false;
  // A window may close meanwhile, for which Xlib would end the process.
  const XErrorHandler former = XSetErrorHandler([](Display*, XErrorEvent*) { return 0; });
  bool found = false;
  for (const Window window : OpenWindows(server.get())) {
    if (!IsOurs(server.get(), window)) continue;
    Activate(server.get(), window);
    found = true;
  }
  XSetErrorHandler(former);
  return found;
}

}  // namespace plotvista
