#include "engine/rtk/observe/base_rover_table.h"

namespace plotvista::engine {

void BaseRoverTable::Side::Store(SvIndex sv, WeekMs time, double value) {
  valid.Set(sv);
  stamps[sv] = time;
  values[sv] = value;
}

void BaseRoverTable::expireSvTimeSets(WeekMs time) {
  constexpr int kLifeMs = 120000;
  for (Side* side : {&base, &rover}) {
    for (const SvIndex sv : side->valid) {
      if (std::abs(DifferenceMs(time, side->stamps[sv])) > kLifeMs) side->valid.Reset(sv);
    }
  }
}

void BaseRoverTable::setRoverValue(SvIndex sv, double value) {
  base.valid.Set(sv);
  rover.valid.Set(sv);
  base.values[sv] = 0;
  rover.values[sv] = value;
}

void BaseRoverTable::addRoverValue(SvIndex sv, double value) {
  if (bothValid().Test(sv)) {
    rover.values[sv] += value;
  } else {
    setRoverValue(sv, value);
  }
}

}  // namespace plotvista::engine
