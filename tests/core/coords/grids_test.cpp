#include <gtest/gtest.h>

#include "base/text.h"
#include "core/coords/format_table.h"
#include "core/coords/position_text.h"
#include "core/text/number_parse.h"
#include "tests/support/geodesy/judges.h"

// The displayed text of every grid against PROJ and GeographicLib, and read back.

namespace plotvista::test {
namespace {

/// The text's own rounding, on two axes. At the equator a southern northing is cut off, not rounded up to 10,000 km.
constexpr double kRounding = 0.0012;

CoordinateSystem OnOwnDatum(CoordinateFormat format, int zone = 0) {
  return {.format = format, .datum = BuiltInDatums()[FindFormat(format)->ownDatum.value_or(0)], .zone = zone};
}

void ExpectReadsBack(const PositionLines& lines, const CoordinateSystem& system, LatLon position, double metres) {
  const auto back = ParseCoordinateEntry(lines, system);
  ASSERT_TRUE(back) << lines[0] << ' ' << lines[1];
  EXPECT_LT(MetresApart(*back, position), metres) << lines[0] << ' ' << lines[1];
}

void ExpectAgreesWithProj(const CoordinateSystem& system, const std::string& definition,
                          const std::vector<LatLon>& positions) {
  SCOPED_TRACE(definition);
  const Rows judged = ProjectWithProj(definition, system.datum.ellipsoid, positions);
  for (std::size_t i = 0; i < positions.size(); ++i) {
    const PositionLines lines = FormatPosition(positions[i], system).value();
    const auto masks = BuildCoordinateEntry(positions[i], system).value().lines;
    for (const int axis : {0, 1}) {
      // The number begins after the fixed characters and, for UTM, the zone.
      const std::size_t start =
          system.format == CoordinateFormat::Utm && axis == 0 ? 3 : masks[axis].entryMask.find('n');
      EXPECT_NEAR(ParseLeadingNumber(TextField(lines[axis], start)), judged.at(i).at(axis), kRounding) << lines[axis];
    }
    ExpectReadsBack(lines, system, positions[i], kRounding);
  }
}

TEST(NationalGrids, AgreeWithProjAndReadBack) {
  using enum CoordinateFormat;
  const std::string french = "+proj=lcc +lon_0=2.337229167 +x_0=600000 +y_0=200000 ";
  const struct {
    CoordinateSystem system;
    std::string definition;
    plotvista::LatLon southWest, northEast;
  } cases[] = {
      // EPSG defines the French zones by one parallel and a scale; ours have two parallels.
      {OnOwnDatum(French, 0), french + "+lat_0=49.5 +lat_1=49.5 +k_0=0.999877341", Degrees(48.2, -4.8),
       Degrees(51, 7.5)},
      {OnOwnDatum(French, 1), french + "+lat_0=46.8 +lat_1=46.8 +k_0=0.99987742", Degrees(45.4, -3),
       Degrees(48.2, 7.3)},
      {OnOwnDatum(French, 2), french + "+lat_0=44.1 +lat_1=44.1 +k_0=0.999877499", Degrees(42.4, -1.8),
       Degrees(45.5, 7)},
      {OnOwnDatum(French, 3),
       "+proj=lcc +lon_0=2.337229167 +x_0=234 +y_0=185861 +lat_0=42.165 +lat_1=42.165 +k_0=0.99994471",
       Degrees(41.3, 8.5), Degrees(43, 9.6)},
      {OnOwnDatum(Swiss), "+proj=somerc +lat_0=46.9524055555556 +lon_0=7.43958333333333 +x_0=600000 +y_0=200000",
       Degrees(45.8, 5.9), Degrees(47.8, 10.5)},
      {OnOwnDatum(Swedish), "+proj=tmerc +lon_0=15.8082777777778 +x_0=1500000", Degrees(55.3, 11.2), Degrees(65, 19)},
      {OnOwnDatum(Swedish), "+proj=tmerc +lon_0=15.8082777777778 +x_0=1500000", Degrees(65.5, 15), Degrees(69, 24)},
      {OnOwnDatum(Finnish), "+proj=tmerc +lon_0=27 +x_0=500000", Degrees(60, 20.5), Degrees(70, 31.5)},
      {OnOwnDatum(German, 0), "+proj=tmerc +lon_0=6 +x_0=500000", Degrees(47, 4), Degrees(55, 8)},
      {OnOwnDatum(German, 1), "+proj=tmerc +lon_0=9 +x_0=500000", Degrees(47, 7), Degrees(55, 11)},
      {OnOwnDatum(German, 2), "+proj=tmerc +lon_0=12 +x_0=500000", Degrees(47, 10), Degrees(55, 14)},
      {OnOwnDatum(German, 3), "+proj=tmerc +lon_0=15 +x_0=500000", Degrees(47, 13), Degrees(55, 17)},
      {OnOwnDatum(German, 4), "+proj=tmerc +lon_0=18 +x_0=500000", Degrees(47, 16), Degrees(55, 19.9)},
  };
  for (const auto& c : cases) {
    ExpectAgreesWithProj(c.system, c.definition, Lattice(c.southWest, c.northEast));
  }
}

TEST(LetteredGrids, AgreeWithProjAndReadBack) {
  const struct {
    CoordinateFormat format;
    const char* definition;
    LatLon southWest, northEast;
  } cases[] = {
      {CoordinateFormat::Osgb, "+proj=tmerc +lat_0=49 +lon_0=-2 +k=0.9996012717 +x_0=400000 +y_0=-100000",
       Degrees(50, -6.5), Degrees(60.8, 1.7)},
      {CoordinateFormat::Irish, "+proj=tmerc +lat_0=53.5 +lon_0=-8 +k=1.000035 +x_0=200000 +y_0=250000",
       Degrees(51.4, -10.5), Degrees(55.4, -5.5)},
  };
  for (const auto& c : cases) {
    const CoordinateSystem system = OnOwnDatum(c.format);
    const auto positions = Lattice(c.southWest, c.northEast, 9);
    const Rows judged = ProjectWithProj(c.definition, system.datum.ellipsoid, positions);
    for (std::size_t i = 0; i < positions.size(); ++i) {
      const PositionLines lines = FormatPosition(positions[i], system).value();
      EXPECT_NEAR(std::stod(lines[1]), std::fmod(judged.at(i).at(0), 1e5), kRounding);
      EXPECT_NEAR(std::stod(lines[1].substr(10)), std::fmod(judged.at(i).at(1), 1e5), kRounding);
      ExpectReadsBack(lines, system, positions[i], kRounding);
    }
  }
}

TEST(Utm, AgreesWithProjAndReadsBackOnZoneEdges) {
  CoordinateSystem system = OnOwnDatum(CoordinateFormat::Utm);
  ExpectAgreesWithProj(system, "+proj=utm +zone=1", Lattice(Degrees(0, -180), Degrees(84.5, -174.0000001)));
  ExpectAgreesWithProj(system, "+proj=utm +zone=32", Lattice(Degrees(56, 3), Degrees(63.9999, 11.9999)));
  ExpectAgreesWithProj(system, "+proj=utm +zone=33", Lattice(Degrees(72, 9), Degrees(84, 20.9999)));
  system.utmHemisphere = Hemisphere::South;
  ExpectAgreesWithProj(system, "+proj=utm +zone=56 +south", Lattice(Degrees(-80.5, 150), Degrees(-1e-10, 155.9999)));
}

TEST(Mgrs, AgreesWithGeographicLibWorldwideAndReadsBack) {
  std::vector<LatLon> positions = Lattice(Degrees(-79.9, -179.7), Degrees(83.9, 179.3), 41);
  // Every degree round Norway and Svalbard, and the edges of the bands and zones in the south.
  for (const LatLon position : Lattice(Degrees(48, 0), Degrees(83, 35), 36)) positions.push_back(position);
  for (const LatLon position : Lattice(Degrees(-80, -60), Degrees(0, 0), 11)) positions.push_back(position);
  Rows input;
  for (const LatLon& position : positions)
    input.push_back({ToDegrees(position.latitude), ToDegrees(position.longitude)});
  const auto judged = AskForLines("GeoConvert -m -p 5", input);

  const CoordinateSystem system = OnOwnDatum(CoordinateFormat::Mgrs);
  for (std::size_t i = 0; i < positions.size(); ++i) {
    const std::string& theirs = judged.at(i);
    SCOPED_TRACE(theirs);
    const PositionLines lines = FormatPosition(positions[i], system).value();
    EXPECT_EQ(lines[0], theirs.substr(0, 5));
    EXPECT_NEAR(std::stod(lines[1]), std::stod(theirs.substr(5, 10)) / 1e5, 0.002);
    EXPECT_NEAR(std::stod(lines[1].substr(10)), std::stod(theirs.substr(15)) / 1e5, 0.002);
    ExpectReadsBack(lines, system, positions[i], 0.002 + kRounding);
  }
}

TEST(Mgrs, CoarseTextsAndSquareCornersReadBackUnderEveryLettering) {
  CoordinateSystem system = OnOwnDatum(CoordinateFormat::Usng);
  for (const int letteringClass : {7, 0}) {
    system.datum.letteringClass = letteringClass;
    for (const LatLon position : Lattice(Degrees(-80.4, -179.99), Degrees(84.4, 179.9), 23)) {
      for (system.precision = 1; system.precision <= 4; ++system.precision) {
        ExpectReadsBack(FormatPosition(position, system).value(), system, position,
                        1.5 * std::pow(10, system.precision));
      }
    }
  }
  system = OnOwnDatum(CoordinateFormat::Mgrs);
  for (const char* square : {"32UMV", "32UNA", "32UPB", "31NBA", "56HLH", "18TWL", "33XVH"}) {
    const PositionLines corner{square, "00000.000 00000.000"};
    EXPECT_TRUE(ParseCoordinateEntry(corner, system)) << square;
  }
}

TEST(UserGrids, AgreeWithProjAndReadBack) {
  using enum ProjectionKind;
  const struct {
    UserGridRecord grid;
    const char* definition;
    LatLon southWest, northEast;
  } cases[] = {
      {{.kind = TransverseMercator, .origin = Degrees(-41, 179), .scale = 0.9999},
       "+proj=tmerc +lat_0=-41 +lon_0=179 +k=0.9999",
       Degrees(-45, 177.5),
       Degrees(-37, 180.5)},
      // All of Colombia with its islands
      {{.kind = TransverseMercator, .origin = Degrees(4, -73), .scale = 0.9992},
       "+proj=tmerc +lat_0=4 +lon_0=-73 +k=0.9992",
       Degrees(-4.3, -81.8),
       Degrees(13.4, -66.8)},
      {{.kind = LambertConformalConic, .origin = Degrees(46.5, 3), .first = Degrees(44, 0), .second = Degrees(49, 0)},
       "+proj=lcc +lat_0=46.5 +lon_0=3 +lat_1=44 +lat_2=49",
       Degrees(40, -5),
       Degrees(80, 150)},
      {{.kind = LambertConformalConic,
        .variant = 1,
        .origin = Degrees(-30, 135),
        .first = Degrees(-28, 0),
        .scale = 0.999},
       "+proj=lcc +lat_0=-30 +lon_0=135 +lat_1=-28 +k_0=0.999",
       Degrees(-40, 115),
       Degrees(-10, 155)},
      {{.kind = LambertConformalConic, .origin = Degrees(18, -77), .first = Degrees(18, 0), .second = Degrees(18, 0)},
       "+proj=lcc +lat_0=18 +lon_0=-77 +lat_1=18",
       Degrees(17, -79),
       Degrees(19, -75)},
      {{.kind = Stereographic, .variant = 0, .origin = Degrees(0, -45), .scale = 0.994},
       "+proj=stere +lat_0=90 +lon_0=135 +k=0.994",
       Degrees(60, -170),
       Degrees(90, 170)},
      {{.kind = Stereographic, .variant = 1, .origin = Degrees(0, 20), .scale = 0.994},
       "+proj=stere +lat_0=-90 +lon_0=20 +k=0.994",
       Degrees(-90, -170),
       Degrees(-60, 170)},
      {{.kind = Stereographic, .variant = 2, .origin = Degrees(-71, 70), .scale = 2},
       "+proj=stere +lat_0=-90 +lat_ts=-71 +lon_0=70",
       Degrees(-89, -170),
       Degrees(-60, 170)},
      {{.kind = Stereographic, .variant = 3, .origin = Degrees(52, 5), .scale = 0.9999},
       "+proj=stere +lat_0=52 +lon_0=5 +k=0.9999",
       Degrees(45, -10),
       Degrees(85, 120)},
      {{.kind = Stereographic, .variant = 4, .origin = Degrees(33, 100)},
       "+proj=stere +lat_0=0 +lon_0=100",
       Degrees(-20, 80),
       Degrees(20, 120)},
      {{.kind = ObliqueMercator, .origin = Degrees(4, 115), .scale = 0.99984, .azimuth = ToRadians(53.3)},
       "+proj=omerc +no_uoff +lat_0=4 +lonc=115 +alpha=53.3 +gamma=53.3 +k=0.99984",
       Degrees(0, 109),
       Degrees(8, 120)},
      {{.kind = ObliqueMercator, .origin = Degrees(-57, -133), .azimuth = ToRadians(-80)},
       "+proj=omerc +no_uoff +lat_0=-57 +lonc=-133 +alpha=-80 +gamma=-80",
       Degrees(-62, -160),
       Degrees(-52, -130)},
      {{.kind = Polyconic, .origin = Degrees(-10, -54)},
       "+proj=poly +lat_0=-10 +lon_0=-54",
       Degrees(-30, -70),
       Degrees(10, -35)},
  };
  for (const auto& c : cases) {
    CoordinateSystem system{.format = CoordinateFormat::UserGrid, .userGrid = c.grid};
    system.userGrid.falseEasting = 9000000;
    system.userGrid.falseNorthing = 8000000;
    system.userGrid.metresPerUnit = 0.9144;
    ExpectAgreesWithProj(system, std::string(c.definition) + " +x_0=9000000 +y_0=8000000 +units=yd",
                         Lattice(c.southWest, c.northEast));
  }
}

TEST(UserGrids, ObliqueMercatorThroughTwoPointsAgreesWithProjAndSnyder) {
  CoordinateSystem system{.format = CoordinateFormat::UserGrid,
                          .datum = BuiltInDatums()[1],
                          .userGrid = {.kind = ProjectionKind::ObliqueMercator,
                                       .variant = 1,
                                       .origin = Degrees(40, 0),
                                       .first = Degrees(47.5, -122.3),
                                       .second = Degrees(25.7, -80.2),
                                       .scale = 0.9996,
                                       .falseEasting = 4000000,
                                       .falseNorthing = 500000}};
  // The worked example of "Map Projections: A Working Manual" fixes the origin, which PROJ puts elsewhere in this form.
  const LatLon newYork = Degrees(40.8, -74);
  const PositionLines lines = FormatPosition(newYork, system).value();
  const double easting = std::stod(lines[0].substr(1));
  const double northing = std::stod(lines[1].substr(1));
  EXPECT_NEAR(easting, 963436.1, 0.1);
  EXPECT_NEAR(northing, 4369142.8, 0.1);

  const std::string line = "+proj=omerc +lat_0=40 +lat_1=47.5 +lon_1=-122.3 +lat_2=25.7 +lon_2=-80.2 +k=0.9996";
  const auto judged = ProjectWithProj(line, system.datum.ellipsoid, {newYork}).at(0);
  ExpectAgreesWithProj(system, line + Format(" +x_0=%f +y_0=%f", easting - judged.at(0), northing - judged.at(1)),
                       Lattice(Degrees(28, -120), Degrees(46, -82)));
}

TEST(UserGrids, ScaledPolyconicReadsBack) {
  const CoordinateSystem system{
      .format = CoordinateFormat::UserGrid,
      .userGrid = {.kind = ProjectionKind::Polyconic, .origin = Degrees(30, 0), .scale = 0.9}};
  ExpectReadsBack(FormatPosition(Degrees(40, 5), system).value(), system, Degrees(40, 5), 0.001);
}

TEST(UserGrids, DegenerateConstantsGiveNoPosition) {
  const UserGridRecord grids[] = {
      {.kind = ProjectionKind::LambertConformalConic, .first = Degrees(30, 0), .second = Degrees(-30, 0)},
      {.kind = ProjectionKind::LambertConformalConic, .variant = 1},
      {.kind = ProjectionKind::ObliqueMercator, .variant = 1},
      {.kind = ProjectionKind::Stereographic, .variant = 9},
      {.metresPerUnit = 0},
  };
  for (const UserGridRecord& grid : grids) {
    const CoordinateSystem system{.format = CoordinateFormat::UserGrid, .userGrid = grid};
    EXPECT_EQ(FormatPosition(Degrees(10, 10), system), (PositionLines{"Invalid", "User Grid"}));
    EXPECT_EQ(BuildCoordinateEntry(Degrees(10, 10), system).value().lines[1].text, "N00000000.000");
    EXPECT_FALSE(ParseCoordinateEntry({"E00001000.000", "N00001000.000"}, system));
  }
  EXPECT_FALSE(ParseCoordinateEntry({"E0", "N15000000.000"}, {.format = CoordinateFormat::UserGrid}));
}

}  // namespace
}  // namespace plotvista::test
