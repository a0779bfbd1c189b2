#pragma once

#include <optional>

#include "engine/rtk/ambiguity/resolver.h"

// The resolver's policy: which ambiguities may be searched, and how much evidence a fix needs.

namespace plotvista::engine {

inline constexpr int kMinStability = 2;

/// Both count searches.
struct StabilityDemand {
  int stability = 0;  ///< What `ambigStabilFunc` must reach; "ASF" in the log.
  int smoothing = 0;  ///< The interval over which the ratio is averaged; "ARI" in the log.

  /// Sets those of the two that the settings leave to the resolver.
  void SetAutomatic(const SuppSettings& supp, double searches);
};

struct SearchPlan {
  PerBand<SvSet> excluded;  ///< Not to be searched in this epoch.
  StabilityDemand demand;
};

/// Nothing when there are too few sound satellites, or the float solution is still too poor, for a search.
std::optional<SearchPlan> planSearch(const RtkFilter& filter, const RtkWorkingSettings& settings,
                                     const ExtraParams& extra, const ResolverEpoch& epoch);

/// What the raw ratio of this many ambiguities must reach. On one frequency it grows with the baseline beyond 10 km.
double criticalRatio(const RtkFilter& filter, const ExtraParams& extra, double baselineKm, int ambiguities, int level);

/// How fast failed searches count against the filter's health: most when new satellites do not fit a small fixed set.
double healthWeight(const RtkFilter& filter, int ambiguities, int level);

/// How many components partial fixing may deselect; nothing when it is not to be tried.
std::optional<int> partialFixPasses(const RtkFilter& filter, const SuppSettings& supp, const ResolverEpoch& epoch,
                                    int ambiguities);

/// Compares the `values` of `satellites` with those of the search before, apart from a change of reference, and returns
/// how many searches in a row have agreed.
std::uint32_t updateStability(AmbiguityStability& stability, const PerBand<SvSet>& satellites,
                              const PerBand<SvArray<int>>& values);

/// The evidence for a fix: the agreeing searches, each worth the more the further the ratio is above its critical
/// value.
int ambigStabilFunc(std::uint32_t agreeing, double rawRatio, double critical, EngineLog log);

}  // namespace plotvista::engine
