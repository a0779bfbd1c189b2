#include "tests/engine/rtk/any_day/shrinker.h"

namespace plotvista::test {

Day Shorten(Day day, Fault fault) {
  const auto accept = [&](const Day& simpler) {
    const bool broken = Play(simpler).Of(fault).epochs > 0;
    if (broken) day = simpler;
    return broken;
  };
  bool shorter = true;
  while (shorter) {
    shorter = false;
    for (int i = static_cast<int>(day.events.size()) - 1; i >= 0; --i) {
      Day simpler = day;
      simpler.events.erase(simpler.events.begin() + i);
      shorter |= accept(simpler);
    }
  }
  for (double Day::*const setting : DaySettings()) {
    Day simpler = day;
    simpler.*setting = Day().*setting;
    if (simpler.*setting != day.*setting) accept(simpler);
  }
  return day;
}

}  // namespace plotvista::test
