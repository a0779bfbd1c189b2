#pragma once

#include <functional>

#include "forms/form_screen.h"

namespace plotvista {

/// The last steps to the waypoint being navigated to: how far to move the pole north or south and east or west, and how
/// much to cut or fill there. It lies above the session screen, to which Esc leads back; Next Page changes to the
/// compass.
class StakeoutScreen : public FormScreen {
 public:
  /// `logPoint` runs after the screen has closed, on "Store" or the Survey key.
  explicit StakeoutScreen(std::function<void()> logPoint);

  bool OnKey(Key key) override;

 private:
  void Store();
  void ChangeToCompass();

  std::function<void()> logPoint_;
};

/// Whether the compass gives way to the `StakeoutScreen` by itself, near the target.
enum class AutoSwitch { Off, On };

void OpenStakeoutCompass(const std::function<void()>& logPoint, AutoSwitch autoSwitch);

}  // namespace plotvista
