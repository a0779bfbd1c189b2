#include "fuzz/targets/handheld.h"

#include <stdexcept>

namespace plotvista::fuzz {
namespace {

constexpr WeekTime kStartTime{2450, 561600};

}  // namespace

Duration HastyClock::Now() const {
  if (looksUntilReturned_ > 0 && --looksUntilReturned_ == 0 && afterTimeout) afterTimeout();
  return now_;
}

UtcInstant HastyClock::UtcNow() const { return ToUtcInstant(kStartTime - kDefaultLeapSeconds) + now_; }

Duration HastyClock::RealTimeBefore(Duration deadline) const {
  now_ = std::max(now_, deadline);
  looksUntilReturned_ = 2;  // The first is the waiter's, who still holds its lock.
  return {};
}

Handheld::Handheld() {
  for (const Result<void>& step : {device_.Prepare(), Registry::Instance().Load()}) {
    if (!step) throw std::runtime_error(step.Error().message);
  }
  Power::Instance().Simulate({});
  SetGpsTimeBase(kStartTime);
}

void Handheld::Store(std::string_view fileName, ByteSpan content) const {
  test::WriteBytes(VolumeFolder(Volume::Internal).Path() / fileName, content);
}

}  // namespace plotvista::fuzz
