#include "tests/mapstore/config/map_set_fixture.h"

namespace plotvista {
namespace {

using test::MapSetTest;
using testing::ElementsAre;
using testing::HasSubstr;

const std::string kRegion = "\n[MAP_INFO]\nBND_BOX=10 20 -45 -46\n";

TEST_F(MapSetTest, LoadsTheSmallestBaseMap) {
  members_ = test::SmallestBaseMap();
  MapSet set = Load();
  const LayerRecord& layer = set.layers.at(0);
  EXPECT_EQ(layer.name, "Borders");
  EXPECT_EQ(layer.kind, GeometryKind::Line);
  EXPECT_EQ(layer.current, (DrawStyle{19, 3}));
  EXPECT_EQ(layer.levels[4].lineLabels, (LevelRange{1, 17}));
  EXPECT_EQ(set.maps.at(0).name, "BASE_MAP");
  EXPECT_EQ(set.view.calibration.at(1).world, (MapPoint{40, 40}));
  EXPECT_EQ(set.view.metricInfo, 257500);
  EXPECT_EQ(set.cityGroups.cityGroup, 4);
  EXPECT_EQ(set.search.TableForLayer(0), nullptr);
  EXPECT_TRUE(set.databases->BeginQuery({.rect = {{-1, -1}, {1, 1}}}));
}

TEST_F(MapSetTest, SaysWhyASetDoesNotLoad) {
  const std::tuple<std::string, const char*, const char*> cases[] = {
      {"METRICINFO=257500", "METRICINFO=0", "METRICINFO"},
      {"TRANSFORM=2", "TRANSFORM=4", "TRANSFORM"},
      {"NUMBER=1", "NUMBER=2", "its layer 1"},
      {"NUMBER=1", "NUMBER=-1", "no layers"},
      {"borders", "absent", "absent.lay"},
  };
  for (const auto& [good, bad, message] : cases) {
    members_ = test::SmallestBaseMap();
    std::string text(AsText(members_[2].content));
    members_[2] = test::TextMember("lay_info.ini", text.replace(text.find(good), good.size(), bad));
    EXPECT_THAT(TryLoad().Error().message, HasSubstr(message));
  }
  members_ = test::SmallestBaseMap();
  ListMaps("1 gone.ini");
  EXPECT_THAT(TryLoad().Error().message, HasSubstr("gone.ini"));
}

TEST_F(MapSetTest, NumbersAndOrdersTheLayersOfSeveralMaps) {
  AddMain("PBLA", "ORDERDRAW=1 0 3 2\nS_LAYS=3 0 -1 4\n[COPYRIGHT]\n1=a\n2=b\n3=c\n4=d\n5=e\n6=f\n7=g\n9=not reached");
  AddMap("town.ini", "LAL",
         "ORDERDRAW=0 0 1\nTOT_INSP_ORDER=3 0 7 2\n[POI]\nPOI_CONFIG=poi.ini\n[COPYRIGHT]\n1=h\n2=i\n3=j" + kRegion);
  AddMap("poi.ini", "II", "ORDERDRAW=1 0");
  ListMaps("5 town.ini\r\nignored.ini");
  const MapSet set = Load();
  ASSERT_EQ(set.maps.size(), 2U);
  EXPECT_EQ(set.maps[1].name, "ADD_MAP#1");
  EXPECT_EQ(set.maps[1].layers, (IndexRange{4, 5}));
  EXPECT_THAT(set.drawOrder, ElementsAre(3, 2, 0, 1, 4, 5, 6, 8, 7));
  EXPECT_EQ(set.maps[0].drawGroups.boxes, (IndexRange{3, 1}));
  EXPECT_EQ(set.maps[1].drawGroups.symbols, (IndexRange{7, 2}));
  EXPECT_THAT(set.inspectionOrder, ElementsAre(7, 8, 0, 4, 6, 2, 3));
  EXPECT_THAT(set.mapDataNotices, ElementsAre("a", "b", "c", "d", "e", "f", "g", "h", "i"));
}

TEST_F(MapSetTest, FallsBackWhereTheOrdersCannotBeUsed) {
  AddMain("BLA", "ORDERDRAW=1 0 2\nS_LAYS=1 0\nTOT_INSP_ORDER=4 1 1 1 1");
  const MapSet set = Load();
  EXPECT_THAT(set.drawOrder, ElementsAre(1, 0, 2));
  EXPECT_THAT(set.inspectionOrder, ElementsAre(2, 1));
  EXPECT_EQ(set.maps[0].drawGroups.ordinary, (IndexRange{0, 3}));
}

TEST_F(MapSetTest, ReadsStylesAndLabelRules) {
  AddMain("LLA", R"([COLORS4BITS]
LAY_COLOR=3 2 BLUE SOLID_FILL -1 RED 5 1024
LAY_COLOR1=1 0 CUST_COLOR2 300
ATTR2POINT=2 7 MARINA 9 UNKNOWN
MYCOLORS=3 2 0x12AB34 3 FFF 7 FFFFFF
[MARINE_MODE]
LAY_COLOR4BITS=1 1 RED DOT_LINE
BKCOLOR4BITS=CYAN
[DYNA_LBLS_ACLV_INFO]
REDUNDANCY_LBLS_LAYS=3 1 3 -2
FORBIDDEN_SEM_TYPES=3 13 5 11 -1 11 128)");
  const MapSet set = Load();
  EXPECT_EQ(set.layers[0].current, (DrawStyle{300, 10}));
  EXPECT_EQ(set.layers[1].current, (DrawStyle{19, 2}));
  EXPECT_EQ(set.layers[1].alternate, (DrawStyle{28, 7}));
  EXPECT_EQ(set.layers[2].alternate, (DrawStyle{2, 4}));
  EXPECT_TRUE(set.layers[1].labelsMayRepeat && !set.layers[0].labelsMayRepeat);
  const MapInfo& map = set.maps[0];
  EXPECT_FALSE(map.greyOnly);
  EXPECT_EQ(LookUpDrawStyle(map.pointStyles, 7, 25).style, 20);
  EXPECT_EQ(LookUpDrawStyle(map.pointStyles, 8, 25).style, 25);
  EXPECT_EQ(LookUpDrawStyle(map.pointStyles, 9, 25).style, 0);
  EXPECT_EQ(map.customColours[2], 0x1A3);
  EXPECT_FALSE(map.customColours[3]);
  EXPECT_EQ(map.backgroundColour, 10);
  EXPECT_FALSE(set.labelRules.IsLayerLabelled(GeometryKind::Line, 5));
  EXPECT_TRUE(set.labelRules.IsLayerLabelled(GeometryKind::Area, 5) &&
              set.labelRules.IsLayerLabelled(GeometryKind::Area, 0));
}

TEST_F(MapSetTest, GivesASeaChartFixedLevels) {
  AddMap("lay_info.ini", "L", kView, "1 5 -3 99 1 5");
  AddMap("chart.ini", "LLLLL", kRegion, "1 5 1 5 1 5");
  ListMaps("1 chart.ini");
  const MapSet set = Load();
  EXPECT_EQ(set.layers[0].levels[0], (LayerLevels{{1, 5}, {0, 99}, {1, 5}}));
  EXPECT_TRUE(set.maps[1].greyOnly && !set.maps[1].hasOwnColours);
  EXPECT_EQ(set.layers[1].levels[0], (LayerLevels{{1, 7}, {1, 7}, {1, 5}}));
  EXPECT_EQ(set.layers[4].levels[1], (LayerLevels{{1, 5}, {1, 4}, {1, 5}}));
  EXPECT_EQ(set.layers[5].levels[0], (LayerLevels{{1, 7}, {1, 6}, {1, 5}}));
  EXPECT_EQ(set.layers[5].levels[2], (LayerLevels{{1, 5}, {1, 5}, {1, 5}}));
}

TEST_F(MapSetTest, ReadsVersions) {
  for (const auto& [text, number] : {std::pair{"2", 2}, {"2.0", 2000}, {"3.1b", 3100}, {"3.1259", 3125}, {"", 0}}) {
    Restart();
    AddMain("L", Format("[MAP_INFO]\nVERSION=%s", text));
    EXPECT_EQ(Load().maps[0].versionNumber, number) << text;
  }
}

TEST_F(MapSetTest, DrawsARegionalMapOnlyFromCloseAndWithin) {
  AddMain("L", "[LIMITRECTANGLE]\nBOUNDRECT=0 5 -50 0");
  const std::string limit = "\n[LIMITRECTANGLE]\nBOUNDRECT=10 20 -46 -45";
  AddMap("a.ini", "L", kRegion + "START_SCALE=50000" + limit);
  AddMap("b.ini", "L", kRegion + "REGION=900 11 -45 12 -45 12 -47 13" + limit);
  AddMap("c.ini", "L", limit);
  ListMaps("3 a.ini b.ini c.ini");
  MapSet set = Load();
  EXPECT_EQ(set.extents, (MapRect{{0, -50}, {20, 0}}));
  EXPECT_THAT(set.maps[1].outline,
              ElementsAre(MapPoint{10, -46}, MapPoint{20, -46}, MapPoint{20, -45}, MapPoint{10, -45}));
  EXPECT_EQ(set.maps[2].outlineBox, (MapRect{{11, -47}, {12, -45}}));

  using enum MapDrawing;
  const std::tuple<int, double, int, MapDrawing> cases[] = {
      {0, 99, 17, BaseMap},     {1, 10, 12, Drawn},   {1, 10, 13, OutlineOnly}, {1, 9.5, 12, OutlineOnly},
      {1, 15, -1, OutlineOnly}, {1, 8.5, 12, Hidden}, {2, 11, 17, Drawn},       {3, 15, 1, Hidden}};
  for (const auto& [map, x, level, state] : cases) {
    set.maps[map].UpdateVisibility({{x - 1, -46}, {x + 1, -45}}, level);
    EXPECT_EQ(set.maps[map].drawState, state) << map << " at " << x << ", level " << level;
    EXPECT_EQ(set.maps[map].BeginDrawPass(DrawPass::Ordinary).has_value(), state == Drawn || state == BaseMap);
  }
}

TEST(ScaleLevels, FindsTheNearestLevel) {
  for (const auto& [scale, level] : {std::pair{0.0, 1}, {32.5, 1}, {40, 2}, {2.5e6, 17}, {2.6e6, -1}}) {
    EXPECT_EQ(ScaleLevels::FindLevel(scale), level) << scale;
  }
}

TEST_F(MapSetTest, ShowsOneSheetOfALayerControl) {
  AddMain("LLLL", R"([LAYER_CTRL]
NUM_MAPS=4
MAP0=0 9 0 10 40 50 0 1
MAP1=5 9 10 20 40 50 1 2
MAP2=1 17 0 20 40 50 3 4
MAP3=1 17 0 20 40 50 3 3)");
  MapSet set = Load();
  ASSERT_EQ(set.maps[0].layerControl.entries.size(), 2U);
  const auto shown = [&](double west, double east, int level, bool fellBack, bool baseMapOnly = true) {
    for (LayerRecord& layer : set.layers) layer.visible = true;
    const auto outcome = set.layerControls.SelectForView(set.maps, {{west, -46}, {east, -45}}, level, baseMapOnly);
    EXPECT_EQ(outcome.fellBack, fellBack);
    set.layerControls.ApplySelection(set.maps, set.layers, *set.databases);
    std::string flags;
    for (const LayerRecord& layer : set.layers) flags += layer.visible ? '#' : '.';
    return flags;
  };
  EXPECT_EQ(shown(-5, 5, 6, false), "##.#");
  EXPECT_EQ(shown(5, 15, 6, false), "...#");
  EXPECT_EQ(shown(12, 15, 10, false), "...#");
  EXPECT_EQ(shown(12, 15, 6, false, false), "...#");
  EXPECT_EQ(shown(12, 15, 6, false), ".###");
  EXPECT_EQ(shown(12, 15, 2, true), ".###");
}

}  // namespace
}  // namespace plotvista
