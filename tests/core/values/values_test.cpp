#include <gtest/gtest.h>

#include "base/angles.h"
#include "core/store/settings.h"
#include "core/text/unit_glyphs.h"
#include "core/values/date_time.h"
#include "core/values/grid_parameters.h"
#include "core/values/headings.h"
#include "core/values/lengths.h"
#include "tests/support/core/test_core.h"

namespace plotvista::test {
namespace {

using namespace glyph;
using namespace std::string_literals;

class Values : public testing::Test, public TestCore {};

TEST_F(Values, HeadingsNeverShowAFullTurn) {
  EXPECT_EQ(FormatHeading(ToRadians(359.6), 0.1f), "000"s + kDegreesTrue);
  EXPECT_EQ(FormatHeadingPrecise(ToRadians(359.997), 0), "  0.00"s + kDegreesTrue);
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  EXPECT_EQ(FormatHeading(0.05f, 0.1f), "357"s + kDegreesMagnetic);
  EXPECT_NEAR(ParseHeadingEntry("359", ToRadians(2)).value(), ToRadians(1), 1e-6);
  EXPECT_FALSE(ParseHeadingEntry("360", 0));
  WriteSettings(setting::AngleUnit, AngleUnit::Mils);
  EXPECT_EQ(FormatHeading(kTwoPi * 6399.6 / 6400, 0), "0000"s + kMilsMagnetic);
  EXPECT_EQ(FormatHeadingPrecise(kPi, 0), "3200.00"s + kMilsMagnetic);
  EXPECT_EQ(FormatInvalidHeading(), "----"s + kMilsMagnetic);
  EXPECT_FLOAT_EQ(ParseHeadingEntry("1600", 0).value(), kHalfPi);
  EXPECT_FALSE(ParseHeadingEntry("6400", 0));
}

TEST_F(Values, TurnsGoTheShorterWay) {
  EXPECT_EQ(FormatTurnField(ToRadians(350), ToRadians(13)), "L23"s + kDegrees);
  EXPECT_EQ(FormatTurnField(1, 1), "0"s + kDegrees);
  EXPECT_EQ(FormatTurnField(0, ToRadians(0.4)), "L0"s + kDegrees);
  WriteSettings(setting::AngleUnit, AngleUnit::Mils);
  EXPECT_EQ(FormatTurnField(kHalfPi, 0), "R1600"s + kMils);
}

TEST_F(Values, DistancesTakeTheirWidthFromTheRoundedValue) {
  using enum DistanceUnit;
  const std::tuple<float, DistanceUnit, std::string> cases[] = {
      {9.5, KilometresMetres, "10"s + kMetres},
      {99.5, KilometresMetres, "100"s + kMetres},
      {150, KilometresMetres, "0.15"s + kKilometres},
      {9996, KilometresMetres, "10.0"s + kKilometres},
      {99960, KilometresMetres, " 100"s + kKilometres},
      {2e7, KilometresMetres, "20000"s + kKilometres},
      {1000, NauticalMilesYards, "1094"s + kYards},
      {1852, NauticalMilesYards, "1.00"s + kNauticalMiles},
      {1000, MilesYards, "0.62"s + kMiles},
      {100, MilesFeet, "328"s + kFeet},
  };
  for (const auto& [metres, unit, text] : cases) EXPECT_EQ(FormatDistance(metres, unit), text);

  WriteSettings(setting::DistanceUnit, KilometresMetres);
  EXPECT_EQ(FormatTargetDistance(123400), "123"s + kKilometres);
  EXPECT_EQ(FormatTargetDistance(1e7), "- - -"s + kKilometres);
  EXPECT_EQ(FormatProjectionDistance({0, 0}, {1e-5, 0}), "  63.71"s + kMetres);
  EXPECT_EQ(FormatProjectionDistance({0, 0}, {0, 2}), "0000.00"s + kKilometres);
}

TEST_F(Values, SpeedsThatDoNotFitShowDashes) {
  WriteSettings(setting::SpeedUnit, SpeedUnit::KilometresPerHour);
  const std::pair<double, std::string> cases[] = {
      {5, " 5.0"}, {99.94, "99.9"}, {99.95, "100"}, {999.4, "999"}, {999.6, "- - - "}};
  for (const auto& [speed, text] : cases) EXPECT_EQ(FormatSpeedField(speed / 3.6), text + kKilometresPerHour);
}

TEST_F(Values, AltitudesReadBackWithinTheirLimits) {
  EXPECT_EQ(FormatAltitude(1000), "  3280.840"s + kFeet);
  EXPECT_EQ(BuildAltitudeEntry(-45.72f).text, "-00150.000"s + kFeet);
  EXPECT_FLOAT_EQ(ParseAltitudeEntry("-00150.000"s + kFeet).value(), -45.72f);
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::SurveyFeet);
  EXPECT_EQ(FormatAltitude(1000), "  3280.833"s + kFeet);
  WriteSettings(setting::AltitudeUnit, AltitudeUnit::Metres);
  EXPECT_EQ(FormatAltitude(-12.3456f), "   -12.346"s + kMetres);
  EXPECT_FALSE(ParseAltitudeEntry("+60961.000"));
  EXPECT_FALSE(ParseAltitudeEntry("-00200.001"));
}

TEST_F(Values, TimesFollowTheFormatAndZone) {
  WriteSettings(setting::LocalUtcOffset, 3600);
  const WeekTime gps = CalendarToGpsTime({2006, 3, 6, 23, 30, 15}, 0.9) + kDefaultLeapSeconds;
  EXPECT_EQ(FormatGpsDateTime(gps).Short(), "123015AM07MAR06");
  EXPECT_EQ(BuildTimeEntry(GpsToDisplayTime(gps + 12 * 3600)), (EntryField{"12:30PM", "hnsknu"}));
  WriteSettings(setting::TimeFormat, TimeFormat::Local24Hours);
  EXPECT_EQ(FormatProfileDateTime(gps), "00:30:15    07MAR06");
  WriteSettings(setting::TimeFormat, TimeFormat::Utc);
  EXPECT_EQ(FormatGpsDateTime(gps).Short(), "233015U 06MAR06");
}

TEST_F(Values, DateAndTimeEntriesRefuseWhatDoesNotExist) {
  for (const char* date : {"29 FEB 01", "31 APR 20", "00 JAN 20", "01 XYZ 20", ""}) EXPECT_FALSE(ParseDateEntry(date));
  EXPECT_EQ(ParseDateEntry("06 JAN 80"), WeekTime{});
  EXPECT_EQ(ParseDateEntry("31 DEC 79"), CalendarToGpsTime({2079, 12, 31}));
  EXPECT_EQ(BuildDateEntry(ParseDateEntry("29 FEB 04").value()).text, "29 FEB 04");

  EXPECT_EQ(ParseTimeEntry("12:00AM"), 0);
  EXPECT_EQ(ParseTimeEntry("12:30PM"), 45000);
  EXPECT_EQ(ParseTimeEntry("01:00PM"), 46800);
  EXPECT_FALSE(ParseTimeEntry("13:00PM"));
  WriteSettings(setting::TimeFormat, TimeFormat::Utc);
  EXPECT_EQ(ParseTimeEntry("24:00U "), 86400);
  EXPECT_FALSE(ParseTimeEntry("24:01U "));
}

TEST(GridParameters, ReadBack) {
  EXPECT_EQ(BuildFactorEntry(0.9996).text, "0.99960000");
  EXPECT_EQ(ParseFactorEntry("0.01000000"), 0.01);
  EXPECT_FALSE(ParseFactorEntry("0.00999999"));
  EXPECT_EQ(BuildScaledValueEntry(-500000, 0.3048).text, "-01640419.9");
  EXPECT_NEAR(ParseScaledValueEntry("-01640419.9", 0.3048), -499999.986, 0.001);
}

}  // namespace
}  // namespace plotvista::test
