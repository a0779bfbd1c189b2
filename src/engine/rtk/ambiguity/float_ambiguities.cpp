#include "engine/rtk/ambiguity/float_ambiguities.h"

#include <bitset>
#include <cmath>

namespace plotvista::engine {
namespace {

using Indexes = BoundedVector<int, kMaxStates>;

}  // namespace

FloatAmbiguities::FloatAmbiguities(RtkFilter& filter, const ExtraParams& extra, const AmbiguitySearchSpace& space,
                                   StateEstimate& estimate)
    : filter_(filter),
      extra_(extra),
      space_(space),
      estimate_(estimate),
      information_(filter.allocator, space.Size()),
      floors_(filter.allocator, space.Size()),
      fractions_(filter.allocator, space.Size()),
      baselineGain_(filter.allocator, kAxes, space.Size()) {
  formDoubleDifferences(filter, extra, space, estimate);
  information_.Assign(space.Size(), [&](int i, int j) { return estimate.covariance(StateOf(i), StateOf(j)); });
  singular_ = !information_.Invert();
  if (singular_) {
    filter.log.Print("\ncan't invert search matrix\n");
    return;
  }

  for (int i = 0; i < space.Size(); ++i) {
    floors_[i] = std::floor(estimate.values[StateOf(i)]);
    fractions_[i] = estimate.values[StateOf(i)] - floors_[i];
  }
  Matrix cross(filter.allocator, kAxes, space.Size());
  for (int axis = 0; axis < kAxes; ++axis) CrossCovariance(filter.states.layout.BaselineIndex() + axis, cross[axis]);
  baselineGain_.rightMultiplySymmetric(cross, information_);
}

Vector3 FloatAmbiguities::Baseline() const {
  return estimate_.values.Vector3At(filter_.states.layout.BaselineIndex()) * kL1Wavelength;
}

Vector3 FloatAmbiguities::BaselineStep(const CandidateRecord& candidate) const {
  Vector3 step;
  for (int i = 0; i < space_.Size(); ++i) {
    const Vector3 gain = {baselineGain_(0, i), baselineGain_(1, i), baselineGain_(2, i)};
    step += gain * (candidate.integers[i] - fractions_[i]);
  }
  return step * kL1Wavelength;
}

void FloatAmbiguities::storeFixedIntegers(const IntegerSolution& solution) const {
  for (int i = 0; i < space_.Size(); ++i) {
    if (!IsKept(solution, i)) continue;
    const DoubleDifference& difference = space_.differences[i];
    SvArray<int>& values = filter_.fixedValues[difference.band];
    values[difference.sv] = static_cast<int>(solution.integers[i]);
    if (const auto reference = space_.refSat[GroupOf(difference.band, difference.sv)]) values[*reference] = 0;
  }
}

void FloatAmbiguities::Fix(const IntegerSolution& solution) {
  DoubleVector residuals(filter_.allocator, space_.Size());
  for (int i = 0; i < space_.Size(); ++i) residuals[i] = estimate_.values[StateOf(i)] - solution.integers[i];
  if (solution.kept != space_.ddSets()) ConditionDeselected(solution, residuals);
  ConditionOtherStates(residuals);
  for (int i = 0; i < space_.Size(); ++i) {
    estimate_.values[StateOf(i)] -= residuals[i];
    if (IsKept(solution, i)) estimate_.covariance.ResetState(StateOf(i), Square(filter_.tuning.ambiguityDrift));
  }
  restoreSingleDifferences(filter_, extra_, space_, estimate_);

  filter_.states.covariance = estimate_.covariance;
  filter_.states.stateValues = estimate_.values;
  commitFixedSets(filter_, space_, solution.kept);
  resetSearchHistory(filter_);
}

bool FloatAmbiguities::IsKept(const IntegerSolution& solution, int component) const {
  const DoubleDifference& difference = space_.differences[component];
  return solution.kept[difference.band].Test(difference.sv);
}

void FloatAmbiguities::CrossCovariance(int state, std::span<double> row) const {
  for (int i = 0; i < space_.Size(); ++i) row[i] = estimate_.covariance(state, StateOf(i));
}

/// Gives each deselected component the residual and the covariance that follow from the kept ones. With those
/// residuals the other states move as if only the kept components had been searched.
void FloatAmbiguities::ConditionDeselected(const IntegerSolution& solution, DoubleVector& residuals) {
  Indexes kept;
  Indexes deselected;
  for (int i = 0; i < space_.Size(); ++i) (IsKept(solution, i) ? kept : deselected).push_back(i);
  PackedSymMatrix keptInformation = information_;
  for (std::size_t d = deselected.size(); d-- > 0;) keptInformation.EliminateState(deselected[d]);

  PackedSymMatrix& covariance = estimate_.covariance;
  DoubleVector cross(filter_.allocator, keptInformation.Dimension());
  DoubleVector gain(filter_.allocator, keptInformation.Dimension());
  for (const int d : deselected) {
    for (int k = 0; k < cross.size(); ++k) cross[k] = covariance(StateOf(d), StateOf(kept[k]));
    gain.AssignSymProduct(keptInformation, cross);
    residuals[d] = 0;
    for (int k = 0; k < gain.size(); ++k) {
      residuals[d] += gain[k] * residuals[kept[k]];
      for (const int e : deselected) {
        if (e <= d) covariance(StateOf(d), StateOf(e)) -= gain[k] * covariance(StateOf(kept[k]), StateOf(e));
      }
    }
  }
}

/// A Kalman step in which all components are observed without noise. It leaves them uncorrelated with the others.
void FloatAmbiguities::ConditionOtherStates(Doubles residuals) {
  std::bitset<kMaxStates> searched;
  for (const DoubleDifference& difference : space_.differences) searched.set(difference.state);
  Indexes others;
  for (int state = 0; state < estimate_.values.size(); ++state) {
    if (!searched[state]) others.push_back(state);
  }

  const int count = static_cast<int>(others.size());
  Matrix cross(filter_.allocator, count, space_.Size());
  for (int b = 0; b < count; ++b) CrossCovariance(others[b], cross[b]);
  Matrix gain(filter_.allocator, count, space_.Size());
  gain.rightMultiplySymmetric(cross, information_);

  for (int b = 0; b < count; ++b) {
    estimate_.values[others[b]] -= Dot(gain[b], residuals);
    for (int c = 0; c <= b; ++c) estimate_.covariance(others[b], others[c]) -= Dot(gain[b], cross[c]);
    for (int i = 0; i < space_.Size(); ++i) estimate_.covariance(others[b], StateOf(i)) = 0;
  }
}

}  // namespace plotvista::engine
