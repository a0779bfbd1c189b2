#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/common/records/results.h"
#include "engine/common/records/solution_record.h"

namespace plotvista::engine {

// These fill all of a solution record but its week and leap seconds. The columns of `localAxes` are north, east and up
// at the rover.

/// The station that a baseline starts from.
struct BaseStation {
  Vector3 position;  ///< ECEF
  int id = 0;

  bool operator==(const BaseStation&) const = default;
};

/// The largest position sigma, in metres, at which a fixed solution is reported as fixed: 0.08 m up to a baseline of
/// 20 km, growing to 0.11 m at 80 km.
double FixLimit(double baselineMetres);

SolutionRecord AssembleRtkRecord(const RtkEpochResult& result, const BaseStation& base, const Matrix3& localAxes,
                                 EngineLog log = {});
SolutionRecord AssembleKfpRecord(const KfpSolution& solution, const Matrix3& localAxes, EngineLog log = {});
/// Says that there is no solution of that kind.
SolutionRecord EmptyRecord(WeekMs time, SolutionIndicator indicator);

}  // namespace plotvista::engine
