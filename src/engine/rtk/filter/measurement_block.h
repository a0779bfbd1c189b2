#pragma once

#include <array>
#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/records/satellite_records.h"
#include "engine/rtk/filter/state_layout.h"

namespace plotvista::engine {

/// One observation equation, in L1 cycles: a sparse row of the design matrix with its residual and variance.
struct DesignRow {
  struct Term {
    int state = 0;
    double coefficient = 0;
  };
  /// Two ambiguities, ionosphere, code bias or phase centre, troposphere.
  static constexpr int kMaxTerms = 5;

  SvIndex sv;
  BoundedVector<Term, kMaxTerms> terms;            ///< All but baseline and clock.
  std::array<double, kPosClockStates> geometry{};  ///< The coefficients of baseline and clock.
  double residual = 0;
  double variance = 0;

  /// Calls `visit(state, coefficient)` for each entry of the whole row.
  template <typename Visit>
  void ForEachTerm(int baselineIndex, Visit visit) const {
    for (const Term& term : terms) visit(term.state, term.coefficient);
    for (int i = 0; i < kPosClockStates; ++i) visit(baselineIndex + i, geometry[i]);
  }
  /// The product of `terms` alone with a state vector.
  double TermsDot(Doubles states) const {
    double sum = 0;
    for (const Term& term : terms) sum += term.coefficient * states[term.state];
    return sum;
  }
  /// The product of the whole row with a state vector.
  double sparseRowDot(Doubles states, int baselineIndex) const {
    return TermsDot(states) + Dot(geometry, states.subspan(baselineIndex));
  }
};

/// By ascending satellite.
using DesignRows = BoundedVector<DesignRow, kMaxEpochSatellites>;

/// The last update with one kind of observation. Later updates of the same epoch keep its residuals up to date.
struct MeasurementBlock {
  std::optional<WeekMs> epochTime;
  /// One for each row; none when the update was refused, though the rows stay for their statistic.
  SvSet satellites;
  StateLayout layout;  ///< That the rows were built for.
  DesignRows rows;
  int degreesOfFreedom = 0;  ///< Of the post-fit test; 0 when there was none.

  bool IsOf(std::optional<WeekMs> time) const { return epochTime && epochTime == time; }
  /// The satellites that were used at `time`.
  SvSet SatellitesAt(std::optional<WeekMs> time) const { return IsOf(time) ? satellites : SvSet{}; }
  /// `sv` is one of `satellites`.
  const DesignRow& RowOf(SvIndex sv) const { return rows[satellites.CountBelow(sv)]; }
};

}  // namespace plotvista::engine
