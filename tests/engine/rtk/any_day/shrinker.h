#pragma once

#include <functional>

#include "tests/engine/rtk/any_day/player.h"

namespace plotvista::test {

/// The shortest script found that still breaks: without the events that do not matter, and with the usual settings
/// where those of the day do not.
Day Shorten(Day day, const std::function<bool(const Judgement&)>& isBroken);

}  // namespace plotvista::test
