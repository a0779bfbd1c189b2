#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/store/fix_record.h"

// The lines of the position pages below the coordinates.

namespace plotvista {

struct ClockText {
  std::string time;  ///< "12:30:15 PM"
  std::string date;  ///< "07 MAR 06"
};

/// The device's clock, which runs with or without a receiver.
ClockText FormatClockDateTime();

struct AveragingStatus {
  std::string_view label;  ///< Names the corrections in use
  std::string elapsed;     ///< "hh:mm:ss"
};

/// Nothing while the receiver is not averaging, or has no elapsed time to show: its start lies in the future, or 100
/// hours back.
std::optional<AveragingStatus> FormatAveragingStatus();

/// Whether a fix is young enough to stand for where the unit is now.
bool IsFixFresh(const FixRecord& fix);

/// The estimated error of the newest fix. Dashes before the first fix; empty once the fix has grown old.
std::string FormatAccuracyField();

/// The same after its label, as far as `room` characters allow; without a fresh fix, how the search is going.
std::string FormatAccuracyField(std::size_t room);

}  // namespace plotvista
