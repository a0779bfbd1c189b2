#pragma once

#include "navscreens/pages/directions.h"
#include "navscreens/pages/field_page.h"

namespace plotvista {

/// Four fields above the road view, whose range the zoom keys change.
class RoadPage : public FieldPage {
 public:
  RoadPage();

  bool OnKey(Key key) override;
};

/// The way being followed as a road, seen from the unit along its course, under a compass band.
class RoadView : public KitWidget {
 public:
  explicit RoadView(Rect bounds) : KitWidget(bounds, Frame::Thin) {}

  void Draw(Painter& painter) override;

 private:
  DirectionReader directions_;
};

}  // namespace plotvista
