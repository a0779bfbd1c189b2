#include "engine/source/sbas_feed.h"

#include "engine/orbits/ephemeris/time_of_day.h"

namespace plotvista::engine {

void SbasFeed::SetAllowed(SvSet satellites) {
  const std::lock_guard lock(mutex_);
  allowed_ = satellites;
}

bool SbasFeed::IsSbasPrnAllowed(int prn) const {
  const std::optional<SvIndex> sv = SvIndex::FromSbasPrn(prn);
  return sv && (allowed_.Empty() || allowed_.Test(*sv));
}

void SbasFeed::SetSbasTime(GpsTime time) {
  const std::lock_guard lock(mutex_);
  store_.SetCurrentTime(time);
}

void SbasFeed::Select(const SbaInfMessage& message) {
  const std::lock_guard lock(mutex_);
  store_.SelectPrns(std::span(message.prns).first(message.count));
}

void SbasFeed::Add(const SbaDatMessage& message, GpsTime roverTime, int leapSeconds) {
  const std::lock_guard lock(mutex_);
  if (!IsSbasPrnAllowed(message.prn)) return;
  store_.DecodeMessage(message.prn, message.bits);
  if (roverTime.IsValid()) lastMessageTime_ = ResolveDay(roverTime, message.utcSecondsOfDay + leapSeconds);
}

SbasResult SbasFeed::Compute(const SbasRequest& request, const KlobucharCoefficients& klobuchar) {
  const std::lock_guard lock(mutex_);
  store_.UpdateIonoGridWindow(request, klobuchar);
  return {store_.ComputeEpochCorrections(request), lastMessageTime_};
}

}  // namespace plotvista::engine
