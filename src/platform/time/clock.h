#pragma once

#include <atomic>
#include <chrono>
#include <cstdint>
#include <stop_token>

namespace plotvista {

using Duration = std::chrono::nanoseconds;
using Milliseconds = std::chrono::milliseconds;
using UtcInstant = std::chrono::sys_time<Duration>;

constexpr double ToSeconds(Duration duration) { return std::chrono::duration<double>(duration).count(); }
constexpr Duration FromSeconds(double seconds) {
  return std::chrono::round<Duration>(std::chrono::duration<double>(seconds));
}

/// The source of all time. Whatever measures or waits is given one, so that a test can drive it. Any thread may use it,
/// and nothing here allocates.
class Clock {
 public:
  virtual ~Clock() = default;

  /// Time since the clock was made. It never runs backwards, and stands still while the machine sleeps.
  virtual Duration Now() const = 0;
  /// How long the machine has slept since it was switched on.
  virtual Duration TimeAsleep() const { return {}; }
  /// The date and time of the machine.
  virtual UtcInstant UtcNow() const = 0;
  /// Local time minus UTC at that instant, in the machine's time zone.
  virtual std::chrono::seconds LocalOffsetAt(UtcInstant utc) const = 0;
  /// For code that blocks in the operating system: the real time it may block before it must compare `Now()` with
  /// `deadline` again. Zero once the deadline has passed.
  virtual Duration RealTimeBefore(Duration deadline) const = 0;

  /// `Now()` in whole milliseconds.
  std::int64_t TickCount() const { return std::chrono::floor<Milliseconds>(Now()).count(); }

  /// False when `stop` cut the sleep short or was already requested.
  bool Sleep(Duration duration, const std::stop_token& stop = {}) const;
};

/// Real time.
class SystemClock final : public Clock {
 public:
  Duration Now() const override;
  Duration TimeAsleep() const override;
  UtcInstant UtcNow() const override;
  std::chrono::seconds LocalOffsetAt(UtcInstant utc) const override;
  Duration RealTimeBefore(Duration deadline) const override;

 private:
  std::chrono::steady_clock::time_point start_ = std::chrono::steady_clock::now();
};

/// Time that moves only when it is told to. Threads that wait on it notice within a millisecond of real time.
class ManualClock final : public Clock {
 public:
  explicit ManualClock(UtcInstant start = {}, std::chrono::seconds localOffset = {})
      : start_(start), localOffset_(localOffset) {}

  void Advance(Duration duration) { elapsed_ += duration.count(); }
  /// As if the machine slept: only the date and time move on.
  void PassAsleep(Duration duration) { asleep_ += duration.count(); }
  void SetLocalOffset(std::chrono::seconds offset) { localOffset_ = offset; }

  Duration Now() const override { return Duration(elapsed_.load()); }
  Duration TimeAsleep() const override { return Duration(asleep_.load()); }
  UtcInstant UtcNow() const override { return start_ + Now() + TimeAsleep(); }
  std::chrono::seconds LocalOffsetAt(UtcInstant) const override { return localOffset_; }
  Duration RealTimeBefore(Duration deadline) const override { return Milliseconds(Now() < deadline ? 1 : 0); }

 private:
  UtcInstant start_;
  std::atomic<std::chrono::seconds> localOffset_;
  std::atomic<Duration::rep> elapsed_ = 0;
  std::atomic<Duration::rep> asleep_ = 0;
};

}  // namespace plotvista
