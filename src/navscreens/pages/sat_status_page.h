#pragma once

#include "shell/screens/navigation_page.h"

namespace plotvista {

/// The sky plot, a signal bar for each satellite, the kind of fix and the power supply. Needs the ReceiverStores.
class SatStatusPage : public NavigationPage {
 public:
  SatStatusPage();

  void Draw(Painter& painter) override;
  /// The first solution, which the user waits for on this page, brings the map to the new position.
  void OnRefresh() override;

 private:
  bool waitingForGpsTime_;
};

}  // namespace plotvista
