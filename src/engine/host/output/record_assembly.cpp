#include "engine/host/output/record_assembly.h"

#include <algorithm>
#include <cmath>
#include <cstdio>

#include "base/angles.h"
#include "engine/orbits/geodesy/coordinates.h"

namespace plotvista::engine {
namespace {

/// Below it the direction of the velocity is noise; m/s.
constexpr double kSlowestWithCourse = 0.02;
/// A residual of 0 means "none".
constexpr double kSmallestResidual = 0.001;

// Errors of a range that last for minutes to hours: orbit, clock and ionosphere, which corrections take out, and
// multipath. Both filters average them as if they were noise. Metres.
constexpr double kLastingError = 1.6;
constexpr double kLastingErrorWhenCorrected = 0.4;
/// How much of a code's residual is such an error; the rest is noise.
constexpr double kLastingShare = 0.5;
/// How long an echo lasts. Whoever averages for longer has seen several.
constexpr double kMultipathSeconds = 120;

double Sigma(double variance) { return std::sqrt(std::abs(variance)); }

void SetRecordPosition(SolutionRecord& record, const Vector3& position, const Dop& dop) {
  const Llh geodetic = EcefToLlh(position);
  record.valid = true;
  record.position = position;
  record.latitude = geodetic.latitude;
  record.longitude = geodetic.longitude;
  record.altitude = geodetic.height;
  record.pDop = dop.position;
  record.hDop = dop.Horizontal();
  record.vDop = dop.Vertical();
  record.tDop = dop.time;
}

void SetRecordVelocity(SolutionRecord& record, const Vector3& velocity, const Matrix3& localAxes) {
  const auto [north, east, up] = localAxes.Transposed() * velocity;
  record.velN = north;
  record.velE = east;
  record.velU = up;
  record.speedOverGround = std::hypot(north, east);
  if (record.speedOverGround > kSlowestWithCourse) record.courseOverGround = WrapToTwoPi(std::atan2(east, north));
}

void SetRecordAccuracy(SolutionRecord& record, const Matrix3& covariance, const Matrix3& localAxes) {
  const auto [north, east, up] = TransformCovariance(localAxes.Transposed(), covariance).Diagonal();
  record.covariance = covariance;
  record.posRmsH = Sigma(north + east);
  record.posRmsN = Sigma(north);
  record.posRmsE = Sigma(east);
  record.posRmsV = Sigma(up);
}

void RotateToLocal(SolutionRecord& record, const Vector3& baseline, const Matrix3& localAxes) {
  const auto [north, east, up] = localAxes.Transposed() * baseline;
  record.baseline = baseline;
  record.baselineNorth = north;
  record.baselineEast = east;
  record.baselineUp = up;
}

void SetBaseId(SolutionRecord& record, int id) {
  char digits[12];
  std::snprintf(digits, sizeof digits, "%04d", id);
  record.baseId = digits;
}

/// False when the record is full.
bool AddSatellite(SolutionRecord& record, SvIndex sv, double residual) {
  if (record.numSvUsed == SolutionRecord::kMaxSatellites) return false;
  record.satellites[record.numSvUsed] = static_cast<std::uint8_t>(sv.DisplayNumber());
  record.resid[record.numSvUsed++] = residual;
  return true;
}

void AddRtkSatellites(SolutionRecord& record, const RtkEpochResult& result, EngineLog log) {
  int count = result.satellites.Count();
  for (const SvIndex sv : result.satellites) {
    std::optional<double> residual = result.codeResiduals.Of(sv);
    if (residual && std::abs(*residual) < kSmallestResidual) residual = kSmallestResidual;
    if (!AddSatellite(record, sv, residual.value_or(0))) {
      log.Print("\n\nERROR!!!! Extra satellite in solution: %d (id: %02d)\n", count--, sv.Value());
    }
  }
  record.resid[SolutionRecord::kCarrierRmsEntry] = result.carrier.l1.rms;
  record.resid[SolutionRecord::kCodeRmsEntry] = result.code.l1.rms;
}

/// Where echoes are stronger than usual, the codes do not agree.
double LastingError(double usual, double residualRms) { return std::max(usual, kLastingShare * residualRms); }

double ResidualRms(const KfpSolution& solution) {
  constexpr int kUnknowns = 4;
  double squares = 0;
  for (const KfpSatellite& satellite : solution.satellites) squares += Square(satellite.residual);
  const auto spare = std::ssize(solution.satellites) - kUnknowns;
  return spare > 0 ? std::sqrt(squares / static_cast<double>(spare)) : 0;
}

void SetFilterAccuracy(SolutionRecord& record, const KfpSolution& solution, const Matrix3& localAxes) {
  // Too few satellites leave the filter at its last position.
  const bool measured = solution.dop.position < Dop::kUnusable;
  const Matrix3 dilution = TransformCovariance(localAxes, measured ? solution.dop.local : Matrix3::Identity());
  const double usual = solution.correctionType == CorrectionType::None ? kLastingError : kLastingErrorWhenCorrected;
  record.posRms = Sigma((solution.covariance + dilution * Square(usual)).Trace());

  // The errors of codes hardly change within a second, so further epochs in it tell nothing new.
  const double alike = measured && solution.interval > 0 ? std::max(1.0, 1 / solution.interval) : 1;
  const double lasting = LastingError(usual, ResidualRms(solution));
  SetRecordAccuracy(record, solution.covariance * alike + dilution * Square(lasting), localAxes);
}

void SetRtkAccuracy(SolutionRecord& record, const RtkEpochResult& result, const Matrix3& localAxes) {
  record.posRms = Sigma(result.positionCovariance.Trace());
  Matrix3 stated = result.positionCovariance;
  if (result.status != RtkStatus::Fixed) {  // A fix does not rest on codes.
    const double echoes = std::max(1.0, result.codeSeconds / kMultipathSeconds);
    const double lasting = LastingError(kLastingErrorWhenCorrected, result.code.l1.rms);
    stated += TransformCovariance(localAxes, result.dop.local) * (Square(lasting) / echoes);
  }
  SetRecordAccuracy(record, stated, localAxes);
}

SolutionIndicator IndicatorOf(CorrectionType type) {
  if (type == CorrectionType::Dgps) return SolutionIndicator::Differential;
  return type == CorrectionType::Sbas ? SolutionIndicator::Sbas : SolutionIndicator::Autonomous;
}

}  // namespace

double FixLimit(double baselineMetres) {
  constexpr double kShortLimit = 0.08;
  constexpr double kLongLimit = 0.11;
  constexpr double kShortBaseline = 20000;
  constexpr double kGrowth = 5e-7;
  return std::clamp(kShortLimit + (baselineMetres - kShortBaseline) * kGrowth, kShortLimit, kLongLimit);
}

SolutionRecord AssembleRtkRecord(const RtkEpochResult& result, const BaseStation& base, const Matrix3& localAxes,
                                 EngineLog log) {
  const bool fixed = result.status == RtkStatus::Fixed;
  SolutionRecord record = EmptyRecord(result.time, fixed ? SolutionIndicator::RtkFixed : SolutionIndicator::RtkFloat);
  if (!result.valid) return record;

  const Vector3 baseline = result.baseline + result.contrastVector;
  SetRecordPosition(record, base.position + baseline, result.dop);
  SetRecordVelocity(record, result.velocity, localAxes);
  SetRtkAccuracy(record, result, localAxes);
  RotateToLocal(record, baseline, localAxes);
  SetBaseId(record, base.id);
  AddRtkSatellites(record, result, log);
  record.basePosition = base.position;
  record.ambigRatio = result.ambiguityRatio;
  record.numOfFixedAmbs = result.fixedAmbiguities.l1 + result.fixedAmbiguities.l2;
  if (record.posRms > FixLimit(Norm(baseline))) record.posSolIndicator = SolutionIndicator::RtkFloat;
  return record;
}

SolutionRecord AssembleKfpRecord(const KfpSolution& solution, const Matrix3& localAxes, EngineLog log) {
  SolutionRecord record = EmptyRecord(solution.time, IndicatorOf(solution.correctionType));
  if (!solution.valid) return record;

  SetRecordPosition(record, solution.position, solution.dop);
  if (solution.velocity) SetRecordVelocity(record, *solution.velocity, localAxes);
  SetFilterAccuracy(record, solution, localAxes);
  for (const KfpSatellite& satellite : solution.satellites) {
    AddSatellite(record, ToSvIndex(satellite.number), satellite.residual);
  }
  if (std::ssize(solution.satellites) > record.numSvUsed) {
    log.Print("\n\nERROR!!!! Extra satellite in KFP solution: %zu \n", solution.satellites.size());
  }
  if (solution.correctionType == CorrectionType::Dgps) SetBaseId(record, solution.station);
  if (solution.correctionType != CorrectionType::None) record.baseCorrAge = solution.age;
  return record;
}

SolutionRecord EmptyRecord(WeekMs time, SolutionIndicator indicator) {
  return {.posSolIndicator = indicator, .tow = ToSeconds(time)};
}

}  // namespace plotvista::engine
