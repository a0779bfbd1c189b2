#pragma once

#include <optional>

#include "base/bounded_vector.h"
#include "engine/rtk/filter/rtk_filter.h"

// The filter's ambiguities are single differences in L1 cycles. Whole numbers appear only in double differences, and
// only in cycles of each signal itself. The search works on a copy of the states in which every searched ambiguity has
// become such a double difference. No state moves, so the filter's layout serves for the copy too.

namespace plotvista::engine {

/// A copy of the filter's states, which an attempt to fix may change and abandon.
struct StateEstimate {
  explicit StateEstimate(const FilterStateSpace& states) : covariance(states.covariance), values(states.stateValues) {}

  PackedSymMatrix covariance;
  DoubleVector values;
};

struct DoubleDifference {
  Band band = Band::L1;
  SvIndex sv;
  int state = 0;
  int referenceState = 0;  ///< The group's common state, or else its reference satellite's.
};

struct AmbiguitySearchSpace {
  /// Nothing for a group whose common state is the reference, or that cannot be searched.
  PerGroup<std::optional<SvIndex>> refSat;
  /// The components of the search: L1 before L2, each by ascending satellite.
  BoundedVector<DoubleDifference, kMaxStates> differences;

  int Size() const { return static_cast<int>(differences.size()); }
  /// The satellites of `differences`.
  PerBand<SvSet> ddSets() const;
};

/// The lowest of the preferred satellites, else the lowest of all. Nothing with fewer than two candidates, or when the
/// choice falls on an SBAS satellite.
std::optional<SvIndex> pickReferenceSatellite(SvSet candidates, SvSet preferred);

/// Chooses the references, and the float ambiguities outside `excluded` that the fixing strategy searches.
AmbiguitySearchSpace buildSearchSpace(const RtkFilter& filter, SvSet preferred, const PerBand<SvSet>& excluded);

/// `satellites`, with the reference satellites of each band in which it has a member.
PerBand<SvSet> searchedSetsWithReferences(const AmbiguitySearchSpace& space, PerBand<SvSet> satellites);

/// Adds the orbit errors, which the filter leaves out, to the ambiguities. `orbitVariance` is L1 cycles^2.
void inflateSearchCovariance(const RtkFilter& filter, const SvArray<double>& orbitVariance,
                             PackedSymMatrix& covariance);

/// Brings all ambiguities into their own cycles, and subtracts the references from the searched ones.
void formDoubleDifferences(const RtkFilter& filter, const ExtraParams& extra, const AmbiguitySearchSpace& space,
                           StateEstimate& estimate);
/// The inverse of `formDoubleDifferences`.
void restoreSingleDifferences(const RtkFilter& filter, const ExtraParams& extra, const AmbiguitySearchSpace& space,
                              StateEstimate& estimate);

/// Makes the integers of the `fixed` satellites final: their states go, and a reference satellite's becomes its
/// group's common state.
void commitFixedSets(RtkFilter& filter, const AmbiguitySearchSpace& space, const PerBand<SvSet>& fixed);

}  // namespace plotvista::engine
