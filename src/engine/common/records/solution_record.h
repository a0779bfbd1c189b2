#pragma once

#include <array>
#include <cstdint>

#include "base/bounded_text.h"
#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// The kind of a solution.
enum class SolutionIndicator { Autonomous, Differential, Sbas, RtkFloat, RtkFixed };

/// A solution as it leaves the engine: SI units, radians, WGS 84. What a kind of solution does not have stays 0.
struct SolutionRecord {
  static constexpr int kMaxSatellites = 14;
  /// The last two residual entries of an RTK solution carry the RMS of its L1 residuals.
  static constexpr int kCarrierRmsEntry = 14;
  static constexpr int kCodeRmsEntry = 15;

  bool valid = false;  ///< Otherwise only the time and the indicator are filled.
  SolutionIndicator posSolIndicator = SolutionIndicator::Autonomous;

  int wn = 0;           ///< Full GPS week; 0 when it is not known yet.
  double tow = 0;       ///< GPS seconds of week.
  int leapSeconds = 0;  ///< GPS time minus UTC.

  double latitude = 0;
  double longitude = 0;
  double altitude = 0;  ///< Above the ellipsoid.
  Vector3 position;     ///< ECEF

  double speedOverGround = 0;
  double courseOverGround = 0;  ///< From north, within [0, 2 pi); 0 at 0.02 m/s or less.
  double velN = 0;
  double velE = 0;
  double velU = 0;

  double pDop = 0;
  double hDop = 0;
  double vDop = 0;
  double tDop = 0;

  int numSvUsed = 0;
  std::array<std::uint8_t, kMaxSatellites> satellites{};  ///< GPS 1-32, SBAS 33-64, GLONASS 65-96.
  std::array<double, kCodeRmsEntry + 1> resid{};          ///< Code residuals, in the order of `satellites`.

  /// Sigma in three dimensions, by which solutions are chosen: the RTK core's own, or the position filter's with a
  /// usual lasting error of its ranges. The other figures, which people see, also count what the residuals show.
  double posRms = 0;
  double posRmsH = 0;  ///< Horizontal sigma.
  double posRmsE = 0;
  double posRmsN = 0;
  double posRmsV = 0;
  Matrix3 covariance;  ///< ECEF

  BoundedText<4> baseId;   ///< Four digits; empty without a reference station.
  double baseCorrAge = 0;  ///< Age of the corrections.
  Vector3 basePosition;    ///< ECEF
  Vector3 baseline;        ///< Rover minus base, ECEF.
  double baselineEast = 0;
  double baselineNorth = 0;
  double baselineUp = 0;
  double ambigRatio = 0;   ///< Of this epoch's search; 1 passes. 0 without a search, as while a fix is only held.
  int numOfFixedAmbs = 0;  ///< L1 and L2 together.
};

}  // namespace plotvista::engine
