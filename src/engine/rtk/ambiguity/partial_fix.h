#pragma once

#include <bitset>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/rtk/ambiguity/integer_search.h"

// When the whole vector fails the ratio test, a single doubtful ambiguity is often to blame. Partial fixing leaves such
// components float and tests the rest, among the candidates that the search has already found.

namespace plotvista::engine {

inline constexpr int kMaxDeselected = 5;

/// Components of a search, by their position in it.
using ComponentMask = std::bitset<kMaxSearchedAmbiguities>;

struct PartialFixRule {
  int maxPasses = 0;           ///< Each deselects one component.
  int level = 0;               ///< For `ratioCriticalValue`.
  double thresholdFactor = 1;  ///< Raises the critical value once more with every pass.
};

struct PartialFix {
  std::optional<double> ratio;            ///< Of the last pass, over its critical value.
  const CandidateRecord* best = nullptr;  ///< For the kept components; null when no choice could be made.
  ComponentMask deselected;
};

/// Deselects components until the ratio of the rest is above 1, or the passes are used up. `information`, `floats` and
/// `candidates` are those of the original problem, not of the decorrelated one.
PartialFix partialFix(StackAllocator& allocator, const PartialFixRule& rule, const PackedSymMatrix& information,
                      Doubles floats, const CandidateList& candidates, EngineLog debugLog);

}  // namespace plotvista::engine
