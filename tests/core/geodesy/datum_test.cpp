#include "core/geodesy/datum.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "tests/support/geodesy/judges.h"

namespace plotvista::test {
namespace {

const DatumRecord& DatumNamed(std::string_view name) {
  return *std::ranges::find(BuiltInDatums(), name, [](const DatumRecord& datum) { return Trim(datum.name); });
}

std::string ShiftPipeline(const DatumRecord& d) {
  return "+proj=pipeline +step +proj=cart +ellps=WGS84 +step +proj=helmert +exact +convention=coordinate_frame " +
         Format("+x=%f +y=%f +z=%f +rx=%f +ry=%f +rz=%f +s=%f", d.dX, d.dY, d.dZ, d.rX, d.rY, d.rZ, d.scalePpm) +
         " +step +inv +proj=cart " + ProjEllipsoid(d.ellipsoid);
}

TEST(Datums, AllAgreeWithProjBothWays) {
  const Rows wgs84 = {
      {10, 50, 0, 0}, {-122.3, 37.8, 1500, 0}, {179.9999, -44, -50, 0}, {77, 0, 4000, 0}, {-60, 89, 0, 0}};
  const auto position = [](const std::vector<double>& row) {
    return GeodeticPosition{Degrees(row.at(1), row.at(0)), static_cast<float>(row.at(2))};
  };
  const auto expectSame = [](const GeodeticPosition& a, const GeodeticPosition& b) {
    EXPECT_LT(MetresApart(a.latLon, b.latLon), 0.001);
    EXPECT_NEAR(a.height, b.height, 0.001);
  };
  for (const DatumRecord& datum : BuiltInDatums()) {
    SCOPED_TRACE(datum.name.View());
    const Rows shifted = AskForNumbers("cct -d 11 " + ShiftPipeline(datum), wgs84);
    for (std::size_t i = 0; i < wgs84.size(); ++i) {
      expectSame(ConvertFromWgs84(position(wgs84[i]), datum), position(shifted.at(i)));
      expectSame(ConvertToWgs84(position(shifted.at(i)), datum), position(wgs84[i]));
    }
  }
}

// The test above would not notice a wrong sign in the table itself.
TEST(Datums, AgreeWithTheEpsgTransformations) {
  const struct {
    const char* name;
    int epsgCode;
    double latitude, longitude, metres;
  } cases[] = {
      {"AUS84", 4203, -27, 135, 1}, {"GERMA", 4314, 51, 9.5, 1}, {"KKJ", 4123, 62, 25, 1},   {"RT90", 4124, 60, 15, 1},
      {"SWISS", 4149, 47, 8, 1},    {"FRENC", 4275, 47, 2, 1},   {"GRB36", 4277, 53, -2, 5}, {"IRELA", 4299, 53, -8, 5},
      {"TOKYO", 4301, 36, 138, 5},  {"NAD27", 4267, 39, -98, 5},
  };
  for (const auto& c : cases) {
    const auto judged =
        AskForNumbers(Format("cs2cs -f %%.9f EPSG:4326 EPSG:%d", c.epsgCode), {{c.latitude, c.longitude}}).at(0);
    const LatLon ours = ConvertFromWgs84({Degrees(c.latitude, c.longitude)}, DatumNamed(c.name)).latLon;
    EXPECT_LT(MetresApart(ours, Degrees(judged.at(0), judged.at(1))), c.metres) << c.name;
  }
}

TEST(Datums, Wgs84ChangesNothing) {
  const GeodeticPosition position{{0.8123456789, -2.123456789}, 123.456f};
  EXPECT_EQ(ConvertFromWgs84(position, BuiltInDatums()[kWgs84DatumIndex]), position);
  EXPECT_EQ(ConvertToWgs84(position, BuiltInDatums()[kWgs84DatumIndex]), position);
}

TEST(Ecef, BothInversesHoldFromPoleToPole) {
  for (const LatLon latLon : Lattice(Degrees(-90, -170), Degrees(90, 180), 7)) {
    const Ecef point = GeodeticToEcef({latLon, 812.5f});
    for (const GeodeticPosition& back : {EcefToGeodetic(point), EcefToGeodeticWgs84(point)}) {
      EXPECT_LT(MetresApart(back.latLon, latLon), 1e-4);
      EXPECT_NEAR(back.height, 812.5, 1e-4);
    }
  }
  EXPECT_NEAR(EcefToGeodetic({0, 0, -6356762.3142}).height, 10, 1e-3);
  EXPECT_TRUE(std::isfinite(EcefToGeodeticWgs84({}).latLon.latitude));
}

}  // namespace
}  // namespace plotvista::test
