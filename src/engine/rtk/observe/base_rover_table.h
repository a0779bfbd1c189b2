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
  void Expire(WeekMs time);

  SvSet BothValid() const { return base.valid & rover.valid; }
  /// 0 unless both are valid.
  double RoverMinusBase(SvIndex sv) const { return BothValid().Test(sv) ? rover.values[sv] - base.values[sv] : 0; }
  /// Makes `value` the difference: the base's value becomes 0.
  void SetRoverValue(SvIndex sv, double value);
  /// Adds to the difference, which starts from 0 unless both are valid.
  void AddRoverValue(SvIndex sv, double value);
};

}  // namespace plotvista::engine
