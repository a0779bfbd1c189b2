#include "engine/rtk/ambiguity/flying_rtk.h"

#include <cmath>

namespace plotvista::engine {

void flyingRtkUpdate(const CandidateList& candidates, const FloatAmbiguities& floats, RtkFilter& filter) {
  constexpr double kLongestStep = 0.5;  // Metres.
  constexpr double kPlausibleRatio = 10;

  const double best = candidates.Best().chiSquare;
  Vector3 sum;
  double weights = 0;
  for (const CandidateRecord& candidate : candidates) {
    if (candidate.chiSquare >= kPlausibleRatio * best) continue;
    const Vector3 step = floats.BaselineStep(candidate);
    if (SquaredNorm(step) > Square(kLongestStep)) continue;
    const double weight = std::exp(-candidate.chiSquare / best);
    sum += step * weight;
    weights += weight;
  }
  filter.contrast.Update(weights > 0 ? sum / weights : Vector3{}, filter.lastEpochTime);
}

}  // namespace plotvista::engine
