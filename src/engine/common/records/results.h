#pragma once

#include <optional>

#include "base/bounded_vector.h"
#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/gps_time.h"
#include "engine/common/numeric/sv_set.h"
#include "engine/common/numeric/vector3.h"
#include "engine/common/records/dop.h"

// What the RTK core and the position filter hand to the solution output. Vectors and covariances are ECEF, in metres.

namespace plotvista::engine {

inline constexpr int kMaxResultResiduals = 16;

/// The numbers appear in the log.
enum class RtkStatus { None, Code, Float, PartiallyFixed, Fixed };

/// One of the four measurement updates of an RTK epoch.
struct UpdateSummary {
  int count = 0;   ///< Satellites used.
  double rms = 0;  ///< Of the post-fit residuals.
};

/// Post-fit residuals, in metres.
struct ResidualList {
  SvSet satellites;
  BoundedVector<double, kMaxResultResiduals> values;  ///< Of the first satellites, in ascending order.

  std::optional<double> Of(SvIndex sv) const {
    const int rank = satellites.RankOf(sv);
    return rank >= 0 && rank < std::ssize(values) ? std::optional(values[rank]) : std::nullopt;
  }
};

/// The RTK core's answer for one pair of epochs.
struct RtkEpochResult {
  bool valid = false;  ///< Otherwise only the time is filled.
  RtkStatus status = RtkStatus::None;
  WeekMs time = 0;
  int epochCounter = 0;  ///< 1 for the first epoch after a reset.

  Vector3 baseline;           ///< Rover minus base.
  Vector3 contrastVector;     ///< Flying RTK's smoothed correction, which the output adds to the baseline.
  Vector3 lastContrastInput;  ///< The same before smoothing.
  double clock = 0;
  Vector3 velocity;  ///< 0 when the model has no velocity states.
  double positionSigma = 0;
  Matrix3 positionCovariance;
  double codeSeconds = 0;  ///< For which codes must be averaged to be as sure of the position.
  Matrix3 velocityCovariance;

  SvSet satellites;  ///< Used by any update.
  Dop dop;
  PerBand<UpdateSummary> code;
  PerBand<UpdateSummary> carrier;
  ResidualList codeResiduals;     ///< L1
  ResidualList carrierResiduals;  ///< L1

  PerBand<int> fixedAmbiguities;
  PerBand<int> allAmbiguities;  ///< Fixed and float.
  double ambiguityRatio = 0;
};

enum class CorrectionType { None, Dgps, Sbas };

struct KfpSatellite {
  SvNumber number;
  double residual = 0;  ///< Of the code, post-fit.
};

/// The position filter's answer for one rover epoch.
struct KfpSolution {
  bool valid = false;  ///< Otherwise only the time is filled.
  WeekMs time = 0;
  double interval = 0;  ///< Seconds since the epoch before; 0 for the first.
  Vector3 position;
  Matrix3 covariance;
  std::optional<Vector3> velocity;
  BoundedVector<KfpSatellite, kMaxResultResiduals> satellites;
  Dop dop;
  CorrectionType correctionType = CorrectionType::None;
  int station = -1;  ///< Of DGPS corrections.
  double age = 0;    ///< Of the corrections, seconds.
};

/// How far the position filter has moved since an earlier epoch: it carries the last RTK solution forward.
struct KfpDisplacementBlock {
  bool valid = false;
  WeekMs since = 0;
  Vector3 displacement;
  Matrix3 covariance;
};

}  // namespace plotvista::engine
