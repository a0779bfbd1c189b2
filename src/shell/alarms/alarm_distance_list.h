#pragma once

#include <optional>

#include "kit/kit_text.h"

namespace plotvista {

struct AlarmDistanceChoice {
  int preset = 0;  ///< 0 is "Off"
  float metres = 0;
};

/// A modal list of the alarm distances in the user's unit, with `currentPreset` selected. Nothing when it is cancelled.
std::optional<AlarmDistanceChoice> ChooseAlarmDistance(KitText title, int currentPreset);

}  // namespace plotvista
