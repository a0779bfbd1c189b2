#include "engine/rtk/epoch/baseline_start.h"

#include <algorithm>
#include <array>
#include <cmath>

#include "base/angles.h"
#include "engine/common/numeric/lsm_solver.h"

namespace plotvista::engine {
namespace {

// Lengths are metres.

/// A residual from here on is an outlier; the limit falls with each step, as the linearisation improves.
constexpr std::array kOutlierLimits = {1000.0, 500.0, 100.0, 50.0, 20.0};
constexpr int kMaxAttempts = 10;
constexpr double kConvergedStep = 1;

constexpr double kCodeSolutionSigma = 100;
constexpr double kLongestArrow = 20;
constexpr double kLeastArrowHeightSigma = 0.05;
/// How far a known baseline may be from the code solution, beyond that solution's largest residual.
constexpr double kKnownBaselineTolerance = 10;

struct BaselineStart {
  Vector3 vector;
  Vector3 sigmas = {kCodeSolutionSigma, kCodeSolutionSigma, kCodeSolutionSigma};  ///< North, east, up.
};

std::optional<LsmSolver::Fit> fitCorrection(const RoverEpoch& rover, const BaseEpoch& base, SvSet satellites,
                                            const Vector3& position, double clock) {
  LsmSolver solver(kPosClockStates);
  for (const SvIndex sv : satellites) {
    const RoverSatellite& satellite = rover.satellites[sv];
    const Vector3 path = position - satellite.satPosition;
    const double range = Norm(path);
    const double code = satellite.signal.l1.code - base.satellites[sv].signal.l1.code;
    const double modelled = range + SagnacTerm(satellite.satPosition, position);
    solver.AddObservation({path.x / range, path.y / range, path.z / range, 1}, code - modelled - clock);
  }
  return solver.Solve();
}

void logStart(EngineLog log, const char* kind, const BaselineStart& start) {
  log.Print("\n\n[%s: %.2f %.2f %.2f, sigma: %.2f %.2f %.2f]\n", kind, start.vector.x, start.vector.y, start.vector.z,
            start.sigmas.x, start.sigmas.y, start.sigmas.z);
}

/// A short arrow tells more than the codes: the rover is somewhere on a ring around the base.
void startFromArrow(const RtkContext& context, BaselineStart& start) {
  const ArrowSettings& arrow = context.workingSettings.arrow;
  if (!context.workingSettings.main.arrowOperation) return;
  if (arrow.length > context.extra.ValueOr(Extra::ArrowLengthLimit, kLongestArrow)) return;

  const double height = std::max(arrow.length * std::sin(ToRadians(arrow.maxElevation)), kLeastArrowHeightSigma);
  start = {{}, {arrow.length, arrow.length, height}};
  logStart(context.log, "Baseline Init for Arrow", start);
}

void startFromKnownBaseline(const RtkContext& context, double codeResidual, BaselineStart& start) {
  if (!context.baseline.Known()) return;
  auto [vector, sigmas] = *context.baseline.Known();
  const bool isPosition = Norm(vector) > kWgs84SemiMajorAxis / 2;
  if (isPosition) vector -= context.basePosition.frame.origin;

  const double distance = Distance(vector, start.vector);
  if (distance < codeResidual + kKnownBaselineTolerance) {
    start = {vector, sigmas};
    logStart(context.log, "Known Baseline Init", start);
  } else {
    context.log.Print("[Known Baseline Init: error suspected: %.3f\n", distance);
  }
}

}  // namespace

std::optional<CodeBaseline> solveCodeBaseline(const RoverEpoch& rover, const BaseEpoch& base,
                                              const Vector3& basePosition, int minSatellites, SvSet& satellites,
                                              EngineLog log) {
  BaselineAndClock estimate;
  std::size_t step = 0;
  for (int attempt = 0; attempt < kMaxAttempts && step < kOutlierLimits.size(); ++attempt) {
    const SvSet used = satellites - kSbasSatellites;
    if (used.Count() < minSatellites) {
      log.Print("%u too few SVs to initialise base line (%d)\n", rover.time, used.Count());
      break;
    }
    const auto fit = fitCorrection(rover, base, used, basePosition + estimate.baseline, estimate.clock);
    if (!fit) {
      log.Print("%u can't inverse LSM matrix for BaseLine initialization\n", rover.time);
      break;
    }

    if (fit->largestResidual >= kOutlierLimits[step++]) {
      const SvIndex outlier = used.NthMember(fit->worstObservation);
      satellites.Reset(outlier);
      log.Print("%u BaseLine init: outlier detected in SV %d\n", rover.time, outlier.DisplayNumber());
      if (used.Count() - 1 < minSatellites) {
        log.Print("\n%u too few SVs to initialise base line\n", rover.time);
        break;
      }
      step = 0;
      continue;
    }

    const auto [x, y, z, clock] = fit->solution;
    estimate = {estimate.baseline + Vector3{x, y, z}, estimate.clock + clock};
    if (fit->largestResidual < kOutlierLimits.back() && Norm({x, y, z}) < kConvergedStep) {
      const Vector3& found = estimate.baseline;
      log.Print("NumberOfCodesUsed: %d (%d)\n", satellites.Count(), satellites.Count());
      log.Print("\n[initial baseline estimate: %.3lf %.3lf %.3lf]\n", found.x, found.y, found.z);
      return CodeBaseline{estimate, fit->largestResidual};
    }
  }
  return std::nullopt;
}

bool initBaseline(RtkContext& context, EpochWork& work) {
  BaselineState& baseline = context.baseline;
  const LocalFrame& base = context.basePosition.frame;
  if (!base.valid) return false;
  if (baseline.IsValid()) return true;

  const int minSatellites = context.workingSettings.supp.minInitialisationSatellites;
  const auto code =
      solveCodeBaseline(work.rover, work.base, base.origin, minSatellites, work.sets.code.l1, context.log);
  if (!code) return false;

  BaselineStart start{code->estimate.baseline};
  startFromArrow(context, start);
  startFromKnownBaseline(context, code->largestResidual, start);

  const BaselineAndClock estimate = {start.vector, code->estimate.clock};
  baseline.moveBaselineFrame(base.origin, estimate);
  setPosClockStates(context.rtkFilter.states, estimate,
                    computeBaselineCovariance(baseline.frame.rotation, start.sigmas * kL1CyclesPerMetre));
  return true;
}

}  // namespace plotvista::engine
