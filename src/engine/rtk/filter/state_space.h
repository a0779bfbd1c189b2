#pragma once

#include <array>
#include <cstdint>

#include "base/flags.h"
#include "engine/common/log/engine_log.h"
#include "engine/common/numeric/packed_sym_matrix.h"
#include "engine/rtk/filter/state_layout.h"

namespace plotvista::engine {

/// The state vector of the RTK filter with its covariance. Every state is a length in GPS L1 cycles (or cycles per
/// second), on L2 and for GLONASS too; ambiguities, ionosphere and clock are single differences, rover minus base.
///
/// The operations below keep layout, values and covariance in step. One that would pass `kMaxStates` changes nothing.
struct FilterStateSpace {
  /// The doubles that it takes from the arena.
  static constexpr int kStorage = PackedSymMatrix::StorageFor(kMaxStates) + kMaxStates;

  FilterStateSpace(StackAllocator& allocator, EngineLog engineLog);

  /// 0 without the state.
  double CodeBiasValue() const { return layout.hasCodeDrift ? stateValues[layout.CodeBiasIndex()] : 0; }
  double PhaseCenterOffset() const { return layout.hasPhaseCenter ? stateValues[layout.PhaseCenterIndex()] : 0; }

  EngineLog log;
  StateLayout layout;
  PackedSymMatrix covariance;
  DoubleVector stateValues;
  /// What this epoch's updates have added to baseline and clock. The observations are linearised at the projected
  /// position, so these four states enter a prediction through their corrections alone.
  std::array<double, kPosClockStates> stateCorrections{};
  /// Changes whenever an ambiguity starts, is released or is loosened; an integer found before that is void. It wraps.
  PerBand<SvArray<std::uint8_t>> refloatCounts;
  double projectionInterval = 0;  ///< Of the last time update, seconds.
};

/// As the log names them.
enum class StateKind { N1, N2, Iono, CodeDrift, PhaseCenter, Troposphere, PosClock, Velocity, ClockVelocity, All };
enum class StateChange : char { Inserted = '+', Removed = '-', Refloated = '=' };

constexpr StateKind AmbiguityKind(Band band) { return band == Band::L1 ? StateKind::N1 : StateKind::N2; }

/// `sv` matters for ambiguities and ionosphere only.
void logStateChange(const FilterStateSpace& space, StateChange change, StateKind kind, SvIndex sv = {});

// ---- States of a satellite. A removal of an absent state does nothing.

/// False when the satellite has the state already or the space is full. It neither logs nor counts a re-float.
bool insertAmbiguityState(FilterStateSpace& space, Band band, SvIndex sv, double value, double variance);
void removeAmbiguityState(FilterStateSpace& space, Band band, SvIndex sv);
void countRefloats(FilterStateSpace& space, const PerBand<SvSet>& satellites);
/// Adds 4 cycles^2 to every float ambiguity's variance, which counts as a re-float.
void inflateAmbiguityVariances(FilterStateSpace& space);
/// Removes the common state of each group without a fixed satellite. Call it after any satellite has left `fixed`.
void syncCommonAmbiguityStates(FilterStateSpace& space, const PerBand<SvSet>& fixed);

/// Starts at 0, unless the satellite has the state already.
void addIonoState(FilterStateSpace& space, SvIndex sv, double variance);
void removeIonoState(FilterStateSpace& space, SvIndex sv);
void removeAllIonoStates(FilterStateSpace& space);

// ---- Optional states. Adding one that exists does nothing. Sigmas and values are cycles.

void addCodeDriftState(FilterStateSpace& space, double sigma);
void removeCodeDriftState(FilterStateSpace& space);
void addPhaseCenterState(FilterStateSpace& space, double sigma, double value);
void removePhaseCenterState(FilterStateSpace& space);
void addTroposphereState(FilterStateSpace& space, double sigma);
void removeTropoState(FilterStateSpace& space);

/// These two add the states or start them again: at 0, and uncorrelated with all others.
void setVelocityStates(FilterStateSpace& space, const Matrix3& covariance);
void setClockVelocityState(FilterStateSpace& space, double variance);
void removeVelocityStates(FilterStateSpace& space);
void removeClockVelocityState(FilterStateSpace& space);

// ---- Baseline and clock.

/// Metres.
struct BaselineAndClock {
  Vector3 baseline;
  double clock = 0;
};

/// Starts the four states again, uncorrelated with all others. `covariance` is the baseline's, in cycles^2; the clock
/// gets a sigma of 100 m.
void setPosClockStates(FilterStateSpace& space, const BaselineAndClock& start, const Matrix3& covariance);
/// Moves the baseline by `metres` and leaves its covariance alone.
void shiftBaselineStates(FilterStateSpace& space, const Vector3& metres);
/// Adds `sigma`, in metres, to the baseline's uncertainty along each axis.
void loosenBaselineStates(FilterStateSpace& space, double sigma);
/// The same for what the measurements have told of the baseline: the states that were found with it loosen with it.
void unlearnBaseline(FilterStateSpace& space, double sigma);
/// Metres and square metres.
void shiftClockState(FilterStateSpace& space, double metres, double variance);

BaselineAndClock readBaselineAndClock(const FilterStateSpace& space);
/// The baseline in cycles.
Vector3 readBaselineStates(const FilterStateSpace& space);
/// The largest variance of the baseline's three axes, cycles^2.
double maxPositionVariance(const FilterStateSpace& space);
/// The baseline's 3-D sigma, metres.
double positionSigma(const FilterStateSpace& space);

// ---- Resets.

enum class ResetPart : std::uint8_t {
  L1Ambiguities = 1,
  L2Ambiguities = 2,
  Atmosphere = 4,  ///< Ionosphere and troposphere.
  Biases = 8,      ///< Code bias and phase centre.
  PosClock = 16,
};
using ResetMask = Flags<ResetPart>;

inline constexpr ResetMask kResetPositionAndAmbiguities = {ResetPart::L1Ambiguities, ResetPart::L2Ambiguities,
                                                           ResetPart::PosClock};
/// More than the sum of the parts: it leaves baseline and clock alone, with no value and no variance.
inline constexpr ResetMask kResetEverything = kResetPositionAndAmbiguities | ResetPart::Atmosphere | ResetPart::Biases;

constexpr ResetPart AmbiguityPart(Band band) {
  return band == Band::L1 ? ResetPart::L1Ambiguities : ResetPart::L2Ambiguities;
}

void resetSubFilter(FilterStateSpace& space, ResetMask mask);
/// Leaves baseline and clock their values, uncorrelated and with 4 cycles^2 each.
void decorrelatePosClock(FilterStateSpace& space);

}  // namespace plotvista::engine
