#pragma once

#include <functional>
#include <memory>

#include "platform/device.h"
#include "tests/support/temp_folder.h"

namespace plotvista::fuzz {

/// For one thread, which never really waits: a time-out passes as soon as it is waited for.
class HastyClock final : public Clock {
 public:
  /// Called at the first look at the clock once a wait has timed out and returned.
  std::function<void()> afterTimeout;

  Duration Now() const override;
  UtcInstant UtcNow() const override;
  std::chrono::seconds LocalOffsetAt(UtcInstant) const override { return {}; }
  Duration RealTimeBefore(Duration deadline) const override;

 private:
  mutable Duration now_{};
  mutable int looksUntilReturned_ = 0;
};

/// A device with an empty folder and no card, at the time at which the simulated sky starts.
class Handheld {
 public:
  Handheld();

  HastyClock& Time() { return clock_; }
  /// Into the internal memory.
  void Store(std::string_view fileName, ByteSpan content) const;
  const test::TempFolder& Root() const { return folder_; }

 private:
  test::TempFolder folder_;
  HastyClock clock_;
  Device device_{folder_.Path(), clock_};
};

}  // namespace plotvista::fuzz
