#pragma once

#include "core/editing/route_editing.h"
#include "shell/screens.h"

namespace plotvista {

/// A copy of a route's points in a list, above the number, bearing and distance of the leg that ends at the selected
/// one. The Mark key marks a waypoint without leaving it.
class RoutePointsScreen : public TitledDialog {
 public:
  bool OnKey(Key key) override;

 protected:
  /// The list ends at row `listBottom` of the screen, and starts empty.
  RoutePointsScreen(TextId title, int route, int listBottom);

  int Route() const { return route_; }
  RoutePoints& Points() { return points_; }
  KitVerticalList& List() const { return list_; }

 private:
  struct LegTexts {
    std::string number;
    std::string bearing;
    std::string distance;
  };

  LegTexts DescribeSelectedLeg() const;

  int route_;
  RoutePoints points_;
  KitVerticalList& list_;
};

}  // namespace plotvista
