#pragma once

#include "navscreens/pages/field_page.h"

namespace plotvista {

/// Four fields, a speedometer and the trip odometer.
class SpeedPage : public FieldPage {
 public:
  SpeedPage();
};

/// A half-circle speedometer. Its scale grows with the speed at once, and shrinks some seconds after it.
class SpeedDial : public KitWidget {
 public:
  explicit SpeedDial(Rect bounds);

  void Draw(Painter& painter) override;
  void OnRenew() override { TakeReading(); }

 private:
  void TakeReading();

  // In 180ths of the speed unit.
  std::optional<int> speed_;
  int peak_ = 0;
};

}  // namespace plotvista
