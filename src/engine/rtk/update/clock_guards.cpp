#include "engine/rtk/update/clock_guards.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numeric>

#include "base/gps_calendar.h"
#include "engine/common/records/satellite_records.h"

namespace plotvista::engine {
namespace {

constexpr int kLargestJumpMs = 20;
constexpr double kSteeringOutlier = 10000.0;  ///< Metres.
constexpr double kLoneResidualVariance = Square(1000.0);

int mostFrequentMillisecond(std::span<const double> residuals) {
  std::array<int, 2 * kLargestJumpMs + 1> counts{};
  const auto votes = [&](int jump) -> int& { return counts[jump + kLargestJumpMs]; };
  for (const double residual : residuals) {
    if (const int jump = wholeMilliseconds(residual); std::abs(jump) <= kLargestJumpMs) ++votes(jump);
  }

  int best = 0;
  for (int size = 1; size <= kLargestJumpMs; ++size) {
    for (const int jump : {size, -size}) {
      if (votes(jump) > votes(best)) best = jump;
    }
  }
  return best;
}

}  // namespace

int wholeMilliseconds(double metres) {
  constexpr double kLimit = kMillisecondsPerWeek;
  return static_cast<int>(std::fmax(-kLimit, std::fmin(std::floor(metres / kMetresPerMillisecond + 0.5), kLimit)));
}

int correctMillisecondJumps(std::span<double> residuals) {
  const int jump = mostFrequentMillisecond(residuals);
  for (double& residual : residuals) residual -= jump * kMetresPerMillisecond;
  return jump;
}

ClockOffset clockStearing(std::span<double> residuals, EngineLog log) {
  BoundedVector<double, kMaxEpochSatellites> used;
  for (const double residual : residuals) used.push_back(residual);
  const auto count = [&] { return static_cast<double>(used.size()); };

  double mean = std::accumulate(used.begin(), used.end(), 0.0) / count();
  const auto deviation = [&](double residual) { return std::abs(residual - mean); };
  while (used.size() > 1) {
    double* const worst = std::ranges::max_element(used, {}, deviation);
    if (deviation(*worst) < kSteeringOutlier) break;
    log.Print("TT clockStearing: outlier Found\n");
    mean = (count() * mean - *worst) / (count() - 1);
    used.erase(worst);
  }

  double sumOfSquares = 0;
  for (const double residual : used) sumOfSquares += Square(residual - mean);
  for (double& residual : residuals) residual -= mean;
  return {mean, used.size() > 1 ? sumOfSquares / (count() - 1) : kLoneResidualVariance};
}

}  // namespace plotvista::engine
