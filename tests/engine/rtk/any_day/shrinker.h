#pragma once

#include "tests/engine/rtk/any_day/player.h"

namespace plotvista::test {

/// The shortest script found that still has the fault: events dropped, and settings as usual where that does not
/// matter.
Day Shorten(Day day, Fault fault);

}  // namespace plotvista::test
