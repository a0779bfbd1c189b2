#include "tests/support/screen/window_manager.h"

#include <X11/Xatom.h>
#include <X11/Xlib.h>

namespace plotvista::test {

WindowManager::WindowManager(const VirtualDesktop& desktop, const std::string& windowClass)
    : server_(XOpenDisplay(nullptr), XCloseDisplay),
      window_(std::stoul(desktop.Xdotool({"search", "--sync", "--onlyvisible", "--class", "^" + windowClass + "$"}))) {
  ::Display* const server = server_.get();
  XSelectInput(server, DefaultRootWindow(server), SubstructureNotifyMask);
  XChangeProperty(server, DefaultRootWindow(server), XInternAtom(server, "_NET_CLIENT_LIST", False), XA_WINDOW, 32,
                  PropModeReplace, reinterpret_cast<const unsigned char*>(&window_), 1);
  XSync(server, True);
}

bool WindowManager::HasIcon() const {
  int count = 0;
  const std::unique_ptr<Atom, decltype(&XFree)> properties(XListProperties(server_.get(), window_, &count), XFree);
  const std::span names(properties.get(), static_cast<std::size_t>(count));
  return std::ranges::find(names, XInternAtom(server_.get(), "_NET_WM_ICON", False)) != names.end();
}

bool WindowManager::IsWindowWanted() {
  const Atom request = XInternAtom(server_.get(), "_NET_ACTIVE_WINDOW", False);
  bool wanted = false;
  for (int left = XPending(server_.get()); left > 0; --left) {
    XEvent event;
    XNextEvent(server_.get(), &event);
    wanted |= event.type == ClientMessage && event.xclient.window == window_ && event.xclient.message_type == request;
  }
  return wanted;
}

}  // namespace plotvista::test
