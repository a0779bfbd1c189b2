#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/text/entry_field.h"
#include "platform/time/week_time.h"

// Dates and times as text, in the settings' time format and the current language.

namespace plotvista {

/// The pieces that every layout is made of: two characters each, but three for the month.
struct DateTimeText {
  std::string hour;
  std::string minute;
  std::string second;
  std::string suffix;  ///< "AM" or "PM", "U " for UTC, or two blanks
  std::string day;
  std::string month;
  std::string year;

  /// "123015AM07MAR06"
  std::string Short() const { return hour + minute + second + suffix + day + month + year; }
  /// "12:30:15"
  std::string Time() const { return hour + ':' + minute + ':' + second; }
  /// "07 MAR 06"
  std::string Date() const { return day + ' ' + month + ' ' + year; }
};

inline constexpr int kMonthsPerYear = 12;
inline constexpr int kMonthNameLength = 3;
/// `month` is 1 to 12.
std::string MonthName(int month);

/// From GPS time to the time that is shown, which is local unless the time format is UTC.
WeekTime GpsToDisplayTime(WeekTime gps);

DateTimeText FormatGpsDateTime(WeekTime gps);
/// For a time that is already in the zone to be shown.
DateTimeText FormatCalendarDateTime(WeekTime shown);
/// "12:30:15AM  07MAR06"
std::string FormatProfileDateTime(WeekTime gps);

/// "hh:mm:ss" of a span of time, which stops at 99:59:59.
std::string FormatHoursMinutesSeconds(double seconds);
inline constexpr int kLongestShownDuration = 100 * 3600 - 1;

EntryField BuildDateEntry(WeekTime shown);
/// The start of the day. Years run from 80 (1980) to 79 (2079).
std::optional<WeekTime> ParseDateEntry(std::string_view text);

EntryField BuildTimeEntry(WeekTime shown);
/// Seconds since midnight, up to 24:00.
std::optional<int> ParseTimeEntry(std::string_view text);

}  // namespace plotvista
