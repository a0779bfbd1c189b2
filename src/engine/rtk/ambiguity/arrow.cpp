#include "engine/rtk/ambiguity/arrow.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/angles.h"

namespace plotvista::engine {
namespace {

// Values of `Extra::ArrowAdjustmentMode`.
constexpr double kNoUpStep = 1;
constexpr double kNoAdjustment = 2;

/// The value of `Extra::ArrowStabilityRule` that takes the rule's factors from the extra parameters.
constexpr double kCustomStabilityRule = 1;

constexpr int kVerticalDegrees = 90;

/// Metres.
double lengthTolerance(const ArrowSettings& arrow) { return arrow.convergenceFactor * arrow.lengthSigma; }

/// Metres.
double upTolerance(const ArrowSettings& arrow) {
  constexpr double kSmallest = 0.05;
  return std::max(arrow.length * std::abs(std::sin(ToRadians(arrow.maxElevation))) + lengthTolerance(arrow), kSmallest);
}

/// Cycles^2, for a sigma in metres. A short baseline's constraints are trusted less.
double constraintVariance(const ArrowSettings& arrow, double sigma) {
  return (1 + Square(arrow.sigmaInflation / arrow.length)) * Square(sigma * kL1CyclesPerMetre);
}

/// The Kalman gain for an observation of the baseline along `direction`. Returns the innovation's variance.
double computeGain(const PackedSymMatrix& covariance, int baselineIndex, const Vector3& direction, double variance,
                   DoubleVector& gain) {
  for (int state = 0; state < gain.size(); ++state) {
    gain[state] = 0;
    for (int axis = 0; axis < kAxes; ++axis) gain[state] += covariance(state, baselineIndex + axis) * direction[axis];
  }
  const double innovationVariance = Vec3Dot(gain.Vector3At(baselineIndex), direction) + variance;
  gain.Divide(innovationVariance);
  return innovationVariance;
}

void adjustUp(const RtkFilter& filter, const ArrowSettings& arrow, const Vector3& up, StateEstimate& estimate) {
  const int index = filter.states.layout.BaselineIndex();
  const double variance = constraintVariance(arrow, upTolerance(arrow));
  const double height = Vec3Dot(up, estimate.values.Vector3At(index));
  filter.log.Print("elev_limit = %.3f  R: %.3f xU: %.3f\n", upTolerance(arrow) * kL1CyclesPerMetre, std::sqrt(variance),
                   height);

  DoubleVector gain(filter.allocator, estimate.values.size());
  const double innovationVariance = computeGain(estimate.covariance, index, up, variance, gain);
  AddScaled(estimate.values, -height, gain);
  estimate.covariance.AddOuterProduct(-innovationVariance, gain);
  filter.log.Print("After adjustment: xU: %.3f\n", Vec3Dot(up, estimate.values.Vector3At(index)));
}

/// Each iteration only linearises the length anew; the covariance takes the observation once.
bool adjustLength(const RtkFilter& filter, const ArrowSettings& arrow, StateEstimate& estimate) {
  const int index = filter.states.layout.BaselineIndex();
  const double length = arrow.length * kL1CyclesPerMetre;
  const double variance = constraintVariance(arrow, arrow.lengthSigma);
  const double tolerance = std::sqrt(variance);

  DoubleVector values = estimate.values;
  DoubleVector gain(filter.allocator, values.size());
  for (int done = 0; done < arrow.maxIterations; ++done) {
    const Vector3 baseline = values.Vector3At(index);
    const double estimated = Norm(baseline);
    if (estimated == 0) return false;
    filter.log.Print("Arrow block iteration # %d\n", done + 1);
    filter.log.Print("Len: %.3f  Est: %.3f  Zbl: %.3f\n", length, estimated, length - estimated);

    const double innovationVariance = computeGain(estimate.covariance, index, baseline / estimated, variance, gain);
    AddScaled(values, length - estimated, gain);
    const double misclosure = length - Norm(values.Vector3At(index));
    filter.log.Print("After adjustment: Zbl: %.3f\n", misclosure);
    if (std::abs(misclosure) < tolerance) {
      estimate.values = values;
      estimate.covariance.AddOuterProduct(-innovationVariance, gain);
      filter.log.Print("Arrow block updated, len diff: %.4f (%.4f)\n", misclosure * kL1Wavelength,
                       tolerance * kL1Wavelength);
      return true;
    }
  }
  return false;
}

/// 1 for the best of the list; 0 for no candidate.
int rankOf(const CandidateList& candidates, const CandidateRecord* candidate) {
  if (candidate == nullptr) return 0;
  const auto isBetter = [&](const CandidateRecord& other) { return other.chiSquare < candidate->chiSquare; };
  return 1 + static_cast<int>(std::ranges::count_if(candidates, isBetter));
}

}  // namespace

bool arrowBlockAdjustment(const RtkFilter& filter, const ArrowSettings& arrow, const ExtraParams& extra,
                          const Vector3& up, StateEstimate& estimate) {
  const double mode = extra[Extra::ArrowAdjustmentMode];
  if (mode == kNoAdjustment || arrow.maxIterations < 1 || arrow.length == 0) return false;
  if (mode != kNoUpStep && arrow.maxElevation < kVerticalDegrees) adjustUp(filter, arrow, up, estimate);
  return adjustLength(filter, arrow, estimate);
}

double ArrowScreening::Ratio(double critical) const {
  constexpr double kNoCandidate = 0.01;
  constexpr double kLoneCandidate = 1.01;
  if (first == nullptr) return kNoCandidate;
  return second == nullptr ? kLoneCandidate : chiSquareRatio(second->chiSquare, first->chiSquare) / critical;
}

ArrowScreening arrowScreenCandidates(const CandidateList& candidates, const FloatAmbiguities& floats,
                                     const ArrowSettings& arrow, const Vector3& up, EngineLog debugLog) {
  const double maxLengthError = lengthTolerance(arrow);
  const double maxHeight = upTolerance(arrow);
  ArrowScreening kept;
  for (const CandidateRecord& candidate : candidates) {
    const Vector3 baseline = floats.Baseline() + floats.BaselineStep(candidate);
    const double lengthError = std::abs(Norm(baseline) - arrow.length);
    const double height = std::abs(Vec3Dot(up, baseline));
    if (!(lengthError <= maxLengthError && height <= maxHeight)) continue;
    debugLog.Print("Arrow search:%.3f %.3f %.3f: %.3f (%.3f) %.3f (%.3f)\n", baseline.x, baseline.y, baseline.z,
                   lengthError, maxLengthError, height, maxHeight);

    if (kept.first == nullptr || candidate.chiSquare < kept.first->chiSquare) {
      kept.second = std::exchange(kept.first, &candidate);
    } else if (kept.second == nullptr || candidate.chiSquare < kept.second->chiSquare) {
      kept.second = &candidate;
    }
  }
  debugLog.Print("Arrow: %d points found\n", (kept.first != nullptr) + (kept.second != nullptr));
  return kept;
}

void applyArrowStability(const CandidateList& candidates, const ArrowScreening& screening, const SuppSettings& supp,
                         const ExtraParams& extra, EngineLog log, StabilityDemand& demand) {
  constexpr double kSearchesPerRank = 1.5;
  constexpr double kBaseSearches = 5;

  const int rank = rankOf(candidates, screening.first);
  if (extra[Extra::ArrowStabilityRule] != kCustomStabilityRule) {
    return demand.SetAutomatic(supp, rank * kSearchesPerRank + kBaseSearches);
  }

  const double handicap = rank == 1 ? 1 : chiSquareRatio(screening.first->chiSquare, candidates.Best().chiSquare);
  const double searches = rank * extra[Extra::ArrowStabilityRankFactor] +
                          handicap * extra[Extra::ArrowStabilityRatioFactor] + extra[Extra::ArrowStabilityOffset];
  demand.SetAutomatic(supp, std::max<double>(searches, kMinStability));
  log.Print("ARROW-ASF: %d  (smth: %d), ord1 = %d (ord2 = %d) ratio = %.3f\n", demand.stability, demand.smoothing, rank,
            rankOf(candidates, screening.second), handicap);
}

}  // namespace plotvista::engine
