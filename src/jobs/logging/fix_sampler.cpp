#include "jobs/logging/fix_sampler.h"

#include <algorithm>
#include <cmath>

#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/values/units.h"

namespace plotvista {
namespace {

int WholeSeconds(const FixRecord& fix) { return static_cast<int>(fix.time.seconds + 0.5); }

std::int16_t Saturated(double value) {
  using Limits = std::numeric_limits<std::int16_t>;
  return std::isnan(value) ? 0 : static_cast<std::int16_t>(std::clamp<double>(value, Limits::min(), Limits::max()));
}

int AveragingSeconds(const FixRecord& fix) {
  const std::optional<int> start = GetStationarySince();
  if (!start) return 0;
  const int seconds = WholeSeconds(fix) - *start;
  return seconds < -kSecondsPerWeek / 2 ? seconds + kSecondsPerWeek : seconds;
}

}  // namespace

void FixSampler::Follow(const FixRecord& fix) {
  lastStep_ = last_ ? std::hypot(fix.ecef.x - last_->x, fix.ecef.y - last_->y, fix.ecef.z - last_->z) : 0;
  sinceLastVertex_ += lastStep_;
  last_ = fix.ecef;
}

bool FixSampler::Take(const FixRecord& fix) {
  if (ReadSettings(setting::LogIntervalKind) == LogIntervalKind::Time) {
    return clock_.Take({fix.time.week, static_cast<double>(WholeSeconds(fix))},
                       std::max(ReadSettings(setting::LogIntervalTime), 1));
  }
  // Half a step early, so that this fix is taken when it is nearer to the interval than the next will be.
  const double perMetre = UnitsOf(ReadSettings(setting::DistanceUnit)).small.perMetre;
  if (sinceLastVertex_ + lastStep_ / 2 < ReadSettings(setting::LogIntervalDistance) / perMetre) return false;
  sinceLastVertex_ = 0;
  return true;
}

FixQualityRecord MakeFixQualityRecord(const FixRecord& fix) {
  const VelocityRecord velocity = GetVelocityRecord().value_or(VelocityRecord{});
  return {.week = static_cast<std::int16_t>(fix.time.week),
          .secondsOfWeek = fix.time.seconds,
          .position = fix.ecef,
          .speed = velocity.speed,
          .course = velocity.course.value_or(0),
          .averagingSeconds = Saturated(AveragingSeconds(fix)),
          .status = static_cast<std::uint16_t>(fix.satellitesUsed | (fix.sbas ? FixQualityRecord::kSbasCorrected : 0) |
                                               (fix.differential ? FixQualityRecord::kStationCorrected : 0)),
          .pdopHundredths = Saturated(fix.pdop * 100),
          .horizontalErrorMillimetres = Saturated(fix.horizontalError * 1000),
          .verticalErrorMillimetres = Saturated(fix.verticalError * 1000)};
}

}  // namespace plotvista
