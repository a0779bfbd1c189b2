#pragma once

#include <mutex>
#include <optional>

#include "base/singleton.h"
#include "platform/time/clock.h"
#include "platform/time/week_time.h"

namespace plotvista {

/// The broadcast relation of GPS time to UTC (IS-GPS-200, 20.3.3.5.2.4).
struct UtcModelBlock {
  float a0 = 0;  ///< s
  float a1 = 0;  ///< s/s
  WeekTime reference;
  WeekTime leapEvent;
  int leapSecondsBefore = 0;
  int leapSecondsAfter = 0;
};

/// The application's GPS clock: the time of its last setting plus the time elapsed since. Until its first setting it
/// follows the date and time of `clock`, which may be put right long after the start. Any thread may use it.
class GpsTimeBase : public Singleton<GpsTimeBase> {
 public:
  explicit GpsTimeBase(const Clock& clock) : clock_(clock) {}

  WeekTime Now() const;
  /// Whole seconds: those of the setting, rounded, plus those that have passed in full.
  WeekTime NowInWholeSeconds() const;

  void Set(WeekTime gps);
  /// Whether the clock has been set since the start.
  bool IsSet() const;

  /// The stored model, if there is a valid one.
  void SetUtcModel(const std::optional<UtcModelBlock>& model);
  /// GPS time minus UTC as the receiver reports it. From then on it holds over the model and the default.
  void SetLeapSeconds(int leapSeconds);
  /// In seconds; negative.
  double UtcMinusGps() const;

 private:
  /// GPS time goes on while the machine sleeps.
  Duration RunningTime() const { return clock_.Now() + clock_.TimeAsleep(); }
  WeekTime MachineTime() const { return ToWeekTime(clock_.UtcNow()) + kDefaultLeapSeconds; }

  const Clock& clock_;
  mutable std::mutex mutex_;
  std::optional<WeekTime> setting_;
  Duration setAt_{};
  std::optional<UtcModelBlock> model_;
  std::optional<int> reportedLeapSeconds_;
};

/// The current GPS time in whole seconds.
inline WeekTime GetGpsTime() { return GpsTimeBase::Instance().NowInWholeSeconds(); }
/// The current GPS time with its fraction of a second.
inline WeekTime GetGpsTimeDouble() { return GpsTimeBase::Instance().Now(); }
/// The same with the seconds narrowed to single precision (steps of up to 1/16 s), as job and raw-data files hold them.
WeekTime GetGpsTimeFloat();

inline void SetGpsTimeBase(WeekTime gps) { GpsTimeBase::Instance().Set(gps); }

inline double GetUtcMinusGps() { return GpsTimeBase::Instance().UtcMinusGps(); }
inline WeekTime GpsToUtc(WeekTime gps) { return gps + GetUtcMinusGps(); }
inline WeekTime UtcToGps(WeekTime utc) { return utc - GetUtcMinusGps(); }

/// The time zone in which it is now `localTimeOfDay` (seconds since midnight): local time minus UTC as a multiple of
/// `step` seconds, within 13 hours either way.
int ComputeTimeZoneOffset(double localTimeOfDay, int step);

}  // namespace plotvista
