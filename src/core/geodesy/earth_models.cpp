#include "core/geodesy/earth_models.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <span>

#include "base/angles.h"
#include "core/geodesy/earth_model_tables.h"
#include "core/geodesy/great_circle.h"

namespace plotvista {
namespace {

constexpr int kRows = 19;
constexpr int kColumns = 36;
constexpr double kNodeSpacingDegrees = 10;

using WorldTable = std::span<const std::int16_t, kRows * kColumns>;

/// `between` is the interpolation of two values; `unit` the worth of 1 in the table.
double Interpolate(WorldTable table, double unit, LatLon position, double (*between)(double, double, double)) {
  if (!std::isfinite(position.latitude) || !std::isfinite(position.longitude)) return 0;
  const double down = std::clamp((90 - ToDegrees(position.latitude)) / kNodeSpacingDegrees, 0.0, kRows - 1.0);
  const double across = ToDegrees(WrapToTwoPi(position.longitude)) / kNodeSpacingDegrees;
  const int row = static_cast<int>(down);
  const int column = static_cast<int>(across);

  const auto node = [&](int r, int c) { return unit * table[std::min(r, kRows - 1) * kColumns + c % kColumns]; };
  const auto onMeridian = [&](int c) { return between(node(row, c), node(row + 1, c), down - row); };
  return between(onMeridian(column), onMeridian(column + 1), across - column);
}

double Linear(double a, double b, double t) { return std::lerp(a, b, t); }

}  // namespace

float GetGeoidHeight(LatLon position) {
  constexpr double kSamePlace = ToRadians(0.02);
  thread_local std::optional<GeodeticPosition> last;

  const bool nearLast = last && std::abs(position.latitude - last->latLon.latitude) < kSamePlace &&
                        std::abs(position.longitude - last->latLon.longitude) < kSamePlace;
  if (!nearLast) last = {position, static_cast<float>(Interpolate(kGeoidTable, 1, position, Linear))};
  return last->height;
}

float ComputeMagneticVariation(LatLon position, int week) {
  constexpr double kWeeksPerYear = 52;
  constexpr int kModelEpochWeek = 1040;  // The year 2000, in years of 52 weeks from 1980

  const double atEpoch = Interpolate(kDeclinationTable, 1e-3, position, InterpolateAngle);
  const double perYear = Interpolate(kDeclinationChangeTable, 1e-5, position, InterpolateAngle);
  return static_cast<float>(atEpoch + perYear * (week - kModelEpochWeek) / kWeeksPerYear);
}

}  // namespace plotvista
