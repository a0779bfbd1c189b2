#include <gmock/gmock.h>

#include <set>

#include "tests/support/shell_command.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/mkmap/import/geojson.h"
#include "tools/mkmap/import/layer_table.h"

namespace plotvista::mkmap {
namespace {

using testing::HasSubstr;

std::string WithSecondFeature(const std::string& geometry) {
  return R"({"features":[{"type":"Feature","geometry":null,"properties":null},
             {"type":"Feature","properties":{"name":"Elm Road","highway":"road"},"geometry":)" +
         geometry + "}]}";
}

std::string Road(const std::string& name) {
  return R"({"features":[{"type":"Feature","properties":{"highway":"road","name":")" + name +
         R"("},"geometry":{"type":"LineString","coordinates":[[1,2],[1,3]]}}]})";
}

test::CommandResult MakeMap(const test::TempFolder& folder, const std::string& geoJson,
                            const std::string& output = "out.imi", const std::string& option = "--name=Town") {
  test::WriteText(folder / "in.geojson", geoJson);
  return test::RunCommand({test::BuildPath("bin/plotvista-mkmap"), folder / "in.geojson", "--layers",
                           test::SourcePath("data/maps/detail_layers.txt"), option, "-o", folder / output});
}

TEST(MkmapProgram, NamesWhatIsWrongAndLeavesTheOldMap) {
  const std::pair<std::string, const char*> cases[] = {
      {WithSecondFeature(R"({"type":"LineString","coordinates":[[1,2],[500000,3]]})"), "feature 2 (Elm Road): 500000"},
      {WithSecondFeature(R"({"type":"LineString","coordinates":[[1,2],["x",3]]})"), "feature 2 (Elm Road): a position"},
      {WithSecondFeature(R"({"type":"MultiLineString","coordinates":[[[1,2]]]})"), "fewer than two"},
      {WithSecondFeature(R"({"type":"Polygon","coordinates":[[[0,0],[1,0],[1,1],[0,1]]]})"), "not closed"},
      {WithSecondFeature(R"({"type":"MultiPoint"})"), "no list of coordinates"},
      {WithSecondFeature(R"({"type":"Circle"})"), "no known type"},
      {WithSecondFeature(R"({"type":"Point","coordinates":[1,2]})"), "no feature has the tags"},
      {WithSecondFeature(R"({"type":"LineString","coordinates":[]})"), "no feature has the tags"},
      {WithSecondFeature(R"({"type":"MultiLineString","coordinates":[[]]})"), "no feature has the tags"},
      {R"({"features":[7]})", "in.geojson: feature 1"},
      {R"({"features":[7],"crs":{"type":"name","properties":{"name":"EPSG:4267"}}})",
       "in.geojson: its coordinates are"},
      {"[]", "FeatureCollection"},
      {"{\n\"features\":[", "line 2"},
      {"{\"features\":[],\n\"name\":\"Caf\xE9\"}", "line 2, column 13: the text is not in UTF-8"},
  };
  test::TempFolder folder;
  test::WriteText(folder / "out.imi", "old");
  for (const auto& [geoJson, message] : cases) {
    const test::CommandResult result = MakeMap(folder, geoJson);
    EXPECT_EQ(result.exitCode, 1) << message;
    EXPECT_THAT(result.errors, HasSubstr(message));
    EXPECT_EQ(test::ReadText(folder / "out.imi"), "old");
  }
  EXPECT_EQ(MakeMap(folder, WithSecondFeature(R"({"type":"LineString","coordinates":[[1,2],[1,3]]})")).exitCode, 0);
  EXPECT_THAT(test::ReadText(folder / "out.imi"), HasSubstr("BND_BOX=1.00000 1.00000 -3.00000 -2.00000"));
}

TEST(MkmapProgram, WarnsOfANameThatTheUnitWouldNotList) {
  test::TempFolder folder;
  const std::string source = WithSecondFeature(R"({"type":"LineString","coordinates":[[1,2],[1,3]]})");
  for (const auto& [name, warned] : {std::pair{"ninechars.imi", false}, {"tenletters.imi", true}}) {
    const test::CommandResult result = MakeMap(folder, source, name);
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_EQ(result.errors.find("at most 13") != std::string::npos, warned) << name;
  }
}

TEST(MkmapProgram, WritesOnlyFilesThatTheUnitTakesForMaps) {
  const struct {
    const char *output, *option, *error;
  } cases[] = {{"TOWN.IMI", "--name=Town", ""},
               {"town.vxb", "--base", ""},
               {"other.imi", "--base", "other.imi: the name of a base map ends with .vxb"},
               {"other.vxb", "--name=Town", "the name of a detail map ends with .imi"},
               {"other", "--name=Town", "the name of a detail map ends with .imi"},
               {"in.geojson", "--name=Town", "the name of a detail map ends with .imi"}};
  test::TempFolder folder;
  const std::string source = WithSecondFeature(R"({"type":"LineString","coordinates":[[1,2],[1,3]]})");
  for (const auto& c : cases) {
    const test::CommandResult result = MakeMap(folder, source, c.output, c.option);
    EXPECT_EQ(result.exitCode, *c.error ? 1 : 0) << c.output;
    EXPECT_THAT(result.errors, HasSubstr(c.error));
  }
  EXPECT_TRUE(test::ReadText(folder / "in.geojson") == source);
}

TEST(MkmapProgram, WarnsOfLettersThatTheUnitDoesNotHave) {
  test::TempFolder folder;
  for (const auto& [name, warned] : {std::pair{"Žižkova", false}, {"Łąkowa", true}}) {
    const test::CommandResult result = MakeMap(folder, Road(name));
    EXPECT_EQ(result.exitCode, 0);
    EXPECT_EQ(result.errors.find("1 of the names") != std::string::npos, warned) << result.errors;
  }
}

TEST(MkmapProgram, ReadsGeoJsonAsWindowsSavesIt) {
  std::string utf16 = "\xFF\xFE";
  for (const char c : Road("Caf\xE9")) utf16.append({c, '\0'});
  test::TempFolder folder;
  std::set<std::string> maps;
  for (const std::string& text : {Road("Café"), "\uFEFF" + Road("Café"), utf16}) {
    EXPECT_EQ(MakeMap(folder, text).exitCode, 0);
    maps.insert(test::ReadText(folder / "out.imi"));
  }
  EXPECT_EQ(maps.size(), 1u);
}

TEST(MkmapProgram, ReadsPipes) {
  constexpr const char* kScripts[] = {
      // The first byte comes alone where Python writes without a buffer.
      R"({ head -c 1 "$1"; sleep 0.2; tail -c +2 "$1"; } | "$0" /dev/stdin --layers "$2" -o "$3")",
      R"(cat "$2" | "$0" "$1" --layers /dev/stdin -o "$3")",
  };
  const test::TempFolder folder;
  test::WriteText(folder / "in.geojson", Road("Elm Road"));
  for (const char* const script : kScripts) {
    const test::CommandResult result =
        test::RunCommand({"sh", "-c", script, test::BuildPath("bin/plotvista-mkmap"), folder / "in.geojson",
                          test::SourcePath("data/maps/detail_layers.txt"), folder / "out.imi"});
    EXPECT_EQ(result.exitCode, 0) << result.errors;
  }
}

/// As GIS programs, map servers and databases write it.
TEST(GeoJson, IsReadInWgs84OrWithinTwoMetresOfIt) {
  const auto named = [](const std::string& name) {
    return R"({"type":"name","properties":{"name":")" + name + R"("}})";
  };
  const auto link = [](const std::string& href) {
    return R"({"type":"link","properties":{"href":")" + href + R"(","type":"proj4"}})";
  };
  const std::pair<std::string, bool> cases[] = {
      {"null", true},
      {named("urn:ogc:def:crs:OGC:1.3:CRS84"), true},
      {named("http://www.opengis.net/def/crs/OGC/1.3/CRS84"), true},
      {named("EPSG:4326"), true},
      {named("urn:ogc:def:crs:EPSG::4326"), true},
      {named("urn:ogc:def:crs:EPSG:6.9:4326"), true},
      {named("http://www.opengis.net/gml/srs/epsg.xml#4326"), true},
      {named("EPSG:4979"), true},
      {named("WGS 84"), true},
      {R"("EPSG:4326")", true},
      {R"({"type":"EPSG","properties":{"code":4326}})", true},
      {named("GCS_WGS_1984"), true},
      {link("http://spatialreference.org/ref/epsg/4326/"), true},
      {link("https://spatialreference.org/ref/epsg/4326/proj4/"), true},
      {link("https://epsg.io/4326.wkt"), true},
      {named("urn:ogc:def:crs:EPSG::4258"), true},
      {named("http://www.opengis.net/def/crs/EPSG/0/4258"), true},
      {named("ETRS89"), true},
      {named("urn:ogc:def:crs:EPSG:9.2:4269"), true},
      {named("urn:ogc:def:crs:OGC:1.3:CRS83"), true},
      {named("EPSG:4283"), true},
      {named("EPSG:7844"), true},
      {named("urn:ogc:def:crs:EPSG::4171"), true},
      {named("urn:ogc:def:crs:EPSG::4490"), true},
      {named("EPSG:4955"), true},
      {named("urn:ogc:def:crs:OGC:2:84"), true},
      {named("SIRGAS 2000"), true},
      {named("GCS_NZGD_2000"), true},
      {named("GCS_GDA2020"), true},
      {named("NAD83(CSRS)"), true},
      {named("WGS_1984"), true},
      {named("urn:ogc:def:crs:EPSG::4267"), false},
      {named("EPSG:4314"), false},
      {named("EPSG:4756"), false},
      {named("EPSG:4610"), false},
      {named("ED50"), false},
      {named("Site grid"), false},
      {named("EPSG:3857"), false},
      {named("WGS 84 / UTM zone 33N"), false},
      {R"("EPSG:4267")", false},
      {R"({"type":"EPSG","properties":{"code":"4267"}})", false},
      {link("http://spatialreference.org/ref/epsg/4267/"), false},
      {link("https://epsg.io/25832.proj4"), false},
      {named("WGS84/UTM zone 33N"), false},
      {named("ETRS89 / UTM zone 32N"), false},
  };
  for (const auto& [crs, isWgs84] : cases) {
    const std::string member = R"("crs":)" + crs + ",";
    const std::string point = R"("type":"Point","coordinates":[1,2]}}]})";
    const std::string start = R"("features":[{"type":"Feature",)";
    for (const std::string& text :
         {"{" + member + start + R"("geometry":{)" + point, "{" + start + member + R"("geometry":{)" + point,
          "{" + start + R"("geometry":{)" + member + point}) {
      std::istringstream file(text);
      EXPECT_EQ(static_cast<bool>(ReadGeoJson(file, [](const SourceFeature&) {})), isWgs84) << text;
    }
  }
}

TEST(LayerTable, NamesTheLineThatIsWrong) {
  const std::pair<std::string, const char*> cases[] = {
      {"lines | L | G | PINK | DOT_LINE | 1-5 | - | a=b", "line 3: \"PINK\" is no colour"},
      {"lines | L | H | RED | DOT_LINE | 1-5 | - | a=b", "defines H"},
      {"lines | L | G | RED | DOT_LINE | 1-18 | - | a=b", "\"1-18\""},
      {"lines | L | G | RED | DOT_LINE | 1-5 | - | a=b or", "\"or\""},
      {"lines | L | G | RED | DOT_LINE | 1-5 | -", "missing"},
      {"group | G | plain", "taken"},
      {"pois | P | 1-5\ncategory | C | HOTLE", "line 4: \"HOTLE\" is no symbol"},
      {"pois | P | 1-5\ngroup | H | plain", "must come last"},
      {"kind | K | a=b", "must follow"},
      {"", "no layer"},
  };
  for (const auto& [lines, message] : cases) {
    EXPECT_THAT(ParseLayerTable("# comment\ngroup | G | plain\n" + lines).Error().message, HasSubstr(message));
  }
}

TEST(TagFilter, NeedsAllConditionsOfOneAlternative) {
  const Result<TagFilter> filter = TagFilter::Parse("place=city,town population>=100 or capital=*");
  EXPECT_TRUE(filter->Matches({{"place", "farm;town"}, {"population", "100"}}));
  EXPECT_TRUE(filter->Matches({{"capital", "4"}}));
  EXPECT_FALSE(filter->Matches({{"place", "city"}, {"population", "many"}}));
  EXPECT_FALSE(filter->Matches({{"place", "village"}, {"population", "200"}}));
}

}  // namespace
}  // namespace plotvista::mkmap
