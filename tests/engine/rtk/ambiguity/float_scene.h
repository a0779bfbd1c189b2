#pragma once

#include "engine/rtk/ambiguity/resolver.h"
#include "engine/rtk/ambiguity/search_space.h"
#include "tests/support/engine_log/captured_log.h"

namespace plotvista::engine {

/// A float RTK filter whose truth is known, with all that the resolver needs.
class FloatScene {
 public:
  FloatScene();

  /// Gives the filter the states that carrier observations with a noise of `noise` cycles would leave it with, when its
  /// baseline is off by `error` and has a sigma of `sigma`, both in metres.
  void Build(const PerBand<SvSet>& satellites, const Vector3& error = {0.12, -0.2, 0.15}, double sigma = 0.3,
             double noise = 0.02);

  Resolution Resolve(DelayedFixState* delayedFix = nullptr);
  /// Returns the number of searches that it took; 0 when `limit` were not enough.
  int ResolveUntilFixed(int limit = 50);

  /// The true integer, apart from its group's datum.
  static int TrueCycles(Band band, SvIndex sv);
  /// The filter's ambiguity, float or fixed, less the true one, in cycles of the signal.
  double AmbiguityError(Band band, SvIndex sv) const;
  /// The largest of those.
  double WorstAmbiguityError() const;
  /// Metres.
  double BaselineError() const { return Distance(readBaselineAndClock(filter.states).baseline, baseline); }
  double& State(Band band, SvIndex sv) {
    return filter.states.stateValues[filter.states.layout.AmbiguityIndex(band, sv)];
  }

  test::CapturedLog log;
  Arena<44544> arena{log.Log()};
  RtkFilter filter{arena, log.Log()};
  RtkWorkingSettings settings;
  ExtraParams extra;
  SvArray<double> orbitVariance;
  ResolverEpoch epoch{.orbitVariance = orbitVariance};
  double health = 0;
  Vector3 baseline = {800, 600, 0};  ///< The true one; up is z.
};

constexpr SvSet Gps(std::uint32_t mask) { return SvSet::Of(GnssSystem::Gps, mask); }
constexpr SvSet Glonass(std::uint32_t mask) { return SvSet::Of(GnssSystem::Glonass, mask); }

}  // namespace plotvista::engine
