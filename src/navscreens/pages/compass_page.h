#pragma once

#include <functional>

#include "navscreens/pages/directions.h"
#include "navscreens/pages/field_page.h"

namespace plotvista {

/// Four fields above a rose that turns with the course. The needle points to the destination, or else north. Lining up
/// the marker of the sun or the moon with the real one makes it a compass for a user who stands still.
class CompassPage : public FieldPage {
 public:
  CompassPage();

  void Draw(Painter& painter) override;

 private:
  DirectionReader directions_;
};

/// The survey's side of a stakeout.
struct StakeoutLinks {
  std::function<void()> openStakeoutScreen;
  std::function<void()> openSessionScreen;
  /// Metres to the target; nothing without one, or without a fix.
  std::function<std::optional<double>()> distance;
};

/// The compass on the way to a point that is being staked out. It is outside the page cycle and has no menu: Next Page
/// replaces it by the stakeout screen, Survey opens the session screen above it, and Esc gives up the target.
class StakeoutCompassPage : public CompassPage {
 public:
  /// With `autoSwitch`, the stakeout screen also takes over within a metre of the target.
  StakeoutCompassPage(StakeoutLinks links, bool autoSwitch)
      : links_(std::move(links)), stakeoutAutoSwitch_(autoSwitch) {}

  bool OnKey(Key key) override;
  void OnRefresh() override;

 private:
  void SwitchToStakeoutScreen();

  StakeoutLinks links_;
  bool stakeoutAutoSwitch_;
};

}  // namespace plotvista
