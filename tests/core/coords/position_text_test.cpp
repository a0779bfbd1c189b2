#include "core/coords/position_text.h"

#include <gtest/gtest.h>

#include "core/coords/format_table.h"
#include "core/coords/lat_lon_text.h"
#include "core/geodesy/projections/projection.h"
#include "core/store/settings.h"
#include "tests/support/geodesy/judges.h"

namespace plotvista::test {
namespace {

using enum CoordinateFormat;

CoordinateSystem System(CoordinateFormat format, int precision = 0, int zone = 0) {
  return {.format = format,
          .datum = BuiltInDatums()[FindFormat(format)->ownDatum.value_or(0)],
          .precision = precision,
          .zone = zone};
}

TEST(LatLonText, HasFiveStylesThatReadBack) {
  const struct {
    LatLonFormat style;
    EntryField latitude, longitude;
    double stepDegrees;
  } cases[] = {
      {LatLonFormat::DegMin3, {"05\f30.507S", "mnsknsnnnt"}, {"123\f00.000E", "hnnsknsnnnt"}, 0.001 / 60},
      {LatLonFormat::DegMin2, {"05\f30.51S", "mnsknsnnt"}, {"123\f00.00E", "hnnsknsnnt"}, 0.01 / 60},
      {LatLonFormat::DegMinSec, {"05\f30'30S", "mnsknsknt"}, {"123\f00'00E", "hnnsknsknt"}, 1.0 / 3600},
      {LatLonFormat::Deg5, {"05.50845\fS", "mnsnnnnnst"}, {"123.00000\fE", "hnnsnnnnnst"}, 1e-5},
      {LatLonFormat::DegMinSec5,
       {"05\f30'30.42000S", "mnsknsknsnnnnnt"},
       {"122\f59'59.99640E", "hnnsknsknsnnnnnt"},
       1e-5 / 3600},
  };
  const auto position = Degrees(-5.50845, 122.999999);
  for (const auto& c : cases) {
    const CoordinateSystem system{.style = c.style};
    EXPECT_EQ(BuildCoordinateEntry(position, system).value().lines, (std::array{c.latitude, c.longitude}));
    const auto back = ParseCoordinateEntry({c.latitude.text, c.longitude.text}, system).value();
    EXPECT_NEAR(back.latitude, position.latitude, ToRadians(c.stepDegrees / 2));
    EXPECT_NEAR(back.longitude, position.longitude, ToRadians(c.stepDegrees / 2));
  }
}

TEST(LatLonText, FollowsTheLanguage) {
  const TestDevice device;
  std::string strings = "2.14\nDansk";
  for (const char* text : {"", "", "", "", "", "", "", "", "", "", "", "", "", "", "", "", "S", "V", "\xD8", "N"}) {
    strings.append("\nid\nreference\n").append(text);
  }
  WriteText(device.PathOf("customstrings"), strings);
  Texts texts;
  texts.LoadCustomStrings();
  texts.LoadLanguageTexts(Language::Custom);
  for (const auto& [angle, text] : {std::pair{-kPi, "180\f00'00V"}, {kHalfPi, "090\f00'00\xD8"}}) {
    EXPECT_EQ(FormatLatLonAngle(angle, Axis::Longitude, LatLonFormat::DegMinSec), text);
    EXPECT_EQ(ParseLatLonEntry(text, Axis::Longitude, LatLonFormat::DegMinSec), angle);
  }
}

TEST(PositionDisplays, EachUsesItsOwnSettingsForEntryToo) {
  const TestCore core;
  const GeodeticPosition kansas{Degrees(39, -98)};
  for (const PositionDisplay display : {PositionDisplay::Primary, PositionDisplay::Secondary}) {
    const CoordinateSystem system = ReadCoordinateSystem(display);
    const GeodeticPosition shown = ToDisplayDatum(kansas, display);
    const auto typed = ParseCoordinateEntry(FormatPosition(shown.latLon, system).value(), system).value();
    EXPECT_LT(MetresApart(FromDisplayDatum({typed, shown.height}, display).latLon, kansas.latLon), 0.002);
  }

  WriteSettings(setting::SecondaryGermanZone, 3);
  WriteSettings(setting::SecondaryGermanPrecision, 2);
  const CoordinateSystem secondary = ReadCoordinateSystem(PositionDisplay::Secondary, German);
  EXPECT_EQ(secondary.datum.name, "NAD27");
  EXPECT_EQ(FormatPosition(Degrees(52, 15), secondary).value()[0], "5 5000E");
  EXPECT_EQ(FormatPosition(Degrees(52, 6), ReadCoordinateSystem(PositionDisplay::Primary, German)).value()[0],
            "2 500000.000E");
}

TEST(GridText, HasEachGridsLayoutAndMasks) {
  const struct {
    CoordinateSystem system;
    double latitude, longitude;
    EntryField first, second;
  } cases[] = {
      {System(Utm), 50, 10, {"32 571666.448E", "nnsnnnnnnsnnns"}, {"5539109.815N", "nnnnnnnsnnns"}},
      {System(Mgrs), 50, 10, {"32UNA", "nnaaa"}, {"71666.448 39109.815", "nnnnnsnnnsnnnnnsnnn"}},
      {System(Mgrs, 1), 50, 10, {"32UNA", "nnaaa"}, {"7167 3911", "nnnnsnnnn"}},
      {System(Usng, 4), -1e-6, 2.99999, {"31MDV", "nnaaa"}, {"9 9", "nsn"}},
      {System(French, 0, 1), 46.8, 2.337229167, {"II  600000.000E", "ssssnnnnnnsnnns"}, {"200000.000N", "nnnnnnsnnns"}},
      {System(French, 2, 3), 42.165, 2.337229167, {"IV  0002E", "ssssnnnns"}, {"1858N", "nnnns"}},
      {System(Swiss, 1), 47, 8, {"64261E", "nnnnns"}, {"20544N", "nnnnns"}},
      {System(Swedish, 2), 65, 18, {"16033", "nnnnns"}, {"72123", "nnnnns"}},
      {System(Finnish, 1), 61, 27, {"350000E", "snnnnns"}, {"676565N", "nnnnnns"}},
      {System(German, 2, 2), 52.5, 12, {"4 5000E", "ssnnnns"}, {"58183N", "nnnnns"}},
      // The Ordnance Survey's worked example, 651409.903 E 313177.270 N
      {System(Osgb, 1), 52.6575703056, 1.7179215833, {"TG", "aa"}, {"5141 1317", "nnnnsnnnn"}},
      {System(Osgb, 2), 60.5, -2, {"HU", "aa"}, {"000 795", "nnnsnnn"}},
      {System(Irish), 53.5, -8, {"IN", "aa"}, {"00000.000 50000.000", "nnnnnsnnnsnnnnnsnnn"}},
      {System(UserGrid), 0, -0.001, {"E    -111.319", "snnnnnnnnsnnn"}, {"N       0.000", "snnnnnnnnsnnn"}},
  };
  for (const auto& c : cases) {
    const auto position = Degrees(c.latitude, c.longitude);
    const auto [first, second] = BuildCoordinateEntry(position, c.system).value().lines;
    EXPECT_EQ(first.text + '|' + second.text, c.first.text + '|' + c.second.text);
    EXPECT_EQ(first.entryMask + '|' + second.entryMask, c.first.entryMask + '|' + c.second.entryMask);
    EXPECT_LT(MetresApart(ParseCoordinateEntry({first.text, second.text}, c.system).value(), position),
              1.5 * std::pow(10, c.system.precision));
  }
}

TEST(GridText, LettersAndDigitsAgreeOnTheEdgeOfASquare) {
  const CoordinateSystem irish = System(Irish);
  const auto westOfMeridian = [&](double metres) {
    const TransverseMercator projection{Degrees(53.5, -8), 1.000035};
    return FormatPosition(projection.Inverse({-metres, 0}, irish.datum.ellipsoid), irish);
  };
  EXPECT_EQ(westOfMeridian(0.0004), (PositionLines{"IN", "00000.000 50000.000"}));
  EXPECT_EQ(westOfMeridian(0.1), (PositionLines{"IM", "99999.900 50000.000"}));
  EXPECT_EQ(westOfMeridian(-300000.05), (PositionLines{"Invalid", "Irish Grid"}));
}

TEST(GridText, OlderDatumsTakeTheOlderRowLetters) {
  CoordinateSystem system = System(Mgrs);
  system.datum = BuiltInDatums()[1];
  EXPECT_EQ(FormatPosition(Degrees(0, 3), system).value()[0], "31NEL");
  EXPECT_EQ(FormatPosition(Degrees(0, 9), system).value()[0], "32NNR");
  system.lettering = 1;
  EXPECT_EQ(FormatPosition(Degrees(0, 3), system).value()[0], "31NEA");
}

TEST(GridText, OutsideAGridShowsInvalidAndEntryStartsInside) {
  for (const FormatDescription& description : CoordinateFormats()) {
    if (description.format == CoordinateFormat::LatLon) continue;
    for (int zone = 0; zone < 5; ++zone) {
      const CoordinateSystem system = System(description.format, 0, zone);
      const auto outside = Degrees(84.51, -150);
      EXPECT_EQ(FormatPosition(outside, system), (PositionLines{"Invalid", std::string(Text(description.errorName))}));
      EXPECT_NE(FormatPosition(GetGridOrigin(system).position, system).value()[0], "Invalid");
      const CoordinateEntry entry = BuildCoordinateEntry(outside, system).value();
      const auto back = ParseCoordinateEntry({entry.lines[0].text, entry.lines[1].text}, system);
      EXPECT_LT(MetresApart(back.value(), entry.position), 0.01) << Text(description.name);
    }
  }
  EXPECT_EQ(GetGridOrigin(System(German, 0, 4)).position, Degrees(52.5, 18));
  EXPECT_EQ(GetGridOrigin(System(German)).name, "German");
  EXPECT_FALSE(FormatPosition({}, {.format = static_cast<CoordinateFormat>(3)}));
}

TEST(GridText, RefusesWhatNamesNoPosition) {
  const std::pair<CoordinateFormat, PositionLines> cases[] = {
      {CoordinateFormat::LatLon, {"45\f00'00.00000N", "181\f00'00.00000E"}},
      {Utm, {"61 500000.000E", "5000000.000N"}},
      {Utm, {"31 611000.000E", "6650000.000N"}},  // In the widened zone 32
      {Utm, {"31 500000.000E", "9500000.000N"}},
      {Mgrs, {"31PEB", "00000.000 10000.000"}},  // Band N
      {Mgrs, {"31NJA", "50000.000 50000.000"}},  // A column of zone 32
      {Mgrs, {"31NEW", "50000.000 50000.000"}},
      {Mgrs, {"31", ""}},
      {Osgb, {"VQ", "12345.678 54321.000"}},
      {Osgb, {"UQ", "12345.678 54321.000"}},
      {Irish, {"II", "12345.678 54321.000"}},
      {Irish, {}},
      {Swiss, {"399999.000E", "200000.000N"}},
      {Swedish, {"1500000.000E", "7700001.000N"}},
  };
  for (const auto& [format, lines] : cases) EXPECT_FALSE(ParseCoordinateEntry(lines, System(format))) << lines[0];
}

}  // namespace
}  // namespace plotvista::test
