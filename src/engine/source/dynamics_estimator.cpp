#include "engine/source/dynamics_estimator.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {
namespace {

constexpr double kLongestInterval = 30;
constexpr int kLowestElevationDegrees = 5;
constexpr double kLeastClockSigma = 0.001;
constexpr int kFewestForClock = 5;   ///< Satellites that tell the clock from the motion by themselves.
constexpr double kLeastSlip = 0.02;  ///< Metres: a residual beyond the noise of the phases.

/// The least displacement of classes 1 to 6, in metres. Their numbers are those of the dynamics models; a ship cannot
/// be told from an automobile.
constexpr std::array kClassThresholds = {0.01, 0.1, 1.0, 1.0, 40.0, 100.0};
constexpr double kLeastWalk = kClassThresholds[1];
/// Seconds. Shorter epochs add up to it, so that a motion is of the same class at any rate.
constexpr double kClassInterval = 1;
/// In m/s. A rover that climbs or sinks faster counts as walking at least: the quasi-static model allows for 2 cm/s in
/// height, and holds on to the old position beyond that.
constexpr double kLeastClimbRate = 0.015;
/// Seconds. Over them the noise of the phases cancels out.
constexpr double kClimbSmoothing = 3;
/// In m/s. The automobile's model holds on to the height of a rover that climbs or sinks faster.
constexpr double kLeastFlightClimb = 3;
constexpr double kLeastFlightSpeed = kClassThresholds[4];
constexpr int kQuasiStatic = static_cast<int>(DynamicsModel::QuasiStatic);
constexpr int kWalking = static_cast<int>(DynamicsModel::Walking);
constexpr int kAutomobile = static_cast<int>(DynamicsModel::Automobile);
constexpr int kAircraft = static_cast<int>(DynamicsModel::Aircraft);

bool HasCarrier(const RoverSatMeasurement& satellite) {
  return satellite.number.IsGps() && !satellite.state.position.IsZero() && satellite.ca.carrierPhase != 0;
}

Vector3 DisplacementOf(const LsmSolver::Fit& fit) { return {fit.solution[0], fit.solution[1], fit.solution[2]}; }

/// A carrier that has slipped unnoticed passes for motion. Where the others agree without one of them, that one has;
/// few satellites may leave a choice, and then the least motion is the likeliest.
std::optional<LsmSolver::Fit> SolveWithoutSlip(const LsmSolver& solver) {
  const std::optional<LsmSolver::Fit> all = solver.Solve();
  if (!all || all->largestResidual < kLeastSlip || solver.Count() <= kFewestForClock) return all;
  std::optional<LsmSolver::Fit> best;
  for (int slipped = 0; slipped < solver.Count(); ++slipped) {
    const std::optional<LsmSolver::Fit> fit = solver.Without(slipped).Solve();
    if (!fit || fit->largestResidual >= kLeastSlip) continue;
    if (!best || Norm(DisplacementOf(*fit)) < Norm(DisplacementOf(*best))) best = fit;
  }
  return best ? best : all;
}

int ClassOf(double metres) {
  return static_cast<int>(std::ranges::count_if(kClassThresholds, [metres](double least) { return metres >= least; }));
}

/// What a receiver at rest with a perfect clock would measure, in metres.
double ModelledRange(const SatelliteState& satellite, const Vector3& receiver) {
  return Distance(satellite.position, receiver) + SagnacTerm(satellite.position, receiver) -
         satellite.clockOffset * kSpeedOfLight;
}

}  // namespace

std::optional<Vector3> DynamicsEstimator::Update(const RoverRawEpoch& epoch) {
  const double interval = epoch.time - previousTime_;
  const bool comparable =
      previousTime_.IsValid() && interval >= 0 && interval <= kLongestInterval && !epoch.position.IsZero();
  const std::optional<LsmSolver::Fit> fit = comparable ? FitDisplacement(epoch) : std::nullopt;
  const auto isContinuous = [this](const RoverSatMeasurement& satellite) {
    return FindContinuous(satellite) != nullptr;
  };
  const auto carriers = std::ranges::count_if(epoch.satellites, isContinuous);
  StoreEpoch(epoch);
  if (!fit) {
    velocity_ = recentMotion_ = {};
    return std::nullopt;
  }

  const Vector3 displacement = DisplacementOf(*fit);
  const Vector3 velocity = interval > 0 ? displacement / interval : Vector3{};
  SmoothVelocity(velocity, interval);
  const Vector3 up = epoch.position / Norm(epoch.position);

  // Few carriers cannot tell a climb from the clock, nor a motion from a slip. But a slip is over in an epoch.
  const auto isFlight = [&](const Vector3& motion) {
    const bool climbs = carriers >= kFewestForClock && std::abs(Vec3Dot(motion, up)) >= kLeastFlightClimb;
    return Norm(motion) >= kLeastFlightSpeed || climbs;
  };
  const bool isSure = carriers > kFewestForClock && fit->largestResidual < kLeastSlip;
  const bool flies = isFlight(velocity) && (isSure || isFlight(recentMotion_));

  recentMotion_ = displacement + recentMotion_ * std::max(0.0, 1 - interval / kClassInterval);
  const double distance = Norm(recentMotion_) - fit->largestResidual;
  const bool rises = std::abs(Vec3Dot(velocity_, up)) >= kLeastClimbRate;
  const int seen = ClassOf(distance);
  Classify(flies ? std::max(seen, kAircraft) : std::clamp(seen, rises ? kWalking : 0, kAutomobile), interval);
  if (distance >= kLeastWalk) velocity_ = {};  // What the distance tells needs no second proof.
  return displacement;
}

void DynamicsEstimator::SmoothVelocity(const Vector3& velocity, double interval) {
  velocity_ = velocity + (velocity_ - velocity) * std::exp(-interval / kClimbSmoothing);
}

void DynamicsEstimator::StoreEpoch(const RoverRawEpoch& epoch) {
  previousTime_ = epoch.time;
  previous_.clear();
  for (const RoverSatMeasurement& satellite : epoch.satellites) {
    if (HasCarrier(satellite))
      previous_.push_back(
          {satellite.number, satellite.ca.carrierPhase, satellite.ca.warnings.QuestionablePhase(), satellite.state});
  }
}

/// The satellite's carrier of the previous epoch, or null when the two cannot be differenced.
const DynamicsEstimator::Carrier* DynamicsEstimator::FindContinuous(const RoverSatMeasurement& satellite) const {
  const SignalWarnings warnings = satellite.ca.warnings;
  if (!HasCarrier(satellite) || warnings.LossOfLock() || warnings.PossibleSlip()) return nullptr;
  const auto before = std::ranges::find(previous_, satellite.number, &Carrier::number);
  if (before == previous_.end() || before->questionable != warnings.QuestionablePhase()) return nullptr;
  return before->state.issue == satellite.state.issue ? before : nullptr;
}

/// The unknowns are the displacement and the change of the receiver's clock.
std::optional<LsmSolver::Fit> DynamicsEstimator::FitDisplacement(const RoverRawEpoch& epoch) const {
  LsmSolver solver(4);
  double sum = 0;
  double sumOfSquares = 0;
  for (const RoverSatMeasurement& satellite : epoch.satellites) {
    const Carrier* before = FindContinuous(satellite);
    if (!before || satellite.elevationDegrees < kLowestElevationDegrees) continue;
    const double change =
        (satellite.ca.carrierPhase - before->phase) * kL1Wavelength -
        (ModelledRange(satellite.state, epoch.position) - ModelledRange(before->state, epoch.position));
    const Vector3 toReceiver = epoch.position - satellite.state.position;
    const Vector3 unit = toReceiver / Norm(toReceiver);
    solver.AddObservation({unit.x, unit.y, unit.z, 1}, change, std::sin(ToRadians(satellite.elevationDegrees)));
    sum += change;
    sumOfSquares += Square(change);
  }
  if (solver.Count() == 0) return std::nullopt;

  if (solver.Count() >= kFewestForClock) return SolveWithoutSlip(solver);

  // Tying the clock to the mean change keeps a poor geometry from turning noise into motion. It also hides a change of
  // height, which all satellites see alike.
  const double mean = sum / solver.Count();
  const double variance = std::max(sumOfSquares / solver.Count() - Square(mean), Square(kLeastClockSigma));
  solver.AddObservation({0, 0, 0, 1}, mean, 1 / std::sqrt(variance));
  return solver.Solve();
}

void DynamicsEstimator::Classify(int seen, double interval) {
  for (double& seconds : sinceSeen_) {
    if (seconds < kWindowSeconds) seconds += interval;
  }
  sinceSeen_[seen] = 0;

  int fastest = kClassCount - 1;
  while (fastest > kQuasiStatic && sinceSeen_[fastest] >= kWindowSeconds) --fastest;
  if (fastest > kAircraft) log_.Print("DynEst: TOO HIGH Dynamic %d\n", fastest);
  model_ = static_cast<DynamicsModel>(std::min(fastest, kAircraft));
}

}  // namespace plotvista::engine
