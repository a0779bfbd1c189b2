#pragma once

#include <cstdint>
#include <limits>

#include "engine/common/numeric/sv_set.h"

// How long ago each state was last observed. All times are milliseconds.

namespace plotvista::engine {

/// The age of one kind of state, for each satellite.
struct SvAgeTable {
  std::uint32_t limit = 0;
  SvSet satellites;  ///< Those that grow older.
  SvArray<std::uint32_t> ages;

  void Reset();
  void ageSvAgeTable(std::uint32_t interval);
  /// The satellites have just been observed.
  void refreshAges(SvSet observed);
  /// Makes the satellites too old at once.
  void Expire(SvSet expired);
  bool IsExpired(SvIndex sv) const { return ages[sv] > limit; }
};

/// The age of a single state, which lives while the gate is active.
struct AgeGate {
  std::uint32_t limit = 0;
  bool active = false;
  std::uint32_t age = 0;

  void Open() { *this = {limit, true, 0}; }
  void Close() { *this = {limit, false, 0}; }
  void Advance(std::uint32_t interval);
};

/// The time since each satellite was last fixed on both bands. Such a fix has measured its ionosphere, so the state is
/// held the more steady the younger the fix is. On one band the state has taken up multipath as well, which does not
/// last.
struct FixAgeTable {
  static constexpr std::uint32_t kNever = std::numeric_limits<std::uint32_t>::max();

  /// The numbers are those of the extra parameter.
  enum class Mode {
    Falling = 0,  ///< From `tauMax` at the fix to `tauMin` at the limit.
    Ignored = 1,  ///< The filter uses its one ionosphere correlation time.
    Step = 2,     ///< `tauMax` up to the limit.
  };

  std::uint32_t limit = 250000;
  double tauMax = 250;  ///< Seconds.
  double tauMin = 1;
  Mode mode = Mode::Falling;
  bool takesOneBand = false;  ///< Fixes count also while only one band has ambiguities.
  SvArray<std::uint32_t> ages{kNever};

  void ageFixAges(std::uint32_t interval);
  void restartFixAges(SvSet fixed);
  void Forget(SvSet satellites);
  /// Of the satellite's ionosphere state, seconds.
  double fixAgeCorrelationTime(SvIndex sv) const;
};

/// For how many epochs in a row each satellite's carrier has been rejected.
struct SkipCountTable {
  std::uint8_t maximum = 5;  ///< At this count the ambiguity is given up.
  SvArray<std::uint8_t> counts;

  void updateSkipCounts(SvSet offered, SvSet accepted);
  bool IsExhausted(SvIndex sv) const { return counts[sv] >= maximum; }
  /// Those of `satellites` that have been rejected for longer than half of them or more.
  SvSet RejectedLonger(SvSet satellites) const;
};

}  // namespace plotvista::engine
