#include "engine/rtk/filter/time_update.h"

#include <algorithm>
#include <cmath>

#include "engine/rtk/filter/projection.h"

namespace plotvista::engine {
namespace {

constexpr std::uint32_t kMaxFloatAgeMs = 31000;

// While the signals are being acquired again soon after a fix, the ionosphere is held at what that fix measured.
constexpr std::uint32_t kFreezeFixAgeMs = 250000;
constexpr int kFreezeMaxFixed = 2;
constexpr double kFrozenNoiseInterval = 0.01;

void startVelocity(RtkFilter& filter, const Matrix3& localAxes) {
  const KinematicModel& model = filter.kinematicModelRow();
  setVelocityStates(filter.states, localCovariance(localAxes, model.horizontalVelocity, model.verticalVelocity));
}

void startClockVelocity(RtkFilter& filter) {
  setClockVelocityState(filter.states, Square(filter.clockModelRow().velocity * kL1CyclesPerMetre));
}

/// Adds or removes velocity and clock velocity as the models ask.
void syncMotionStates(RtkFilter& filter, const Matrix3& localAxes) {
  if (!filter.kinematicModelRow().hasVelocity) {
    removeVelocityStates(filter.states);
  } else if (!filter.states.layout.hasVelocity) {
    startVelocity(filter, localAxes);
  }
  if (!filter.clockModelRow().hasVelocity) {
    removeClockVelocityState(filter.states);
  } else if (!filter.states.layout.hasClockVelocity) {
    startClockVelocity(filter);
  }
}

void advanceAges(RtkFilter& filter, std::uint32_t intervalMs) {
  for (const Band band : kBands) filter.ambiguityAges[band].ageSvAgeTable(intervalMs);
  filter.ionoAges.ageSvAgeTable(intervalMs);
  filter.codeBiasAge.Advance(intervalMs);
  filter.phaseCenterAge.Advance(intervalMs);

  filter.fixAges.ageFixAges(intervalMs);
  const bool oneBand = ambiguitySvs(filter, Band::L1).Empty() || ambiguitySvs(filter, Band::L2).Empty();
  const bool takesEither = oneBand && filter.fixAges.takesOneBand;
  filter.fixAges.restartFixAges(takesEither ? filter.fixed.l1 | filter.fixed.l2 : filter.fixed.l1 & filter.fixed.l2);
}

void retireAmbiguities(RtkFilter& filter, Band band) {
  const char* const name = band == Band::L1 ? "N1" : "N2";
  SvAgeTable& table = filter.ambiguityAges[band];
  for (const SvIndex sv : ambiguitySvs(filter, band)) {
    const bool old = table.IsExpired(sv) || (!filter.fixed[band].Test(sv) && table.ages[sv] > kMaxFloatAgeMs);
    const bool wrong = filter.skipCounts[band].IsExhausted(sv);
    if (old) {
      table.satellites.Reset(sv);
      filter.log.Print("[%s is old: %d]\n", name, sv.DisplayNumber());
    }
    if (wrong) filter.log.Print("[%s is wrong: %d]\n", name, sv.DisplayNumber());
    if (old || wrong) dropAmbiguity(filter, band, sv);
  }
}

void retireOldStates(RtkFilter& filter) {
  FilterStateSpace& space = filter.states;
  if (!filter.codeBiasAge.active) removeCodeDriftState(space);
  if (!filter.phaseCenterAge.active || !filter.tuning.phaseCenterEstimation) removePhaseCenterState(space);

  SvSet oldIonosphere;
  for (const SvIndex sv : space.layout.ionoStates) oldIonosphere.Set(sv, filter.ionoAges.IsExpired(sv));
  removeIonoStates(filter, oldIonosphere);

  retireAmbiguities(filter, Band::L2);
  retireAmbiguities(filter, Band::L1);
  syncCommonAmbiguityStates(space, filter.fixed);
}

/// One fixed satellite alone has no fixed difference left, and takes its system's fixes on the other band with it.
void releaseLoneFixes(RtkFilter& filter, SvSet system, const char* name) {
  const PerBand<SvSet> fixed = {filter.fixed.l1 & system, filter.fixed.l2 & system};
  if (fixed.l1.Count() != 1 && fixed.l2.Count() != 1) return;
  filter.log.Print("[HEALTH RELEASE %s AMBIGS...]\n", name);
  countRefloats(filter.states, fixed);
  refloatFixedAmbiguities(filter, fixed);
}

void releaseFlaggedFixes(RtkFilter& filter, const CarrierFlags& flags) {
  const PerBand<SvSet> flagged = {flags.warnings.l1 | flags.slipWarnings.l1, flags.warnings.l2 | flags.slipWarnings.l2};
  refloatFixedAmbiguities(filter, flagged);
  countRefloats(filter.states, flagged);
}

bool hasJustLostFix(const RtkFilter& filter, const CarrierFlags& flags) {
  const auto recent = [](std::uint32_t age) { return age < kFreezeFixAgeMs; };
  const auto lost = [&](Band band) { return (filter.fixed[band] & flags.carriers[band]).Count() <= kFreezeMaxFixed; };
  return std::ranges::any_of(filter.fixAges.ages, recent) && std::ranges::all_of(kBands, lost);
}

/// The interval by which all states but the moving ones drift: above one second, only the root of the real one.
double noiseIntervalFor(const RtkFilter& filter, double seconds, const CarrierFlags& flags) {
  const double interval = seconds > 1 ? std::sqrt(seconds) : seconds;
  if (seconds > 1) filter.log.Print("Project deltaT: %.3f\n", interval);
  if (!flags.youngLocks) return interval;

  filter.log.Print("FFF: Ready to freeze IONO\n");
  if (!hasJustLostFix(filter, flags)) return interval;
  filter.log.Print("FFF: GOOD: FREEZE_IONO\n");
  return kFrozenNoiseInterval;
}

void project(RtkFilter& filter, const Matrix3& localAxes, double seconds, const CarrierFlags& flags) {
  StateTransition transition(filter.allocator, filter.states.layout.Dimension(), seconds);
  buildStateNoise(filter, noiseIntervalFor(filter, seconds, flags), flags, transition);
  buildMotionNoise(filter, localAxes, transition);
  projectStates(filter.states, transition);
}

}  // namespace

std::optional<Projection> timeUpdate(RtkFilter& filter, const Matrix3& localAxes, WeekMs time,
                                     const CarrierFlags& flags) {
  // Projected or not, this epoch is linearised where the last one's corrections have already led.
  filter.states.stateCorrections = {};
  filter.clockSteeringDone = false;
  filter.chooseIntervalModel();
  syncMotionStates(filter, localAxes);

  const std::uint32_t intervalMs = std::abs(DifferenceMs(time, filter.lastEpochTime.value_or(time)));
  if (intervalMs == 0) return std::nullopt;
  const double seconds = intervalMs * 0.001;

  ++filter.epochsSinceReset;
  filter.contrast.Propagate(seconds);
  advanceAges(filter, intervalMs);
  retireOldStates(filter);
  releaseLoneFixes(filter, SatellitesOf(AmbiguityGroup::L1Gps), "GPS");
  releaseLoneFixes(filter, kGlonassSatellites, "GLN");
  project(filter, localAxes, seconds, flags);
  filter.lastEpochTime = time;
  releaseFlaggedFixes(filter, flags);
  return Projection{readBaselineAndClock(filter.states), maxPositionVariance(filter.states)};
}

void resetMotionStates(RtkFilter& filter, const Matrix3& localAxes) {
  if (filter.kinematicModelRow().hasVelocity && filter.states.layout.hasVelocity) startVelocity(filter, localAxes);
  if (filter.clockModelRow().hasVelocity && filter.states.layout.hasClockVelocity) startClockVelocity(filter);
}

}  // namespace plotvista::engine
