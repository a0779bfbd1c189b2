#include "navscreens/pages/sbas_freshness.h"

#include <algorithm>
#include <cmath>

#include "platform/time/gps_time_base.h"
#include "receiver/stores/ephemeris_store.h"

namespace plotvista {
namespace {

constexpr double kFreshSeconds = 360;

// The ranges of the fields of SBAS message type 9.
constexpr int kLatestReferenceTime = 86384;
constexpr std::array<double, 3> kPositionLimits = {42949673.0, 42949673.0, 6710886.4};
constexpr std::array<float, 3> kVelocityLimits = {40.96F, 40.96F, 524.288F};
constexpr std::array<float, 3> kAccelerationLimits = {0.0064F, 0.0064F, 0.032F};
constexpr float kClockBiasLimit = 9.537e-7F;
constexpr float kClockDriftLimit = 1.1642e-10F;

template <typename Vector>
bool IsWithin(const Vector& values, const Vector& limits) {
  return std::ranges::equal(values, limits, [](auto value, auto limit) { return std::abs(value) <= limit; });
}

bool IsSbasNavigationValid(const SnwMessage& orbit) {
  return orbit.referenceTime >= 0 && orbit.referenceTime <= kLatestReferenceTime &&
         IsWithin(orbit.position, kPositionLimits) && IsWithin(orbit.velocity, kVelocityLimits) &&
         IsWithin(orbit.acceleration, kAccelerationLimits) && std::abs(orbit.clockBias) <= kClockBiasLimit &&
         std::abs(orbit.clockDrift) <= kClockDriftLimit;
}

/// The orbit gives only a time of day: it is the one nearest to its reception.
WeekTime ReferenceTimeOf(const SatelliteRecord& record) {
  const WeekTime received{record.week, static_cast<double>(record.orbit.timeOfWeek)};
  return received + std::remainder(record.orbit.referenceTime - received.seconds, kSecondsPerDay);
}

}  // namespace

bool IsSbasNavigationFresh(int satellite) {
  const std::optional<SatelliteRecord> record = GetSatelliteRecord(satellite - (kGpsSatelliteCount + 1));
  return record && IsSbasNavigationValid(record->orbit) &&
         std::abs(GetGpsTime() - ReferenceTimeOf(*record)) <= kFreshSeconds;
}

}  // namespace plotvista
