#include <gmock/gmock.h>
#include <gtest/gtest.h>

#include <sstream>

#include "base/code_page.h"
#include "base/text.h"
#include "core/geodesy/ellipsoid.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "surveydata/antenna.h"
#include "surveydata/control_points.h"
#include "surveydata/local_offset.h"
#include "surveydata/present_site.h"
#include "surveydata/site_descriptions.h"
#include "surveydata/site_id.h"
#include "tests/support/core/test_core.h"
#include "tests/support/shell_command.h"
#include "tests/support/storage/bad_sectors.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

using test::Degrees;
using testing::ElementsAre;

struct SurveyData : testing::Test, test::TestCore {};

TEST(SiteId, IsNormalisedToFourCharacters) {
  const std::pair<const char*, const char*> cases[] = {
      {"", "0000"}, {"12", "0012"}, {"ab", "AB00"}, {"1a", "1A00"}, {"a-?", "A0?0"}, {"stone", "STON"}, {" 1", "0100"}};
  for (const auto& [text, id] : cases) EXPECT_EQ(NormalizeSiteId(text), id) << text;
}

TEST(SiteId, AdvancesLikeAnOdometer) {
  const std::tuple<const char*, int, const char*> cases[] = {
      {"0001", 1, "0002"}, {"0099", 1, "0100"}, {"A999", 1, "B000"}, {"BASE", 1, "BASF"},
      {"P-19", 1, "P-20"}, {"9999", 1, "0000"}, {"????", 1, "????"}, {"0095", 120, "0215"}};
  for (const auto& [name, steps, next] : cases) EXPECT_EQ(AdvanceSurveyPointName(name, steps), next) << name;
}

TEST_F(SurveyData, ReducesTheTapedHeightToThePhaseCentre) {
  ASSERT_EQ(FindAntennaType(), &AntennaTypes().front()) << "the factory settings describe the unit's own antenna";
  SelectAntenna({.radius = 0.1, .phaseCenterOffset = 0.05, .shmpOffset = 0.02});
  EXPECT_EQ(FindAntennaType(), nullptr);

  using enum AntennaHeightType;
  const std::tuple<bool, AntennaHeightType, double, double> cases[] = {
      {true, Slant, 1.5, 1.5267}, {true, Slant, 0.05, 0.1},     {true, Slant, 0, 0.05}, {true, Vertical, 1.5, 1.55},
      {true, Vertical, 0, 0.05},  {false, Vertical, 1.5, 1.55}, {false, Vertical, 0, 0}};
  for (const auto& [external, type, taped, vertical] : cases) {
    SetExternalAntennaConnected(external);
    WriteSettings(setting::AntennaHeightType, type);
    WriteSettings(setting::AntennaHeight, taped);
    EXPECT_NEAR(ComputeAntennaVerticalHeight(), vertical, 1e-4) << taped;
  }
}

TEST_F(SurveyData, LocalOffsetsAgreeWithGeographicLib) {
  std::istringstream judged(
      test::RunCommand({"CartConvert", "-l", "-33.9", "151.2", "100"}, "-33.901 151.203 130\n").output);
  LocalOffset expected;
  ASSERT_TRUE(judged >> expected.east >> expected.north >> expected.up);

  const LatLon here = Degrees(-33.9, 151.2);
  const LatLon there = Degrees(-33.901, 151.203);
  const LocalOffset offset = EcefDeltaToLocal(GeodeticToEcef({there, 130}) - GeodeticToEcef({here, 100}), here);
  EXPECT_NEAR(offset.east, expected.east, 1e-5);
  EXPECT_NEAR(offset.north, expected.north, 1e-5);
  EXPECT_NEAR(offset.up, expected.up, 1e-5);

  test::DeliverFix(here);
  EXPECT_FALSE(ComputeStakeoutDistance());
  ASSERT_TRUE(GoToWaypoint(test::AddTestWaypoint("PEG", there)));
  EXPECT_NEAR(ComputeStakeoutDistance().value_or(0), std::hypot(expected.east, expected.north), 0.002);
}

TEST_F(SurveyData, ControlPointsComeBackAndSurviveAFullTableOrVolume) {
  ASSERT_TRUE(StoreControlPoint({"0001", "gate\tpost", std::nullopt}));
  ASSERT_TRUE(StoreControlPoint({"BM7", "", std::nullopt}));
  ASSERT_TRUE(StoreControlPoint({"BM7", "", GeodeticPosition{Degrees(43.123456789, -7.5), 61.25f}}));
  EXPECT_EQ(test::ReadText(PathOf("ctrlpnt.dat")),
            "0001\tgate post\r\nBM7\t\t43.1234567890\t-7.5000000000\t61.2500\r\n");
  EXPECT_NEAR(GetControlPoint("bm7").value().mark.value().latLon.latitude, Degrees(43.123456789, 0).latitude, 1e-12);

  for (int i = 2; i < 100; ++i) ASSERT_TRUE(StoreControlPoint({Format("P%d", i).c_str(), "", std::nullopt}));
  const std::vector<ControlPointRecord> points = GetControlPoints();
  EXPECT_FALSE(StoreControlPoint({"MORE", "", std::nullopt}));
  FillVolume(Volume::Internal);
  EXPECT_EQ(StoreControlPoint({"BM7", "a longer line than before", points[1].mark}).Error().message,
            "Control Points:$" + std::string(Text(TextId::WriteErrorNoSpace)));
  EXPECT_EQ(GetControlPoints(), points);
}

TEST_F(SurveyData, ReadsAControlPointFileFromTheOffice) {
  test::WriteText(PathOf("CTRLPNT.DAT"), "A1\n\n\tno ID\nB2\tno such place\t95\t0\t0\nC3\t\t1\t2\t3\r\n\x1A\x1A");
  const std::vector<ControlPointRecord> points = GetControlPoints();
  EXPECT_THAT(points, ElementsAre(ControlPointRecord{"A1", "", std::nullopt},
                                  ControlPointRecord{"B2", "no such place", std::nullopt},
                                  ControlPointRecord{"C3", "", GeodeticPosition{Degrees(1, 2), 3}}));
}

TEST_F(SurveyData, AChangeCostsNoOtherControlPointOfTheOffice) {
  std::string office =
      "PLAN\tknown in plan only\t43.737\t7.422\r\n"
      "BOLT\tby the church, north side of its tower\t43.735\t7.42\t60\t0.015\tnew in 2019\r\n"
      "BM3\tdecimal commas\t43,735\t7,42\t60,1\r\n"
      "STN101\r\nSTN102\r\n";
  for (int i = 0; i < 130; ++i) office += Format("P%d\r\n", i);
  test::WriteText(PathOf("ctrlpnt.dat"), office);
  EXPECT_FALSE(GetControlPoint("STN10")) << "neither is it";
  ASSERT_TRUE(StoreControlPoint({"P7", "gate post", std::nullopt}));
  EXPECT_EQ(test::ReadText(PathOf("ctrlpnt.dat")), office.replace(office.find("P7\r"), 2, "P7\tgate post"));
  ASSERT_TRUE(StoreControlPoint({"BOLT", "gone", GetControlPoint("BOLT").value().mark}));
  ASSERT_TRUE(DeleteControlPoint("BM3"));
  EXPECT_THAT(test::ReadText(PathOf("ctrlpnt.dat")),
              testing::HasSubstr("7.422\r\nBOLT\tgone\t43.735\t7.42\t60\t0.015\tnew in 2019\r\nSTN101\r\n"));
  EXPECT_FALSE(StoreControlPoint({"MORE", "", std::nullopt}));
}

TEST_F(SurveyData, NothingIsLostWhenAListCannotBeReadForAMoment) {
  const std::string points = "PIL1\tPillar\t43.735\t7.42\t58\r\nBM7\tPeg\r\n", descriptions = "Kerb\r\nMill\r\n";
  test::WriteText(PathOf("ctrlpnt.dat"), points);
  test::WriteText(PathOf("sitedesc.dat"), descriptions);
  const std::function<Result<void>()> changes[] = {
      [] {
        return StoreControlPoint({"NEW", "", std::nullopt});
      },
      [] { return DeleteControlPoint("BM7"); },
      [] {
        return AddControlPoint({"PIL1", "", GeodeticPosition{Degrees(43, 7), 0}});
      },
      [] { return AddSiteDescription("Gate"); }};
  for (const auto& change : changes) {
    test::BadSectors broken("");
    broken.EndAfter(1);
    EXPECT_THAT(change().Error().message, testing::HasSubstr(".dat"));
    EXPECT_EQ(test::ReadText(PathOf("ctrlpnt.dat")), points);
    EXPECT_EQ(test::ReadText(PathOf("sitedesc.dat")), descriptions);
  }
}

TEST_F(SurveyData, KeepsTheLastHundredSiteDescriptionsOnce) {
  for (const char* const text : {"kerb", "", "kerb", "\"kerb\"", "a description that is too long"}) {
    ASSERT_TRUE(AddSiteDescription(text));
  }
  EXPECT_THAT(GetSiteDescriptions(), ElementsAre("kerb", "a description that is"));

  std::string full;
  for (int i = 0; i < 100; ++i) full += std::to_string(i) + '\n';
  test::WriteText(PathOf("sitedesc.dat"), full);
  ASSERT_TRUE(AddSiteDescription("new"));
  EXPECT_EQ(GetSiteDescriptions().front(), "1");
  EXPECT_EQ(GetSiteDescriptions().back(), "new");
  ASSERT_TRUE(ClearSiteDescriptions());
  EXPECT_THAT(GetSiteDescriptions(), ElementsAre());
}

/// Windows-1252 lacks the "ł", so the unit has such a text in UTF-8.
TEST_F(SurveyData, ALongDescriptionOfTheOfficeIsCutBetweenLetters) {
  const std::tuple<const char*, const char*, const char*> cases[] = {
      {"stary młyn przy wieży", "stary młyn przy wie", "stary młyn przy wie"},
      {"Café Zum Löwen am Głaz", "Caf\xE9 Zum L\xF6wen am G", "Café Zum Löwen am G"}};
  for (const auto& [office, unit, inFile] : cases) {
    test::WriteText(PathOf("ctrlpnt.dat"), Format("PIL1\t%s\r\n", office));
    test::WriteText(PathOf("sitedesc.dat"), Format("%s\r\n", office));
    EXPECT_EQ(GetControlPoint("PIL1")->description, unit);
    EXPECT_THAT(GetSiteDescriptions(), ElementsAre(unit));
    EXPECT_TRUE(StoreControlPoint({"NEW", GetSiteDescriptions().front().c_str(), std::nullopt}));
    EXPECT_THAT(test::ReadText(PathOf("ctrlpnt.dat")), testing::HasSubstr(Format("%s\r\nNEW\t%s\r\n", office, inFile)));
  }
}

TEST_F(SurveyData, KeepsSitesInARegistryThatIsAllInUtf8) {
  const std::string before = "# Jörg's cable\n[Software\\Korvane\\SurveySites]\n";
  test::WriteText(Root() / "registry.ini", before + "Next = 0007 M\xFChle\n");  // As earlier versions wrote it.
  EXPECT_EQ(ReadKeptSite(kNextSite)->description, "M\xFChle");
  for (const char* const description : {"Caf\xE9", "Główna", "Gro\xDF\x96Ost"}) {
    KeepSite(kTypedSite, {"0008", description});
    EXPECT_EQ(ReadKeptSite(kTypedSite)->description, description);
    EXPECT_TRUE(IsUtf8(test::ReadText(Root() / "registry.ini")));
  }
  KeepSite(kTypedSite, {"0008", "Caf\xE9"});
  EXPECT_EQ(test::ReadText(Root() / "registry.ini"), before + "Next = 0007 Mühle\nTyped = 0008 Café\n");
}

}  // namespace
}  // namespace plotvista
