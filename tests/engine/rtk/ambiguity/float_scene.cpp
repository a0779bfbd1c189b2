#include "tests/engine/rtk/ambiguity/float_scene.h"

#include <algorithm>
#include <cmath>
#include <vector>

namespace plotvista::engine {
namespace {

/// What all ambiguities share, in cycles of each signal.
constexpr double kReceiverPhase = 1234.37;

Vector3 LineOfSight(SvIndex sv) {
  const double azimuth = 2.4 * sv.Value();
  const double elevation = 0.2 + 0.19 * (sv.Value() * 3 % 7);
  return {std::cos(azimuth) * std::cos(elevation), std::sin(azimuth) * std::cos(elevation), std::sin(elevation)};
}

}  // namespace

FloatScene::FloatScene() {
  epoch.baselineKm = 1;
  epoch.rms = 0.1;
  epoch.dop = 1;
  epoch.highSatellites = SvSet::All();
  epoch.localAxes = Matrix3::Identity();
  filter.lastEpochTime = 1000;
}

int FloatScene::TrueCycles(Band band, SvIndex sv) {
  return (sv.Value() * 7919 + (band == Band::L2 ? 431 : 0)) % 2001 - 1000;
}

void FloatScene::Build(const PerBand<SvSet>& satellites, const Vector3& error, double sigma, double noise) {
  FilterStateSpace& states = filter.states;
  setPosClockStates(states, {baseline, 0}, {});
  addTroposphereState(states, 0.1);
  setVelocityStates(states, Matrix3::Identity());
  const auto wavelength = [&](Band band, SvIndex sv) {
    return kL1Frequency / filter.glonassChannels.Frequency(sv, band);
  };
  for (const Band band : kBands) {
    for (const SvIndex sv : satellites[band]) {
      const double value = (TrueCycles(band, sv) + kReceiverPhase) * wavelength(band, sv);
      insertAmbiguityState(states, band, sv, value + 0.3 * noise * std::sin(5.0 * sv.Value()), Square(noise));
    }
  }

  const auto addSharedError = [&](double value, double deviation, std::optional<int> state, auto effect) {
    std::vector<double> column(states.layout.Dimension());
    if (state) column[*state] = 1;
    for (const Band band : kBands) {
      for (const SvIndex sv : satellites[band]) column[states.layout.AmbiguityIndex(band, sv)] = effect(band, sv);
    }
    AddScaled(states.stateValues, value, column);
    states.covariance.AddOuterProduct(Square(deviation), column);
  };
  for (int axis = 0; axis < kAxes; ++axis) {
    addSharedError(error[axis] * kL1CyclesPerMetre, sigma * kL1CyclesPerMetre, states.layout.BaselineIndex() + axis,
                   [&](Band, SvIndex sv) { return LineOfSight(sv)[axis]; });
  }
  addSharedError(0, 10, std::nullopt, wavelength);
}

Resolution FloatScene::Resolve(DelayedFixState* delayedFix) {
  return resolveAmbiguities(filter, settings, extra, epoch, health, delayedFix);
}

int FloatScene::ResolveUntilFixed(int limit) {
  for (int searches = 1; searches <= limit; ++searches) {
    if (Resolve().outcome == FixOutcome::Fixed) return searches;
  }
  return 0;
}

double FloatScene::AmbiguityError(Band band, SvIndex sv) const {
  const StateLayout& layout = filter.states.layout;
  const DoubleVector& values = filter.states.stateValues;
  const double l1Cycles = filter.fixed[band].Test(sv)
                              ? values[layout.CommonIndex(GroupOf(band, sv))] * commonStateFactor(filter, sv) +
                                    fixedOffset(filter, band, sv)
                              : values[layout.AmbiguityIndex(band, sv)];
  return l1Cycles * filter.glonassChannels.Frequency(sv, band) / kL1Frequency - TrueCycles(band, sv) - kReceiverPhase;
}

double FloatScene::WorstAmbiguityError() const {
  double worst = 0;
  for (const Band band : kBands) {
    for (const SvIndex sv : ambiguitySvs(filter, band)) worst = std::max(worst, std::abs(AmbiguityError(band, sv)));
  }
  return worst;
}

}  // namespace plotvista::engine
