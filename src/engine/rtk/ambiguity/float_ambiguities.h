#pragma once

#include "engine/rtk/ambiguity/integer_search.h"
#include "engine/rtk/ambiguity/search_space.h"

namespace plotvista::engine {

/// Integers for the components of a search space.
struct IntegerSolution {
  Doubles integers;     ///< One for each component, in its own cycles.
  PerBand<SvSet> kept;  ///< The satellites to fix. The other components stay float, whatever their integers.
};

/// The searched double differences, and what it does to the other states to hold them at whole numbers.
class FloatAmbiguities {
 public:
  /// Turns `estimate` into double differences. All four arguments outlive the object. Logs when it is `Singular`.
  FloatAmbiguities(RtkFilter& filter, const ExtraParams& extra, const AmbiguitySearchSpace& space,
                   StateEstimate& estimate);

  /// Then nothing else may be called.
  bool Singular() const { return singular_; }

  /// The inverse of the double differences' covariance.
  const PackedSymMatrix& Information() const { return information_; }
  /// Each double difference is its floor plus its fraction. A search takes the fractions, so its candidates are
  /// offsets from the floors.
  Doubles Floors() const { return floors_; }
  Doubles Fractions() const { return fractions_; }

  /// The float baseline, metres.
  Vector3 Baseline() const;
  /// How far the baseline would move with this candidate, metres.
  Vector3 BaselineStep(const CandidateRecord& candidate) const;

  /// Writes the integers into the filter's `fixedValues`, with 0 for the reference satellites. That alone fixes
  /// nothing.
  void storeFixedIntegers(const IntegerSolution& solution) const;
  /// Gives the filter the states that follow from the stored solution, fixes its satellites, and starts the search's
  /// history again. It uses up the estimate.
  void Fix(const IntegerSolution& solution);

 private:
  int StateOf(int component) const { return space_.differences[component].state; }
  bool IsKept(const IntegerSolution& solution, int component) const;
  /// The covariance of a state with each component.
  void CrossCovariance(int state, std::span<double> row) const;
  void ConditionDeselected(const IntegerSolution& solution, DoubleVector& residuals);
  void ConditionOtherStates(Doubles residuals);

  RtkFilter& filter_;
  const ExtraParams& extra_;
  const AmbiguitySearchSpace& space_;
  StateEstimate& estimate_;
  PackedSymMatrix information_;
  DoubleVector floors_;
  DoubleVector fractions_;
  Matrix baselineGain_;
  bool singular_ = false;
};

}  // namespace plotvista::engine
