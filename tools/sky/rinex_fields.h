#pragma once

#include <functional>
#include <string_view>

#include "tools/sky/instant.h"
#include "tools/sky/text_file.h"

// What the readers of RINEX observation and navigation files share.

namespace plotvista::sky {

// Bits of the loss-of-lock indicator.
inline constexpr int kLostLock = 1;
inline constexpr int kHalfCycleOpen = 2;

/// Of the header line in hand.
inline std::string_view HeaderLabel(const LineReader& in) { return in.Text(60, 20); }

/// Checks that the first line names version 3 and `fileType`, then calls `readLine` for each further line of the
/// header. `description` names that type in a fault.
void ReadHeader(LineReader& in, std::string_view fileType, std::string_view description,
                const std::function<void()>& readLine);

/// "yyyy mm dd hh mm", from `column` on.
Instant ReadMinute(LineReader& in, std::size_t column);

/// The number of the satellite that begins the line, 0 to 99. Receivers also log some that no GPS satellite has.
int ReadSatelliteNumber(LineReader& in);

}  // namespace plotvista::sky
