#pragma once

#include <string>
#include <vector>

#include "tests/support/scenario/scenario.h"
#include "tests/support/screen/virtual_desktop.h"

namespace plotvista::test {

/// A unit as ./run prepares it, with the base map and the demo town, that starts at the map page and has one waypoint
/// off the demonstration's walk. The program can run on it in this process, or as the real `plotvista`.
class DemoUnit : public Scenario {
 public:
  DemoUnit();

  /// Until the next start. The start-up screens wait for the user, so they are skipped.
  void PrepareStart();
  /// Starts a go-to to the waypoint from the map page, and gives the keys that did it.
  std::vector<Key> GoToTheWaypoint();
  /// Whether a go-to runs, with the map page in front.
  bool IsNavigatingOnTheMap();
};

/// An X server as large as a tablet's, which the program's window fills.
class WindowDesktop : public VirtualDesktop {
 public:
  WindowDesktop();

  /// The unit's screen, back at its own size.
  Surface UnitScreen() const;
  void Press(const std::vector<Key>& keys) const;
};

}  // namespace plotvista::test
