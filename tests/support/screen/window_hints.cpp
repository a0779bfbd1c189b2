// Apart, since the macros of the X headers clash with the test framework.

#include <X11/Xlib.h>
#include <X11/Xutil.h>

#include "tests/support/screen/virtual_desktop.h"

namespace plotvista::test {

bool VirtualDesktop::IsPointedOut(const std::string& title) const {
  const std::unique_ptr<::Display, decltype(&XCloseDisplay)> server(XOpenDisplay(nullptr), XCloseDisplay);
  const ::Window window = std::stoul(Xdotool({"search", "--name", title}));
  const std::unique_ptr<XWMHints, decltype(&XFree)> hints(XGetWMHints(server.get(), window), XFree);
  return hints && (hints->flags & XUrgencyHint) != 0;
}

}  // namespace plotvista::test
