#include "platform/time/gps_time_base.h"

#include <cassert>
#include <cmath>

#include "base/measures.h"

namespace plotvista {

WeekTime GpsTimeBase::Now() const {
  const std::lock_guard lock(mutex_);
  return setting_ ? *setting_ + ToSeconds(RunningTime() - setAt_) : MachineTime();
}

WeekTime GpsTimeBase::NowInWholeSeconds() const {
  const std::lock_guard lock(mutex_);
  if (!setting_) {
    const WeekTime now = MachineTime();
    return {now.week, std::floor(now.seconds)};
  }
  return WeekTime{setting_->week, std::round(setting_->seconds)} + std::floor(ToSeconds(RunningTime() - setAt_));
}

void GpsTimeBase::Set(WeekTime gps) {
  const std::lock_guard lock(mutex_);
  setting_ = NormaliseGpsTime(gps);
  setAt_ = RunningTime();
}

bool GpsTimeBase::IsSet() const {
  const std::lock_guard lock(mutex_);
  return setting_.has_value();
}

void GpsTimeBase::SetUtcModel(const std::optional<UtcModelBlock>& model) {
  const std::lock_guard lock(mutex_);
  model_ = model;
}

void GpsTimeBase::SetLeapSeconds(int leapSeconds) {
  const std::lock_guard lock(mutex_);
  reportedLeapSeconds_ = leapSeconds;
}

double GpsTimeBase::UtcMinusGps() const {
  const WeekTime now = NowInWholeSeconds();
  const std::lock_guard lock(mutex_);
  if (reportedLeapSeconds_) return -*reportedLeapSeconds_;
  if (!model_) return -kDefaultLeapSeconds;
  const float correction = model_->a1 * static_cast<float>(now - model_->reference) + model_->a0;
  const int leapSeconds = now < model_->leapEvent ? model_->leapSecondsBefore : model_->leapSecondsAfter;
  return -(leapSeconds + double{correction});
}

WeekTime GetGpsTimeFloat() {
  const WeekTime now = GetGpsTimeDouble();
  return NormaliseGpsTime({now.week, static_cast<float>(now.seconds)});
}

int ComputeTimeZoneOffset(double localTimeOfDay, int step) {
  constexpr int kWidestOffset = 13 * kSecondsPerHour;
  assert(step > 0);
  const int utcTimeOfDay = static_cast<int>(GpsToUtc(GetGpsTime()).seconds) % kSecondsPerDay;
  const int difference = static_cast<int>(localTimeOfDay) - utcTimeOfDay;
  int offset = (difference + (difference > 0 ? step : -step) / 2) / step * step;
  while (offset > kWidestOffset) offset -= kSecondsPerDay;
  while (offset < -kWidestOffset) offset += kSecondsPerDay;
  return offset;
}

}  // namespace plotvista
