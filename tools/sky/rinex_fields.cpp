#include "tools/sky/rinex_fields.h"

namespace plotvista::sky {

void ReadHeader(LineReader& in, std::string_view fileType, std::string_view description,
                const std::function<void()>& readLine) {
  in.Next();
  if (HeaderLabel(in) != "RINEX VERSION / TYPE" || !in.Text(0, 9).starts_with('3') || in.Text(20, 1) != fileType) {
    in.Fail("not a RINEX 3 " + std::string(description) + " file");
  }
  while (in.Require() && HeaderLabel(in) != "END OF HEADER") readLine();
}

Instant ReadMinute(LineReader& in, std::size_t column) {
  CalendarTime time;
  time.year = in.Integer(in.Text(column, 4), 1980, 2200, "year");
  time.month = in.Integer(in.Text(column + 5, 2), 1, 12, "month");
  time.day = in.Integer(in.Text(column + 8, 2), 1, DaysInMonth(time.year, time.month), "day");
  time.hour = in.Integer(in.Text(column + 11, 2), 0, 23, "hour");
  time.minute = in.Integer(in.Text(column + 14, 2), 0, 59, "minute");
  const Instant minute = FromGpsCalendar(time);
  if (minute < AtWeek(0)) in.Fail("the date is before the start of GPS time");
  return minute;
}

int ReadSatelliteNumber(LineReader& in) { return in.Integer(in.Text(1, 2), 0, 99, "satellite"); }

}  // namespace plotvista::sky
