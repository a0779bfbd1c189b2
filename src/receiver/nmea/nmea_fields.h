#pragma once

#include <string>

#include "core/geodesy/position.h"
#include "platform/time/week_time.h"

// Fields that NMEA output shares with the answers to a host computer. Each Append begins with its own comma.

namespace plotvista {

inline constexpr double kKnotsPerMetrePerSecond = 3600.0 / 1852;

/// ",4916.450000,N,00207.500000,E" with `decimals` (1 to 9) of a minute, on the datum that `position` is on.
void AppendLatLonDegMin(std::string& sentence, LatLon position, int decimals);
/// The same for a position on WGS84, which is first moved to the datum of the primary display.
void AppendLatLonFields(std::string& sentence, const GeodeticPosition& wgs84, int decimals);

struct TimeAndDate {
  std::string time;  ///< "hhmmss.ss"
  std::string date;  ///< "ddmmyy"
};

/// On the scale that `time` is on. Rounding carries as far as the year.
TimeAndDate FormatTimeAndDate(WeekTime time);
/// The time of day in UTC.
void AppendTimeField(std::string& sentence, WeekTime gps);

}  // namespace plotvista
