#pragma once

#include <memory>
#include <string>

#include "tests/support/screen/virtual_desktop.h"

struct _XDisplay;

namespace plotvista::test {

/// Stands in for the window manager and the panel of a `VirtualDesktop`, for one window.
class WindowManager {
 public:
  /// Waits for a window of that class, which is how a panel finds the menu entry that it belongs to.
  WindowManager(const VirtualDesktop& desktop, const std::string& windowClass);

  bool HasIcon() const;
  /// Whether someone has asked to have the window brought to the front since the last call.
  bool IsWindowWanted();

 private:
  std::shared_ptr<_XDisplay> server_;
  unsigned long window_;
};

}  // namespace plotvista::test
