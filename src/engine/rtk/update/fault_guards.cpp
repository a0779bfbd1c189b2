#include "engine/rtk/update/fault_guards.h"

#include <algorithm>
#include <cmath>

namespace plotvista::engine {
namespace {

constexpr double kGrossError = 10000 * kL1CyclesPerMetre;
constexpr double kPrefitSigmas = 3;
constexpr int kFewestAfterRejection = 3;

/// For 1, 2 ... degrees of freedom k: the x at which the regularised gamma function P(k / 2, x / 2) is 0.99.
constexpr std::array kChiSquare99 = {6.635F,  9.210F,  11.345F, 13.277F, 15.086F, 16.812F, 18.475F, 20.090F, 21.666F,
                                     23.209F, 24.725F, 26.217F, 27.688F, 29.141F, 30.578F, 32.000F, 33.409F, 34.805F,
                                     36.191F, 37.566F, 38.932F, 40.289F, 41.638F, 42.980F, 44.314F, 45.642F, 46.963F,
                                     48.278F, 49.588F, 50.892F, 52.191F, 53.486F, 54.776F, 56.061F, 57.342F, 58.619F};

/// Returns the row that follows.
DesignRow* rejectRow(MeasurementBlock& block, DesignRow* row, ObservationType type, EngineLog log) {
  log.LogFilterEvent(type, row->sv);
  block.satellites.Reset(row->sv);
  return block.rows.erase(row);
}

/// From the covariance's diagonal alone, which makes the test a wide one.
double rowPriorVariance(const DesignRow& row, const PackedSymMatrix& covariance, int baselineIndex) {
  double variance = 0;
  row.ForEachTerm(baselineIndex,
                  [&](int state, double coefficient) { variance += Square(coefficient) * covariance(state, state); });
  return variance;
}

int worstRow(const UpdateGain& gain, int rowCount) {
  int worst = 0;
  for (int row = 1; row < rowCount; ++row) {
    if (gain.ShareOf(row) > gain.ShareOf(worst)) worst = row;
  }
  return worst;
}

}  // namespace

double chiSquare99(int degreesOfFreedom) {
  return kChiSquare99[std::min<std::size_t>(degreesOfFreedom, kChiSquare99.size()) - 1];
}

void prefitGuard(MeasurementBlock& block, const PackedSymMatrix& covariance, SvSet suspects, ObservationType type,
                 EngineLog log) {
  const SvSet offered = block.satellites;
  const int baseline = block.layout.BaselineIndex();
  const auto rejectIf = [&](auto isFaulty) {
    for (DesignRow* row = block.rows.begin(); row != block.rows.end();) {
      row = isFaulty(*row) ? rejectRow(block, row, type, log) : row + 1;
    }
  };

  // Written so that a residual that is no number is a gross error too.
  rejectIf([](const DesignRow& row) { return !(std::abs(row.residual) <= kGrossError); });
  rejectIf([&](const DesignRow& row) { return suspects.Test(row.sv); });
  rejectIf([&](const DesignRow& row) {
    return Square(row.residual) > Square(kPrefitSigmas) * (row.variance + rowPriorVariance(row, covariance, baseline));
  });

  if (block.satellites == offered || block.satellites.Count() >= kFewestAfterRejection) return;
  log.Print("[can't isolate cycle slips in prefitGuard]\n");
  block.satellites.Clear();
}

bool postfitTest(MeasurementBlock& block, UpdateGain& gain, const PostfitRule& rule, ObservationType type,
                 EngineLog log) {
  if (rule.isolation.maxIsolated < 0) return true;
  int& freedom = block.degreesOfFreedom;
  freedom = std::max(block.satellites.Count() - rule.unknowns, 0);
  if (freedom == 0) return true;

  const double scale = Square(rule.isolation.thresholdInflation) * (rule.varianceScale > 0 ? rule.varianceScale : 1);
  const auto threshold = [&] { return scale * chiSquare99(freedom); };
  double statistic = gain.ChiSquare(block.rows);
  if (statistic <= threshold()) return true;

  for (int rounds = std::min(freedom - 1, rule.isolation.maxIsolated); rounds > 0; --rounds) {
    const int worst = worstRow(gain, block.satellites.Count());
    statistic -= gain.ShareOf(worst);
    gain.RemoveRow(worst);
    rejectRow(block, &block.rows[worst], type, log);
    --freedom;
    if (statistic < threshold()) return true;
  }
  return false;
}

}  // namespace plotvista::engine
