#include "core/store/settings.h"
#include "mapstore/config/poi_category_list.h"
#include "tests/mapstore/config/map_set_fixture.h"
#include "tools/mkmap/encode/name_db_encoder.h"

namespace plotvista {
namespace {

using testing::ElementsAre;

class SearchConfig : public test::MapSetTest {
 protected:
  void AddNames(const std::string& database, const mkmap::NameTable& table) {
    const auto encoded = mkmap::EncodeNameDb(database, {&table, 1});
    members_.insert(members_.end(), encoded->begin(), encoded->end());
  }

  static std::vector<std::string> GroupNames(const MapSet& set) {
    std::vector<std::string> names;
    for (const SearchGroup& group : set.searchGroups) names.push_back(group.name);
    return names;
  }
};

TEST_F(SearchConfig, ReadsGroupsAndMakesTheMissingOnes) {
  AddMain("LLLP", R"([POI]
POI_CONFIG=poi.ini
[GROUPS]
NUMBER=2
0=Roads 2 2 ( 7 ) 0
0_ADD_FLDS=3 ZIP CITY ZIP
0_PREFIXES=2 N S
0_TYPES=# types.txt
1=Empty 0
1_PREFIXES=1 N
1_SUFFIXES=3 only two)");
  AddMap("poi.ini", "I", "");
  members_.push_back(test::TextMember("types.txt", "2\r\nSt\r\nAve\r\n"));
  const MapSet set = Load();
  EXPECT_THAT(GroupNames(set), ElementsAre("Roads", "Empty", "POI_BASE", "L1", "L3"));
  const SearchGroup& roads = set.searchGroups[0];
  EXPECT_EQ(roads.members[0].type, 7);
  EXPECT_EQ(roads.TableForType(0), 102);
  EXPECT_EQ(roads.LayerForType(1), 0U);
  EXPECT_FALSE(roads.LayerForType(2));
  EXPECT_THAT(roads.extraFields.Items(), ElementsAre("ZIP", "CITY"));
  EXPECT_THAT(roads.words.types, ElementsAre("St", "Ave"));
  EXPECT_THAT(set.searchGroups[1].words.prefixes, ElementsAre());
  EXPECT_EQ(set.layers[2].searchGroup, 0);
  EXPECT_EQ(set.layers[3].searchGroup, 4);
  EXPECT_TRUE(set.poiIcons.empty()) << "no names, so no table of points of interest";
}

TEST_F(SearchConfig, StopsAtABadGroup) {
  for (const std::string bad : {"1 0", "2 1 1", "1 3", "1 -1", "2 1", "-1"}) {
    Restart();
    AddMain("LLL", "[GROUPS]\nNUMBER=2\n0=Good 1 0\n1=Bad " + bad);
    const MapSet set = Load();
    EXPECT_THAT(GroupNames(set), ElementsAre("Good")) << bad;
    EXPECT_EQ(set.layers[1].searchGroup, -1);
  }
}

TEST_F(SearchConfig, JoinsTheDatabasesOfAllMaps) {
  AddMain("P", "DB_NAME=A\n[POI]\nPOI_CONFIG=p0.ini\n[TABLES]\nZIP_TABLE=3 1 4 5\n[SIMPLE_ADDRESS_INFO]\nINFO=1 6 7");
  AddMap("p0.ini", "I", "");
  AddMap("bare.ini", "L", "[MAP_INFO]\nIS_ADD=1");
  AddMap("town.ini", "L", "DB_NAME=B\n[POI]\nPOI_CONFIG=p1.ini\n[MAP_INFO]\nIS_ADD=1");
  AddMap("p1.ini", "I", "POI_CAT2ICON=6 5 HOTEL 5 FUEL -1 BAR 300 BAR 6 NONSENSE 7");
  ListMaps("2 bare.ini town.ini");
  AddNames("A", {{{"Paris"}}, {{"Zoos", {{"Zoo"}}}, {"Fuel", {{"Gas"}}}}});
  AddNames("B", {{{"High Street"}}, {{"Zoos", {{"Zoo"}}}}});
  MapSet set = Load();
  EXPECT_EQ(set.search.TableForLayer(0)->ReadName(1), "Paris");
  EXPECT_EQ(set.search.TableForLayer(2), nullptr);
  EXPECT_EQ(set.search.ReadTextFeatureObject(3, 1).value().name, "High Street");
  set.layers[3].enabled = false;
  set.search.RefreshEnabledCodes(set.layers);
  EXPECT_FALSE(set.search.ReadTextFeatureObject(3, 1));
  EXPECT_THAT(set.search.Databases()[0].zipTable.fields, ElementsAre(std::pair(4, 5)));
  EXPECT_THAT(set.search.Databases()[0].addressInfo.triples, ElementsAre(std::array{6, 7, -1}));

  ASSERT_EQ(set.layers[4].current.style, 1);
  EXPECT_THAT(std::span(set.poiIcons.at(1)).subspan(4, 4), ElementsAre(std::nullopt, 17, 0, kEmptySymbol));

  PoiCategoryList categories(set.search);
  ASSERT_EQ(categories.Count(), 2U);
  EXPECT_EQ(categories.Name(1), "Zoos");
  WriteSettings(setting::PoiVisibility(1), false);
  categories.ApplyVisibility();
  EXPECT_FALSE(set.search.TableForLayer(1)->IsPoiShown(1, 1) || set.search.TableForLayer(4)->IsPoiShown(1, 1));
  EXPECT_TRUE(set.search.TableForLayer(1)->IsPoiShown(2, 1));
}

TEST_F(SearchConfig, DecodesAndHidesFieldsUnlessADefinitionIsBad) {
  const std::pair<std::string, bool> cases[] = {{"!STATE_IND_FLD! 1 0 3", true},
                                                {"!OTHER! 1 0 3", false},
                                                {"!STATE_IND_FLD! 2 0 3 1 3", false},
                                                {"!STATE_IND_FLD! 2 0 3 0 6", false}};
  for (const auto& [line, good] : cases) {
    Restart();
    AddMain("P",
            "DB_NAME=A\n[GROUPS]\nABB_NUM=12 10\nABB_LIST=ON \"\" QC NB\n[UNVISIBLE_FIELDS]\nFIELDS=1 0 2\n"
            "[FLDS_INTERPRETATORS]\nNUMBER=2\n0=ignored\n1= " +
                line);
    AddNames("A", {{{"Ottawa"}}});
    const FieldDecoderTable decoders = Load().fieldDecoders;
    EXPECT_EQ(decoders.DecodeValue(0, 3, "12"), good ? "QC" : "12") << line;
    EXPECT_EQ(decoders.DecodeValue(0, 3, "13"), good ? "" : "13");
    EXPECT_EQ(decoders.IsVisible(0, 2), !good);
  }
}

TEST(StateNameTable, KnowsTheFederalCodes) {
  for (const auto& [code, name] : {std::pair{0, ""}, {6, "CA"}, {43, ""}, {48, "TX"}, {72, "PR"}, {74, "UM"}}) {
    EXPECT_EQ(StateNameTable().NameOf(code), name);
  }
}

}  // namespace
}  // namespace plotvista
