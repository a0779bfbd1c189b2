#include "tests/engine/rtk/any_day/shrinker.h"

namespace plotvista::test {

Day Shorten(Day day, const std::function<bool(const Judgement&)>& isBroken) {
  const auto accept = [&](const Day& simpler) {
    const bool broken = isBroken(Play(simpler));
    if (broken) day = simpler;
    return broken;
  };

  // From the last event on, as that makes the day shorter too. Again, as one may have mattered for another only.
  for (bool shorter = true; shorter;) {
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
