#include "engine/filter/core/measurement_update.h"

#include <algorithm>
#include <cmath>
#include <numeric>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/double_vector.h"
#include "engine/common/numeric/packed_sym_matrix.h"

namespace plotvista::engine {
namespace {

constexpr double kMaxDistanceFromCommonOffset = 1000;  // m
constexpr double kUnknownOffsetVariance = 1e6;         // m^2
constexpr std::size_t kFewestForClock = 5;             ///< Fewer may share the motion as well.
constexpr int kMaxRejections = 3;

/// One set on its way into the state. With H the design rows and P the state's covariance, S = H P H' + R.
class KfpGuard {
 public:
  KfpGuard(KfpMeasurementSet& set, const KfpMatrix& covariance) : set_(set) {
    for (const KfpMeasurement& measurement : set) gainRows_.push_back(Product(covariance, measurement.design));
  }

  /// False when S is singular.
  bool WeighInnovations() {
    inverse_.Assign(Count(),
                    [&](int i, int j) { return Dot(set_[i].design, gainRows_[j]) + (i == j ? set_[i].variance : 0); });
    if (!(inverse_(0, 0) > 0) || !inverse_.Invert()) return false;

    weighted_.resize(set_.size());
    for (int i = 0; i < Count(); ++i) {
      for (int j = 0; j < Count(); ++j) weighted_[i] += inverse_(i, j) * set_[j].innovation;
      statistic_ += set_[i].innovation * weighted_[i];
    }
    return true;
  }

  /// Leaves in the set what passes the test. Without redundancy the test takes one degree of freedom.
  void Run(EngineLog log) {
    int redundancy = Count() - ObservedStateCount();
    if (statistic_ <= ChiSquareThreshold(std::max(redundancy, 1))) return;

    const int passes = std::min(kMaxRejections, redundancy - 1);
    for (int pass = 0; pass < passes; ++pass) {
      log.Print("KFP: Guard %d of %d\n", pass, passes);
      Reject(Worst());
      if (statistic_ <= ChiSquareThreshold(--redundancy)) return;
    }
    set_.clear();
  }

  KfpVector Correction() const {
    KfpVector correction{};
    for (int i = 0; i < Count(); ++i) AddScaled(correction, weighted_[i], gainRows_[i]);
    return correction;
  }

  /// P = (I - K H) P (I - K H)' + K R K'. The shorter P -= K H P loses every digit of the clock's variance when the
  /// first carriers arrive, and one that comes out negative would reset the filter.
  void Reduce(KfpMatrix& covariance) const {
    KfpMatrix kept = WithClock(Matrix3::Identity(), 1);
    KfpMatrix noise{};
    for (int i = 0; i < Count(); ++i) {
      const KfpVector gain = GainOf(i);
      for (int row = 0; row < kKfpStates; ++row) {
        AddScaled(kept[row], -gain[row], set_[i].design);
        AddScaled(noise[row], set_[i].variance, Scaled(gain, gain[row]));
      }
    }
    covariance = TransformCovariance(kept, covariance);
    Add(covariance, noise);
  }

 private:
  int Count() const { return static_cast<int>(set_.size()); }

  /// Column i of the Kalman gain.
  KfpVector GainOf(int i) const {
    KfpVector gain{};
    for (int j = 0; j < Count(); ++j) AddScaled(gain, inverse_(i, j), gainRows_[j]);
    return gain;
  }

  /// How many states the set determines rather than checks: the trace of K H, rounded up.
  int ObservedStateCount() const {
    double trace = 0;
    for (int i = 0; i < Count(); ++i) trace += Dot(set_[i].design, GainOf(i));
    return trace > -1 ? static_cast<int>(trace + 1) : 0;
  }

  /// By how much the statistic falls without measurement i.
  double Share(int i) const { return Square(weighted_[i]) / inverse_(i, i); }

  int Worst() const {
    int worst = 0;
    for (int i = 1; i < Count(); ++i) {
      if (Share(i) > Share(worst)) worst = i;
    }
    return worst;
  }

  void Reject(int k) {
    statistic_ -= Share(k);
    const double step = weighted_[k] / inverse_(k, k);
    for (int i = 0; i < Count(); ++i) weighted_[i] -= inverse_(i, k) * step;
    inverse_.EliminateState(k);
    weighted_.erase(&weighted_[k]);
    gainRows_.erase(&gainRows_[k]);
    set_.erase(&set_[k]);
  }

  KfpMeasurementSet& set_;
  BoundedVector<KfpVector, kMaxKfpMeasurements> gainRows_;  ///< H P
  BoundedVector<double, kMaxKfpMeasurements> weighted_;     ///< S^-1 times the innovations
  Arena<2 * PackedSymMatrix::StorageFor(kMaxKfpMeasurements)> arena_;
  PackedSymMatrix inverse_{arena_, 0, kMaxKfpMeasurements};  ///< S^-1
  double statistic_ = 0;
};

}  // namespace

void SubtractStateChange(KfpMeasurementSet& set, const KfpVector& change) {
  for (KfpMeasurement& measurement : set) measurement.innovation -= Dot(measurement.design, change);
}

CommonOffset EstimateCommonOffset(KfpMeasurementSet& set) {
  BoundedVector<double, kMaxKfpMeasurements> used;
  for (const KfpMeasurement& measurement : set) used.push_back(measurement.innovation);

  CommonOffset offset{.variance = kUnknownOffsetVariance};
  const auto distance = [&](double value) { return std::abs(value - offset.mean); };
  while (true) {
    offset.mean = std::accumulate(used.begin(), used.end(), 0.0) / static_cast<double>(used.size());
    double* farthest = std::ranges::max_element(used, {}, distance);
    if (used.size() < 2 || distance(*farthest) < kMaxDistanceFromCommonOffset) break;
    used.erase(farthest);
  }

  if (used.size() > 1 && set.size() >= kFewestForClock) {
    double squares = 0;
    for (const double value : used) squares += Square(distance(value));
    offset.variance = squares / static_cast<double>(used.size() - 1);
  }
  for (KfpMeasurement& measurement : set) measurement.innovation -= offset.mean;
  return offset;
}

double ChiSquareThreshold(int degreesOfFreedom) {
  constexpr std::array kQuantiles{0.0, 6.63, 9.21, 11.34, 13.28, 15.09, 16.81, 18.48, 20.09, 21.67, 23.21};
  return kQuantiles[std::clamp<int>(degreesOfFreedom, 0, kQuantiles.size() - 1)];
}

std::optional<KfpVector> GuardedUpdate(KfpMeasurementSet& set, KfpMatrix& covariance, EngineLog log) {
  KfpGuard guard(set, covariance);
  if (!guard.WeighInnovations()) return std::nullopt;
  guard.Run(log);
  guard.Reduce(covariance);
  const KfpVector correction = guard.Correction();
  SubtractStateChange(set, correction);
  return correction;
}

bool ReduceCovariance(KfpMeasurementSet& set, KfpMatrix& covariance) {
  if (set.empty()) return true;
  KfpGuard guard(set, covariance);
  if (!guard.WeighInnovations()) return false;
  guard.Reduce(covariance);
  return true;
}

}  // namespace plotvista::engine
