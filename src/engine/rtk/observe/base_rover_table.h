#pragma once

#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/sv_set.h"

namespace plotvista::engine {

/// A modelled delay in metres for each satellite, at the base and at the rover.
struct BaseRoverTable {
  struct Side {
    SvSet valid;
    SvArray<WeekMs> stamps;
    SvArray<double> values;

    void Store(SvIndex sv, WeekMs time, double value);
  };

  Side base;
  Side rover;

  /// Drops the values that are more than 120 s from `time`.
  void expireSvTimeSets(WeekMs time);

  SvSet bothValid() const { return base.valid & rover.valid; }
  /// 0 unless both are valid.
  double roverMinusBase(SvIndex sv) const { return bothValid().Test(sv) ? rover.values[sv] - base.values[sv] : 0; }
  /// Makes `value` the difference: the base's value becomes 0.
  void setRoverValue(SvIndex sv, double value);
  /// Adds to the difference, which starts from 0 unless both are valid.
  void addRoverValue(SvIndex sv, double value);
};

}  // namespace plotvista::engine
