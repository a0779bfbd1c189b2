#include "engine/rtk/filter/projection.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr double kLongBaselineAmbiguityDrift = 0.01;  ///< Cycles per second; it stands in for the ionosphere.
constexpr double kLargestCommonStep = 10.0;           ///< Cycles.
constexpr double kWarningNoisePerSecond = 4.0;        ///< Cycles^2.
constexpr double kSlipWarningNoise = 0.25;            ///< Cycles^2.

double commonVariance(double drift, double noiseInterval) {
  return Square(std::min(drift * std::max(noiseInterval, 1.0), kLargestCommonStep));
}

/// Lets the band's ambiguities of `systems`, float and common, share one random step.
void addSharedNoise(PackedSymMatrix& noise, const StateLayout& layout, Band band, SvSet systems, double variance) {
  BoundedVector<int, kMaxStates> members;
  for (const SvIndex sv : layout.ambiguities[band] & systems) members.push_back(layout.AmbiguityIndex(band, sv));
  for (const AmbiguityGroup group : kAmbiguityGroups) {
    if (layout.hasCommon[group] && BandOf(group) == band && (SatellitesOf(group) & systems).Any()) {
      members.push_back(layout.CommonIndex(group));
    }
  }
  for (std::size_t i = 0; i < members.size(); ++i) {
    for (std::size_t j = 0; j <= i; ++j) noise(members[i], members[j]) += variance;
  }
}

void buildAmbiguityNoise(const RtkFilter& filter, double noiseInterval, const CarrierFlags& flags,
                         PackedSymMatrix& noise) {
  const StateLayout& layout = filter.states.layout;
  const FilterTuning& tuning = filter.tuning;
  const double drift = filter.longBaseline ? kLongBaselineAmbiguityDrift : tuning.ambiguityDrift;
  for (int i = 0, count = layout.IonoStart(); i < count; ++i) noise(i, i) = Square(drift * noiseInterval);

  for (const Band band : kBands) {
    addSharedNoise(noise, layout, band, SvSet::All(), commonVariance(tuning.commonAmbiguityDrift, noiseInterval));
    addSharedNoise(noise, layout, band, kGlonassSatellites,
                   commonVariance(tuning.gloCommonAmbiguityDrift, noiseInterval));
    for (const SvIndex sv : layout.ambiguities[band] & (flags.warnings[band] | flags.slipWarnings[band])) {
      const int state = layout.AmbiguityIndex(band, sv);
      noise(state, state) += flags.warnings[band].Test(sv) ? kWarningNoisePerSecond * noiseInterval : kSlipWarningNoise;
    }
  }
}

void buildIonosphereNoise(const RtkFilter& filter, double noiseInterval, StateTransition& transition) {
  const StateLayout& layout = filter.states.layout;
  const bool byFixAge = filter.fixAges.mode != FixAgeTable::Mode::Ignored;
  const double lengthSquared = baselineLengthSquared(filter);
  int state = layout.IonoStart();
  for (const SvIndex sv : layout.ionoStates) {
    const double tau = byFixAge ? filter.fixAges.fixAgeCorrelationTime(sv) : filter.tuning.ionoCorrelationTime;
    transition.SetFading(state++, std::exp(-noiseInterval / tau), ionoStateVariance(filter, sv, lengthSquared));
  }
}

/// What a variance of acceleration, times these factors, adds to a position and its velocity. They are tuning: white
/// noise would give one power of the interval less.
struct AccelerationFactors {
  explicit AccelerationFactors(double dt) : position(Square(dt * dt) / 3), cross(dt * dt * dt / 2), velocity(dt * dt) {}

  double position;
  double cross;
  double velocity;
};

/// `row` is not less than `column`, and `block` is symmetric.
void setSymmetricBlock(PackedSymMatrix& matrix, int row, int column, const Matrix3& block) {
  for (int i = 0; i < kAxes; ++i) {
    for (int j = 0; j < kAxes; ++j) matrix(row + i, column + j) = block(i, j);
  }
}

void buildPositionNoise(const RtkFilter& filter, const Matrix3& localAxes, StateTransition& transition) {
  const StateLayout& layout = filter.states.layout;
  const KinematicModel& model = filter.kinematicModelRow();
  const int position = layout.BaselineIndex();
  if (!layout.hasVelocity) {
    const Matrix3 speed = localCovariance(localAxes, model.horizontalVelocity, model.verticalVelocity);
    setSymmetricBlock(transition.noise, position, position, speed * Square(transition.interval));
    return;
  }
  const Matrix3 acceleration = localCovariance(localAxes, model.horizontalAcceleration, model.verticalAcceleration);
  const AccelerationFactors factors(transition.interval);
  const int velocity = layout.VelocityIndex();
  setSymmetricBlock(transition.noise, position, position, acceleration * factors.position);
  setSymmetricBlock(transition.noise, velocity, position, acceleration * factors.cross);
  setSymmetricBlock(transition.noise, velocity, velocity, acceleration * factors.velocity);
}

void buildClockNoise(const RtkFilter& filter, StateTransition& transition) {
  const StateLayout& layout = filter.states.layout;
  const ClockModel& model = filter.clockModelRow();
  const int clock = layout.ClockIndex();
  if (!layout.hasClockVelocity) {
    transition.noise(clock, clock) = Square(model.velocity * kL1CyclesPerMetre * transition.interval);
    return;
  }
  const double acceleration = Square(model.acceleration * kL1CyclesPerMetre);
  const AccelerationFactors factors(transition.interval);
  const int velocity = layout.ClockVelocityIndex();
  transition.noise(clock, clock) = acceleration * factors.position;
  transition.noise(velocity, clock) = acceleration * factors.cross;
  transition.noise(velocity, velocity) = acceleration * factors.velocity;
}

/// state <- factor * state
void scaleState(FilterStateSpace& space, int state, double factor) {
  PackedSymMatrix& p = space.covariance;
  space.stateValues[state] *= factor;
  for (double& element : p[state]) element *= factor;
  for (int row = state; row < p.Dimension(); ++row) p(row, state) *= factor;
}

/// state <- state + seconds * rate
void advanceState(FilterStateSpace& space, int state, int rate, double seconds) {
  PackedSymMatrix& p = space.covariance;
  space.stateValues[state] += seconds * space.stateValues[rate];
  p(state, state) += seconds * (2 * p(rate, state) + seconds * p(rate, rate));
  for (int other = 0; other < p.Dimension(); ++other) {
    if (other != state) p(state, other) += seconds * p(rate, other);
  }
}

}  // namespace

StateTransition::StateTransition(StackAllocator& allocator, int dimension, double seconds)
    : interval(seconds), diagonal(allocator, dimension), noise(allocator, dimension) {
  diagonal.Fill(1);
}

void StateTransition::SetFading(int state, double factor, double variance) {
  diagonal[state] = factor;
  noise(state, state) = (1 - Square(factor)) * variance;
}

Matrix3 localCovariance(const Matrix3& localAxes, double horizontalSigma, double verticalSigma) {
  const double horizontal = Square(horizontalSigma * kL1CyclesPerMetre);
  const double vertical = Square(verticalSigma * kL1CyclesPerMetre);
  return TransformCovariance(localAxes, Matrix3::FromDiagonal({horizontal, horizontal, vertical}));
}

void buildStateNoise(const RtkFilter& filter, double noiseInterval, const CarrierFlags& flags,
                     StateTransition& transition) {
  const StateLayout& layout = filter.states.layout;
  const FilterTuning& tuning = filter.tuning;
  const auto setRandomWalk = [&](int state, double metresPerSecond) {
    transition.noise(state, state) = Square(metresPerSecond * noiseInterval * kL1CyclesPerMetre);
  };

  buildAmbiguityNoise(filter, noiseInterval, flags, transition.noise);
  buildIonosphereNoise(filter, noiseInterval, transition);
  if (layout.hasCodeDrift) setRandomWalk(layout.CodeBiasIndex(), tuning.codeBiasDrift);
  if (layout.hasPhaseCenter) setRandomWalk(layout.PhaseCenterIndex(), tuning.phaseCenterDrift);
  if (layout.hasTroposphere) {
    transition.SetFading(layout.tropoStateIndex(), std::exp(-noiseInterval / tuning.tropoCorrelationTime),
                         Square(tuning.troposphereSigma));
  }
}

void buildMotionNoise(const RtkFilter& filter, const Matrix3& localAxes, StateTransition& transition) {
  buildPositionNoise(filter, localAxes, transition);
  buildClockNoise(filter, transition);
}

// F is a product of steps that each change one state, so it is never formed.
void projectStates(FilterStateSpace& space, const StateTransition& transition) {
  const StateLayout& layout = space.layout;
  const int baseline = layout.BaselineIndex();
  for (int state = layout.IonoStart(); state < baseline; ++state) scaleState(space, state, transition.diagonal[state]);
  if (layout.hasVelocity) {
    const int velocity = layout.VelocityIndex();
    for (int axis = 0; axis < kAxes; ++axis) advanceState(space, baseline + axis, velocity + axis, transition.interval);
  }
  if (layout.hasClockVelocity) {
    advanceState(space, layout.ClockIndex(), layout.ClockVelocityIndex(), transition.interval);
  }
  space.covariance.Add(transition.noise);
  space.projectionInterval = transition.interval;
}

}  // namespace plotvista::engine
