#include "engine/rtk/filter/state_space.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr double kUnknownVariance = Square(100) * kL1CyclesPerMetreSquared;
constexpr double kLoosenedVariance = 4.0;  ///< Cycles^2.

bool insertStateAt(FilterStateSpace& space, int index, double value, double variance) {
  return space.covariance.InsertState(index, variance) && space.stateValues.Insert(index, value);
}

void removeStateAt(FilterStateSpace& space, int index) {
  space.covariance.RemoveState(index);
  space.stateValues.Erase(index);
}

void restartStateAt(FilterStateSpace& space, int index, double value, double variance) {
  space.covariance.ResetState(index, variance);
  space.stateValues[index] = value;
}

void restartVectorAt(FilterStateSpace& space, int first, const Vector3& value, const Matrix3& covariance) {
  for (int axis = 0; axis < kAxes; ++axis) {
    restartStateAt(space, first + axis, value[axis], covariance(axis, axis));
    for (int other = 0; other < axis; ++other) space.covariance(first + axis, first + other) = covariance(axis, other);
  }
}

/// One state, or three, that the layout has or has not.
struct OptionalStates {
  StateKind kind;
  bool StateLayout::*present;
  int (StateLayout::*index)() const;
  int count = 1;
};

constexpr OptionalStates kCodeDrift{StateKind::CodeDrift, &StateLayout::hasCodeDrift, &StateLayout::CodeBiasIndex};
constexpr OptionalStates kPhaseCenter{StateKind::PhaseCenter, &StateLayout::hasPhaseCenter,
                                      &StateLayout::PhaseCenterIndex};
constexpr OptionalStates kTroposphere{StateKind::Troposphere, &StateLayout::hasTroposphere,
                                      &StateLayout::tropoStateIndex};
constexpr OptionalStates kVelocity{StateKind::Velocity, &StateLayout::hasVelocity, &StateLayout::VelocityIndex, kAxes};
constexpr OptionalStates kClockVelocity{StateKind::ClockVelocity, &StateLayout::hasClockVelocity,
                                        &StateLayout::ClockVelocityIndex};

void addOptional(FilterStateSpace& space, const OptionalStates& states, double value = 0, double variance = 0) {
  StateLayout& layout = space.layout;
  if (layout.*states.present || layout.Dimension() + states.count > kMaxStates) return;
  for (int i = 0; i < states.count; ++i) insertStateAt(space, (layout.*states.index)(), value, variance);
  layout.*states.present = true;
  logStateChange(space, StateChange::Inserted, states.kind);
}

void removeOptional(FilterStateSpace& space, const OptionalStates& states) {
  StateLayout& layout = space.layout;
  if (!(layout.*states.present)) return;
  for (int i = 0; i < states.count; ++i) removeStateAt(space, (layout.*states.index)());
  layout.*states.present = false;
  logStateChange(space, StateChange::Removed, states.kind);
}

void clearStates(FilterStateSpace& space) {
  logStateChange(space, StateChange::Removed, StateKind::All);
  space.layout = {};
  space.covariance.resizePackedSymmetric(kPosClockStates);
  space.covariance.Fill(0);
  space.stateValues.Resize(kPosClockStates);
  space.stateValues.Fill(0);
  space.stateCorrections = {};
}

}  // namespace

FilterStateSpace::FilterStateSpace(StackAllocator& allocator, EngineLog engineLog)
    : log(engineLog),
      covariance(allocator, kPosClockStates, kMaxStates),
      stateValues(allocator, kPosClockStates, kMaxStates) {
  clearStates(*this);
}

void logStateChange(const FilterStateSpace& space, StateChange change, StateKind kind, SvIndex sv) {
  static constexpr const char* kNames[] = {
      "N1",        "N2",           "Iono",           "Code Drift", "Phase Center Offset", "Troposphere scaling factor",
      "Pos/Clock", "Pos velocity", "Clock Velocity", "ALL"};
  const char sign = static_cast<char>(change);
  const char* const name = kNames[static_cast<int>(kind)];
  if (kind <= StateKind::Iono) {
    space.log.Print("[%c%s : %2d]\n", sign, name, sv.DisplayNumber());
  } else if (kind == StateKind::PosClock) {
    const auto [baseline, clock] = readBaselineAndClock(space);
    space.log.Print("[%c%s : %.2f %.2f %.2f %.2f]\n", sign, name, baseline.x, baseline.y, baseline.z, clock);
  } else {
    space.log.Print("[%c%s]\n", sign, name);
  }
}

bool insertAmbiguityState(FilterStateSpace& space, Band band, SvIndex sv, double value, double variance) {
  SvSet& members = space.layout.ambiguities[band];
  if (members.Test(sv) || !insertStateAt(space, space.layout.AmbiguityIndex(band, sv), value, variance)) return false;
  members.Set(sv);
  return true;
}

void removeAmbiguityState(FilterStateSpace& space, Band band, SvIndex sv) {
  SvSet& members = space.layout.ambiguities[band];
  if (!members.Test(sv)) return;
  removeStateAt(space, space.layout.AmbiguityIndex(band, sv));
  members.Reset(sv);
  logStateChange(space, StateChange::Removed, AmbiguityKind(band), sv);
}

void countRefloats(FilterStateSpace& space, const PerBand<SvSet>& satellites) {
  for (const Band band : kBands) {
    for (const SvIndex sv : satellites[band]) ++space.refloatCounts[band][sv];
  }
}

void inflateAmbiguityVariances(FilterStateSpace& space) {
  for (int i = 0; i < space.layout.AmbiguityCount(); ++i) space.covariance(i, i) += kLoosenedVariance;
  countRefloats(space, space.layout.ambiguities);
}

void syncCommonAmbiguityStates(FilterStateSpace& space, const PerBand<SvSet>& fixed) {
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    if (!space.layout.hasCommon[group] || (fixed[BandOf(group)] & SatellitesOf(group)).Any()) continue;
    removeStateAt(space, space.layout.CommonIndex(group));
    space.layout.hasCommon[group] = false;
  }
}

void addIonoState(FilterStateSpace& space, SvIndex sv, double variance) {
  if (space.layout.ionoStates.Test(sv) || !insertStateAt(space, space.layout.IonoIndex(sv), 0, variance)) return;
  space.layout.ionoStates.Set(sv);
  logStateChange(space, StateChange::Inserted, StateKind::Iono, sv);
}

void removeIonoState(FilterStateSpace& space, SvIndex sv) {
  if (!space.layout.ionoStates.Test(sv)) return;
  removeStateAt(space, space.layout.IonoIndex(sv));
  space.layout.ionoStates.Reset(sv);
  logStateChange(space, StateChange::Removed, StateKind::Iono, sv);
}

void removeAllIonoStates(FilterStateSpace& space) {
  for (const SvIndex sv : space.layout.ionoStates) removeIonoState(space, sv);
}

void addCodeDriftState(FilterStateSpace& space, double sigma) { addOptional(space, kCodeDrift, 0, Square(sigma)); }
void removeCodeDriftState(FilterStateSpace& space) { removeOptional(space, kCodeDrift); }

void addPhaseCenterState(FilterStateSpace& space, double sigma, double value) {
  addOptional(space, kPhaseCenter, value, Square(sigma));
}
void removePhaseCenterState(FilterStateSpace& space) { removeOptional(space, kPhaseCenter); }

void addTroposphereState(FilterStateSpace& space, double sigma) { addOptional(space, kTroposphere, 0, Square(sigma)); }
void removeTropoState(FilterStateSpace& space) { removeOptional(space, kTroposphere); }

void setVelocityStates(FilterStateSpace& space, const Matrix3& covariance) {
  addOptional(space, kVelocity);
  if (space.layout.hasVelocity) restartVectorAt(space, space.layout.VelocityIndex(), {}, covariance);
}
void removeVelocityStates(FilterStateSpace& space) { removeOptional(space, kVelocity); }

void setClockVelocityState(FilterStateSpace& space, double variance) {
  addOptional(space, kClockVelocity);
  if (space.layout.hasClockVelocity) restartStateAt(space, space.layout.ClockVelocityIndex(), 0, variance);
}
void removeClockVelocityState(FilterStateSpace& space) { removeOptional(space, kClockVelocity); }

void setPosClockStates(FilterStateSpace& space, const BaselineAndClock& start, const Matrix3& covariance) {
  restartVectorAt(space, space.layout.BaselineIndex(), start.baseline * kL1CyclesPerMetre, covariance);
  restartStateAt(space, space.layout.ClockIndex(), start.clock * kL1CyclesPerMetre, kUnknownVariance);
}

void shiftBaselineStates(FilterStateSpace& space, const Vector3& metres) {
  space.stateValues.SetVector3(space.layout.BaselineIndex(), readBaselineStates(space) + metres * kL1CyclesPerMetre);
}

void loosenBaselineStates(FilterStateSpace& space, double sigma) {
  const int baseline = space.layout.BaselineIndex();
  const double variance = Square(sigma) * kL1CyclesPerMetreSquared;
  for (int axis = 0; axis < kAxes; ++axis) space.covariance(baseline + axis, baseline + axis) += variance;
}

void unlearnBaseline(FilterStateSpace& space, double sigma) {
  PackedSymMatrix& p = space.covariance;
  const int baseline = space.layout.BaselineIndex();
  PackedSymMatrix inverse(space.stateValues.Allocator(), kAxes);
  inverse.Assign(kAxes, [&](int i, int j) { return p(baseline + i, baseline + j); });
  if (!inverse.Invert()) return;

  // How far each state moves with an axis.
  Matrix followers(space.stateValues.Allocator(), kAxes, p.Dimension());
  for (int axis = 0; axis < kAxes; ++axis) {
    for (int state = 0; state < p.Dimension(); ++state) {
      for (int k = 0; k < kAxes; ++k) followers(axis, state) += inverse(axis, k) * p(baseline + k, state);
    }
  }
  for (int axis = 0; axis < kAxes; ++axis) {
    p.AddOuterProduct(Square(sigma) * kL1CyclesPerMetreSquared, followers[axis]);
  }
}

void shiftClockState(FilterStateSpace& space, double metres, double variance) {
  const int clock = space.layout.ClockIndex();
  space.stateValues[clock] += metres * kL1CyclesPerMetre;
  space.covariance(clock, clock) += variance * kL1CyclesPerMetreSquared;
}

BaselineAndClock readBaselineAndClock(const FilterStateSpace& space) {
  return {readBaselineStates(space) * kL1Wavelength, space.stateValues[space.layout.ClockIndex()] * kL1Wavelength};
}

Vector3 readBaselineStates(const FilterStateSpace& space) {
  return space.stateValues.Vector3At(space.layout.BaselineIndex());
}

double maxPositionVariance(const FilterStateSpace& space) {
  const Vector3 variances = space.covariance.Block3(space.layout.BaselineIndex()).Diagonal();
  return std::max({0.0, variances.x, variances.y, variances.z});
}

double positionSigma(const FilterStateSpace& space) {
  const Vector3 variances = space.covariance.Block3(space.layout.BaselineIndex()).Diagonal();
  return kL1Wavelength * std::sqrt(std::abs(variances.x) + std::abs(variances.y) + std::abs(variances.z));
}

void resetSubFilter(FilterStateSpace& space, ResetMask mask) {
  if (mask == kResetEverything) return clearStates(space);

  if (mask.Has(ResetPart::PosClock)) {
    setPosClockStates(space, {}, Matrix3::Identity() * kUnknownVariance);
    logStateChange(space, StateChange::Inserted, StateKind::PosClock);
  }
  if (mask.Has(ResetPart::Biases)) {
    removeCodeDriftState(space);
    removePhaseCenterState(space);
  }
  if (mask.Has(ResetPart::Atmosphere)) {
    removeTropoState(space);
    removeAllIonoStates(space);
  }
  for (const Band band : {Band::L2, Band::L1}) {
    if (!mask.Has(AmbiguityPart(band))) continue;
    for (const SvIndex sv : space.layout.ambiguities[band]) removeAmbiguityState(space, band, sv);
  }
}

void decorrelatePosClock(FilterStateSpace& space) {
  const int first = space.layout.BaselineIndex();
  for (int i = first; i < first + kPosClockStates; ++i) space.covariance.ResetState(i, kLoosenedVariance);
}

}  // namespace plotvista::engine
