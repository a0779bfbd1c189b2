#pragma once

#include "core/geodesy/position.h"
#include "forms/form_screen.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {

/// The first step of giving a unit without a fix its position: a place to start from.
class RegionScreen : public FormScreen {
 public:
  RegionScreen();
};

/// Position, height, date and time, which become the current fix and the clock on "OK".
class PositionInitScreen : public FormScreen {
 public:
  explicit PositionInitScreen(GeodeticPosition start);

 private:
  WeekTime ShownTime() const;
  void Accept();

  GeodeticPosition position_;
  double clockChange_ = 0;  ///< Seconds; the clock runs on while the user types.
};

}  // namespace plotvista
