#pragma once

#include "navscreens/routes/route_points_screen.h"

namespace plotvista {

/// Lets the user choose the leg to follow, by the point at its end.
class RouteLegsScreen : public RoutePointsScreen {
 public:
  explicit RouteLegsScreen(int route);

  void OnRenew() override { MarkCurrentLeg(); }

 private:
  void MarkCurrentLeg();
  void SelectLegTo(int point);
};

}  // namespace plotvista
