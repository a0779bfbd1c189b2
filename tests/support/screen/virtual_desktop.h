#pragma once

#include <sys/types.h>

#include <string>
#include <vector>

#include "platform/display/surface.h"
#include "tests/support/temp_folder.h"

namespace plotvista::test {

/// An X server without a monitor (Xvfb). While it lives, $DISPLAY names it, for this process and those it starts.
class VirtualDesktop {
 public:
  VirtualDesktop(int width, int height);
  ~VirtualDesktop();

  bool IsRunning() const { return running_; }
  /// From here on it answers nobody.
  void Freeze() const;

  /// Runs xdotool with these arguments, and returns what it prints.
  std::string Xdotool(std::vector<std::string> arguments) const;
  /// Whether the window with that title has its entry in a panel stand out.
  bool IsPointedOut(const std::string& title) const;
  /// What the desktop shows.
  Surface Capture() const;

 private:
  TempFolder folder_;
  pid_t server_ = 0;
  bool running_ = false;
};

}  // namespace plotvista::test
