#include "engine/rtk/epoch/accuracy.h"

#include <array>
#include <cmath>

namespace plotvista::engine {
namespace {

struct StatusAccuracy {
  double varianceFactor;
  double kinematicFloor;  ///< Metres.
};

/// By `RtkStatus`.
constexpr std::array<StatusAccuracy, 5> kStatusAccuracy = {{
    {1, 10},          // none
    {1, 0.1},         // code
    {2.0 / 3, 0.05},  // float
    {1.5, 0.01},      // partially fixed
    {1.5, 0.001},     // fixed
}};

// The static floor: a part that stays, and one that averages out, the more slowly the longer the baseline is.
constexpr double kStaticFloor = 0.0005;  ///< Metres.
constexpr double kLastingPpm = 0.1;
constexpr double kAveragingPpm = 0.5;
constexpr double kAveragingEpochs = 3600;
constexpr double kAveragingDoublesAt = 20000;  ///< Metres.

/// A sigma below this share of the floor is too small to be scaled up.
constexpr double kDegenerateShare = 1e-7;

/// Of the displacement between two epochs at a DOP of 1: metres along north, east and up.
constexpr Vector3 kDisplacementSigmas = {0.01, 0.01, 0.02};

const StatusAccuracy& accuracyOf(RtkStatus status) { return kStatusAccuracy[static_cast<int>(status)]; }

Vector3 velocitySigmas(const RtkFilter& filter, const EpochWork& work) {
  if (work.intervalMs > 0 && work.solutionBlock.epochCounter > 1) {
    return kDisplacementSigmas * (work.solutionBlock.dop.position / (work.intervalMs * 0.001));
  }
  const KinematicModel& model = filter.kinematicModelRow();
  return {model.horizontalVelocity, model.horizontalVelocity, model.verticalVelocity};
}

/// For how long codes must be averaged to be as sure of the position as the filter is.
double codeSeconds(const RtkContext& context, const RtkEpochResult& result) {
  constexpr double kLeastVariance = 1e-9;  // A known baseline may claim none.
  const DesignRows& codes = context.rtkFilter.codeBlocks.l1.rows;
  if (codes.empty()) return 0;
  double weights = 0;
  for (const DesignRow& row : codes) weights += 1 / row.variance;
  const double ofOneEpoch = std::ssize(codes) / weights * Square(kL1Wavelength * result.dop.position);
  const double epochs = ofOneEpoch / std::max(result.positionCovariance.Trace(), kLeastVariance);
  // A soft reset loosens the position by less than the codes may have misled it.
  const double most = context.baseline.Known() ? epochs : std::min<double>(epochs, result.epochCounter);
  return most * context.epochIntervalEstimate.meanEpochInterval();
}

void scalePosition(RtkEpochResult& result, double varianceFactor, double floor) {
  const double sigma = result.positionSigma * std::sqrt(varianceFactor);
  if (sigma <= floor * kDegenerateShare) {
    result.positionCovariance += Matrix3::Identity() * (Square(floor) / kAxes);
  } else {
    const double scale = sigma < floor ? Square(floor / sigma) * varianceFactor : varianceFactor;
    result.positionCovariance = result.positionCovariance * scale;
  }
  result.positionSigma = std::max(sigma, floor);
}

}  // namespace

double accuracyFloor(const RtkEpochResult& result, bool kinematic) {
  if (kinematic) return accuracyOf(result.status).kinematicFloor;
  const double length = Norm(result.baseline);
  const double remaining = std::exp(-result.epochCounter / (kAveragingEpochs * (1 + length / kAveragingDoublesAt)));
  return kStaticFloor + (kLastingPpm + kAveragingPpm * remaining) * kPpm * length;
}

void scaleAccuracy(RtkContext& context, EpochWork& work) {
  RtkEpochResult& result = work.solutionBlock;
  if (!result.velocityCovariance.Diagonal().IsZero()) {
    result.velocityCovariance =
        computeBaselineCovariance(context.baseline.frame.rotation, velocitySigmas(context.rtkFilter, work));
  }

  result.codeSeconds = codeSeconds(context, result);
  const bool kinematic = context.workingSettings.main.kinematicsModel != static_cast<int>(DynamicsModel::Static);
  const double health = solutionHealth(context.rtkFilter, context.healthStatistic, result.status, kinematic);
  scalePosition(result, health * accuracyOf(result.status).varianceFactor, accuracyFloor(result, kinematic));
}

}  // namespace plotvista::engine
