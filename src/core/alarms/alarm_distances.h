#pragma once

#include <span>

#include "core/store/setting_values.h"
#include "texts/texts.h"

namespace plotvista {

struct AlarmDistance {
  TextId label;
  float metres;
};

inline constexpr std::size_t kAlarmPresetCount = 7;

/// The distances offered for the arrival, anchor and cross-track alarms, by preset code. Code 0 is "Off".
std::span<const AlarmDistance, kAlarmPresetCount> AlarmDistanceTable(DistanceUnit unit);

}  // namespace plotvista
