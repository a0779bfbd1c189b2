#include "core/values/date_time.h"

#include <cmath>

#include "base/measures.h"
#include "core/store/settings.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"
#include "platform/time/gps_time_base.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

std::string TwoDigits(int value) { return FormatNumber(value, "02"); }

int TwoDigitsAt(std::string_view text, std::size_t start) {
  return static_cast<int>(ParseDigits(TextField(text, start, 2)));
}

bool UsesAmPm() { return ReadSettings(setting::TimeFormat) == TimeFormat::LocalAmPm; }
bool ShowsUtc() { return ReadSettings(setting::TimeFormat) == TimeFormat::Utc; }
int DisplayZoneOffset() { return ShowsUtc() ? 0 : ReadSettings(setting::LocalUtcOffset); }

}  // namespace

std::string MonthName(int month) {
  std::string name(Text(TextId::MonthJan + (month - 1)));
  name.resize(kMonthNameLength, ' ');
  return name;
}

WeekTime GpsToDisplayTime(WeekTime gps) {
  // The nanoseconds of the UTC model would put a whole GPS second just before its UTC second.
  return UtcToLocal(gps + std::round(GetUtcMinusGps()), DisplayZoneOffset());
}

DateTimeText FormatGpsDateTime(WeekTime gps) { return FormatCalendarDateTime(GpsToDisplayTime(gps)); }

DateTimeText FormatCalendarDateTime(WeekTime shown) {
  const CalendarTime time = GpsTimeToCalendar(shown);
  DateTimeText text{TwoDigits(time.hour), TwoDigits(time.minute), TwoDigits(time.second),    ShowsUtc() ? "U " : "  ",
                    TwoDigits(time.day),  MonthName(time.month),  TwoDigits(time.year % 100)};
  if (UsesAmPm()) {
    text.hour = TwoDigits((time.hour + 11) % 12 + 1);
    text.suffix = time.hour < 12 ? "AM" : "PM";
  }
  return text;
}

std::string FormatProfileDateTime(WeekTime gps) {
  const DateTimeText text = FormatGpsDateTime(gps);
  return text.Time() + text.suffix + "  " + text.day + text.month + text.year;
}

std::string FormatHoursMinutesSeconds(double seconds) {
  const int whole = static_cast<int>(std::fmin(std::fmax(seconds, 0), kLongestShownDuration));
  return TwoDigits(whole / kSecondsPerHour) + ':' + TwoDigits(whole / kSecondsPerMinute % kMinutesPerHour) + ':' +
         TwoDigits(whole % kSecondsPerMinute);
}

EntryField BuildDateEntry(WeekTime shown) { return {FormatCalendarDateTime(shown).Date(), "jnsMMMsnn"}; }

std::optional<WeekTime> ParseDateEntry(std::string_view text) {
  const int day = TwoDigitsAt(text, 0);
  const int shortYear = TwoDigitsAt(text, 7);
  const int year = shortYear + (shortYear >= 80 ? 1900 : 2000);
  for (int month = 1; month <= kMonthsPerYear; ++month) {
    if (TextField(text, 3, kMonthNameLength) == MonthName(month) && day >= 1 && day <= DaysInMonth(year, month)) {
      return CalendarToGpsTime({year, month, day});
    }
  }
  return std::nullopt;
}

EntryField BuildTimeEntry(WeekTime shown) {
  const DateTimeText text = FormatCalendarDateTime(shown);
  return {text.hour + ':' + text.minute + text.suffix, UsesAmPm() ? "hnsknu" : "insknss"};
}

std::optional<int> ParseTimeEntry(std::string_view text) {
  int hour = TwoDigitsAt(text, 0);
  const int minute = TwoDigitsAt(text, 3);
  if (UsesAmPm()) {
    if (hour < 1 || hour > 12) return std::nullopt;
    hour = hour % 12 + (TextField(text, 5, 1) == "A" ? 0 : 12);
  } else if (hour > 24 || (hour == 24 && minute != 0)) {
    return std::nullopt;
  }
  return hour * kSecondsPerHour + minute * kSecondsPerMinute;
}

}  // namespace plotvista
