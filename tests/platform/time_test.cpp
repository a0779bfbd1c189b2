#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <ctime>
#include <tuple>

#include "tests/support/device/test_device.h"

namespace plotvista {
namespace {

using namespace std::chrono_literals;

TEST(WeekTime, ConvertsToAndFromTheCalendar) {
  const std::pair<WeekTime, CalendarTime> cases[] = {
      {{0, 0}, {1980, 1, 6, 0, 0, 0}},
      {{1024, 0}, {1999, 8, 22, 0, 0, 0}},
      {{2303, 431999}, {2024, 2, 29, 23, 59, 59}},
      {{-1, 604799}, {1980, 1, 5, 23, 59, 59}},
  };
  for (const auto& [time, calendar] : cases) {
    EXPECT_EQ(GpsTimeToCalendar(time + 0.999), calendar);
    EXPECT_EQ(CalendarToGpsTime(calendar, 0.25), time + 0.25);
  }
}

TEST(WeekTime, CarriesWeeks) {
  EXPECT_EQ(NormaliseGpsTime({5, 604800}), (WeekTime{6, 0}));
  EXPECT_EQ(NormaliseGpsTime({5, -1}), (WeekTime{4, 604799}));
  EXPECT_EQ(NormaliseGpsTime({5, -1e-13}), (WeekTime{5, 0}));
  EXPECT_EQ(NormaliseGpsTime({5, NAN}), (WeekTime{5, 0}));
  EXPECT_EQ(NormalizeGpsWeekSeconds(604000, 100), -800);
  EXPECT_EQ(NormalizeGpsWeekSeconds(-302400, 0), -302400);
  EXPECT_EQ(NormalizeGpsWeekSeconds(302400, 0), -302400);
  EXPECT_EQ(NormalizeGpsWeekSeconds(10, 604000), 604810);
}

TEST(SleepWatch, TellsASleepFromNapsAndMissesNoneWhileItDealsWithOne) {
  ManualClock machine;
  SleepWatch watch(machine);
  int woken = 0;
  const auto attend = [&](Duration asleepMeanwhile = {}) {
    watch.Attend([&] {
      EXPECT_TRUE(watch.HasSlept());
      machine.PassAsleep(asleepMeanwhile);
      ++woken;
    });
  };
  for (int nap = 0; nap < 3; ++nap) {
    machine.PassAsleep(60s);
    EXPECT_FALSE(watch.HasSlept());
    attend();
  }
  EXPECT_EQ(woken, 0);

  machine.PassAsleep(61s);
  EXPECT_TRUE(watch.HasSlept());
  attend(1h);
  EXPECT_TRUE(watch.HasSlept());
  attend();
  EXPECT_FALSE(watch.HasSlept());
  EXPECT_EQ(woken, 2);
}

TEST(DeviceClock, IsAnOffsetFromTheMachineInAHalfHourZone) {
  ManualClock machine(ToUtcInstant({2000, 0}), 5h + 30min);
  const DeviceClock clock(machine);
  SetSystemClockFromGps({2450, 604792.9999});
  EXPECT_EQ(clock.UtcNow(), ToUtcInstant({2450, 604792.999}));
  EXPECT_EQ(GetSystemTimeAsGps(), (WeekTime{2450, 604792}));
  EXPECT_EQ(GetLocalTimeAsGps(), (WeekTime{2451, 19792}));

  SetLocalClockFromGps({2451, 0});
  machine.Advance(2s);
  SetSystemClockFromGps({-1, 0});
  EXPECT_EQ(GetSystemTimeAsGps(), (WeekTime{2450, 604800 - 19800 + 2}));
}

TEST(DeviceClock, HasTheDaylightSavingOfItsOwnDateNotOfTheMachines) {
  ASSERT_EQ(setenv("TZ", "CET-1CEST,M3.5.0,M10.5.0/3", 1), 0);
  tzset();
  const SystemClock machine;
  const DeviceClock clock(machine);
  const WeekTime winter = CalendarToGpsTime({2026, 1, 15, 12}), summer = CalendarToGpsTime({2026, 7, 15, 12});
  for (const auto& [utc, other, offset] : {std::tuple{winter, summer, 3600}, {summer, winter, 7200}}) {
    SetSystemClockFromGps(other);
    SetLocalClockFromGps(utc + offset);
    EXPECT_NEAR(GetSystemTimeAsGps() - utc, 0, 1);
    EXPECT_EQ(GetLocalUtcOffsetSeconds(), offset);
  }
  unsetenv("TZ");
  tzset();
}

TEST(GpsTimeBase, FollowsTheMachinesTimeUntilItIsSet) {
  ManualClock machine;
  DeviceClock clock(machine);
  const GpsTimeBase base(clock);
  clock.SetUtc(ToUtcInstant({2450, 561582}));  // As from a network, on a machine that has no battery for its clock.
  machine.Advance(2500ms);
  EXPECT_FALSE(base.IsSet());
  EXPECT_EQ(GetGpsTime(), (WeekTime{2450, 561602}));
  EXPECT_EQ(GetGpsTimeDouble(), (WeekTime{2450, 561602.5}));

  SetGpsTimeBase({2450, 1000});
  clock.SetUtc({});
  EXPECT_EQ(GetGpsTime(), (WeekTime{2450, 1000}));
}

TEST(GpsTimeBase, RunsWithElapsedTimeNotWithRefreshes) {
  test::TestDevice device;
  SetGpsTimeBase({2450, 604798.5});
  for (int refresh = 0; refresh < 10; ++refresh) {
    device.Advance(700ms);
    DeviceClock::Instance().CountRefresh();
  }
  EXPECT_EQ(ReadTickCounter(), 2560U);
  EXPECT_EQ(GetGpsTimeDouble(), (WeekTime{2451, 5.5}));
  EXPECT_EQ(GetGpsTime(), (WeekTime{2451, 6}));
}

TEST(GpsTimeBase, RunsOnWhileTheMachineSleeps) {
  ManualClock clock;
  const GpsTimeBase base(clock);
  SetGpsTimeBase({2450, 1000});
  clock.PassAsleep(3600s);
  clock.Advance(1s);
  EXPECT_EQ(GetGpsTime(), (WeekTime{2450, 4601}));
  EXPECT_EQ(GetGpsTimeDouble(), (WeekTime{2450, 4601}));
}

TEST(GpsTimeBase, TakesLeapSecondsFromTheBestSource) {
  test::TestDevice device;
  const WeekTime now = GetGpsTime();
  EXPECT_EQ(GpsTimeToCalendar(GpsToUtc(now)), (CalendarTime{2026, 12, 26, 11, 59, 42}));
  EXPECT_EQ(UtcToGps(GetSystemTimeAsGps()), now);

  GpsTimeBase::Instance().SetUtcModel(UtcModelBlock{0.25F, 0.125F, now - 2, now + 4, 19, 20});
  EXPECT_EQ(GetUtcMinusGps(), -19.5);
  device.Advance(4s);
  EXPECT_EQ(GetUtcMinusGps(), -21);
  GpsTimeBase::Instance().SetLeapSeconds(17);
  EXPECT_EQ(GetUtcMinusGps(), -17);
}

TEST(GpsTimeBase, FindsTheTimeZone) {
  const test::TestDevice device;
  const auto hours = [](double count) { return static_cast<int>(std::lround(count * 3600)); };
  SetGpsTimeBase(UtcToGps({2450, 14 * 3600}));
  EXPECT_EQ(ComputeTimeZoneOffset(hours(19 + 1 / 3.0), 1800), hours(5.5));
  EXPECT_EQ(ComputeTimeZoneOffset(hours(9.1), 1800), hours(-5));
  EXPECT_EQ(ComputeTimeZoneOffset(hours(0.5), 1800), hours(10.5));
}

}  // namespace
}  // namespace plotvista
