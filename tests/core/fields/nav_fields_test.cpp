#include "core/fields/nav_fields.h"

#include <gtest/gtest.h>

#include "core/fields/status_texts.h"
#include "core/navigate/navigation.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/text/unit_glyphs.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

using namespace glyph;
using namespace std::chrono_literals;
using namespace std::string_literals;
using enum NavFieldKind;

class NavFields : public testing::Test, public TestCore {
 protected:
  NavFields() {
    WriteSettings(setting::DistanceUnit, DistanceUnit::KilometresMetres);
    WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
    WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
  }

  static void ExpectFields(std::initializer_list<std::pair<NavFieldKind, std::string>> fields) {
    for (const auto& [kind, text] : fields) EXPECT_EQ(FormatNavField(kind), text) << static_cast<int>(kind);
  }

  /// A go-to from `start_` to a point 4 km north of it.
  void StartNorthward() {
    DeliverFix(start_);
    ASSERT_TRUE(GoToWaypoint(AddTestWaypoint("NORTH", Offset(start_, 4000, 0))));
  }

  const LatLon start_ = Degrees(50, 10);
};

TEST_F(NavFields, ShowDashesWithoutAFix) {
  const std::string noHeading = "- - -"s + kDegreesTrue;
  const std::string noSpeed = "- - - "s + kKilometresPerHour;
  const std::string noDistance = "- - - -"s + kKilometres;
  ExpectFields({{Bearing, noHeading},
                {Heading, noHeading},
                {Course, noHeading},
                {Cts, noHeading},
                {Speed, noSpeed},
                {Vmg, noSpeed},
                {AverageSpeed, noSpeed},
                {MaxSpeed, noSpeed},
                {Distance, noDistance},
                {Xte, noDistance},
                {Eta, "- - : - -"},
                {Ete, "- - : - -"},
                {Turn, "- - - -"s + kDegrees},
                {Epe, "- - -"s + kMetres},
                {Elevation, "     0.000"s + kMetres},
                {NavFieldKind::Time, "11:59"s + kAm},
                {Date, "Dec26"},
                {Timer, "00:00"},
                {Stopwatch, "00:00:00"},
                {Blank, ""}});
  EXPECT_FALSE(FormatNavField(None));
}

TEST_F(NavFields, DescribeTheWayToTheTarget) {
  StartNorthward();
  // 2 km short of the target and 500 m left of the leg, heading north at 36 km/h.
  DeliverFix(Offset(start_, 2000, -500), 10, 0);
  ExpectFields({{Bearing, "014"s + kDegreesTrue},
                {Distance, "2.06"s + kKilometres},
                {Speed, "36.0"s + kKilometresPerHour},
                {Heading, "000"s + kDegreesTrue},
                {Vmg, "34.9"s + kKilometresPerHour},
                {Cts, "027"s + kDegreesTrue},
                {Eta, "12:03"s + kPm},
                {Ete, "212s"},
                {Xte, "0.50"s + kKilometres + 'L'},
                {Turn, "R14"s + kDegrees},
                {Elevation, "   100.000"s + kMetres}});

  DeliverFix(Offset(start_, 1000, 30), 2, 0);
  WriteSettings(setting::PrimaryDatum, 23);
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  ExpectFields({{Xte, "  30"s + kMetres + 'R'}, {Ete, "00:25"}, {Heading, "357"s + kDegreesMagnetic}});
  EXPECT_NEAR(std::stod(FormatNavField(Elevation).value()), 100 - 38.75, 0.05);

  DeliverFix(Offset(start_, -200000, 0), 0.5, 0);
  ExpectFields({{Ete, "- - : - -"}});  // 113 hours
}

TEST_F(NavFields, TripCountersRunAndStopAtTheirLimits) {
  for (int second = 0; second <= 70; ++second, Advance(1s)) DeliverFix(Offset(start_, 20 * second, 0), 20, 0);
  ExpectFields({{Odometer, "0001.4"s + kKilometres},
                {TripDistance, "1.400"s + kKilometres},
                {MovingTime, "00:01:10"},
                {AverageSpeed, "72.0"s + kKilometresPerHour},
                {MaxSpeed, "72.0"s + kKilometresPerHour}});

  FixStore::Instance().trip = {.tripOdometer = 2e7,
                               .distance = 9600,
                               .movingTime = 4e5,
                               .timerSeconds = 125,
                               .stopwatchStart = GetGpsTime() - 3600,
                               .stopwatchAccumulated = 1.6};
  ExpectFields({{TripOdometer, "9999.9"s + kKilometres},
                {TripDistance, "09.60"s + kKilometres},
                {MovingTime, "99:59:59"},
                {Timer, "02:05"},
                {Stopwatch, "01:00:02"}});
}

TEST_F(NavFields, AccuracyGivesWayToTheSearchWhenFixesStop) {
  EXPECT_EQ(FormatAccuracyField(20), "Search - 1st sat");
  FixRecord fix = MakeFix(start_);
  fix.horizontalError = 1.5F;
  fix.verticalError = 2;
  DeliverFix(fix);
  Advance(10s);
  EXPECT_EQ(FormatAccuracyField(20), "EPE   3"s + kMetres);
  EXPECT_EQ(FormatAccuracyField(8), "EPE ");
  WriteSettings(setting::DistanceUnit, DistanceUnit::MilesFeet);
  ExpectFields({{Epe, "  8"s + kFeet}});
  Advance(1s);
  SetTrackedSatelliteCount(9);
  EXPECT_EQ(FormatAccuracyField(20), "Collecting data");
  EXPECT_EQ(FormatAccuracyField(), "");
}

TEST_F(NavFields, AveragingCountsAcrossTheWeekAndNamesItsCorrections) {
  EXPECT_FALSE(FormatAveragingStatus());
  SetGpsTimeBase({2451, 65});
  SetStationarySince(kSecondsPerWeek - 3600);
  FixRecord fix = MakeFix(start_);
  fix.differential = true;
  DeliverFix(fix);
  EXPECT_EQ(FormatAveragingStatus().value().label, "DGPS Avg.");
  EXPECT_EQ(FormatAveragingStatus().value().elapsed, "01:01:05");

  SetStationarySince(100);
  EXPECT_FALSE(FormatAveragingStatus());
}

TEST_F(NavFields, ClockShowsLocalTime) {
  WriteSettings(setting::LocalUtcOffset, 13 * 3600);
  EXPECT_EQ(FormatClockDateTime().time, "12:59:42 AM");
  EXPECT_EQ(FormatClockDateTime().date, "27 DEC 26");
}

}  // namespace
}  // namespace plotvista::test
