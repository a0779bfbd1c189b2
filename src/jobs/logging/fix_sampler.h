#pragma once

#include <limits>
#include <optional>

#include "core/store/fix_record.h"
#include "core/values/interval_clock.h"
#include "jobs/format/job_records.h"

namespace plotvista {

/// Picks the fixes of one logging period that become vertices, by the time or distance interval of the settings.
class FixSampler {
 public:
  /// For every fix, taken or not.
  void Follow(const FixRecord& fix);

  /// Whether the fix just followed is due. The first always is by distance.
  bool Take(const FixRecord& fix);

 private:
  IntervalClock clock_;
  std::optional<Ecef> last_;
  double lastStep_ = 0;
  double sinceLastVertex_ = std::numeric_limits<double>::max();
};

/// With the current velocity and averaging time.
FixQualityRecord MakeFixQualityRecord(const FixRecord& fix);

}  // namespace plotvista
