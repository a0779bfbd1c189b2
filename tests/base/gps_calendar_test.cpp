#include "base/gps_calendar.h"

#include <gtest/gtest.h>

namespace plotvista {
namespace {

TEST(GpsCalendar, KnownMomentsConvertBothWays) {
  const std::pair<CalendarTime, std::int64_t> cases[] = {
      {{1980, 1, 6}, 0},
      {{1980, 1, 5, 23, 59, 59}, -1},
      {{1999, 8, 22}, 1024LL * kSecondsPerWeek},
      {{2019, 4, 7, 1, 2, 3}, 2048LL * kSecondsPerWeek + 3723},
  };
  for (const auto& [time, seconds] : cases) {
    EXPECT_EQ(ToGpsSeconds(time), seconds);
    EXPECT_EQ(ToCalendarTime(seconds), time);
  }
}

TEST(GpsCalendar, KnowsLeapYears) {
  EXPECT_EQ(DaysInMonth(2000, 2), 29);
  EXPECT_EQ(DaysInMonth(2100, 2), 28);
  EXPECT_EQ(DayOfYear({2024, 12, 31}), 366);
}

}  // namespace
}  // namespace plotvista
