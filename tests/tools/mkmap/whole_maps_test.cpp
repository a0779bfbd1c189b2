// Maps made from their sources, and read back the way the program reads them.

#include <geos_c.h>
#include <gmock/gmock.h>

#include <random>
#include <set>

#include "base/code_page.h"
#include "mapstore/config/map_set.h"
#include "mapstore/map_store.h"
#include "mapstore/vector/point_readers.h"
#include "mapstore/vector/shape_readers.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"
#include "tools/mkmap/import/layer_contents.h"

namespace plotvista::mkmap {
namespace {

using testing::Contains;
using Geometry = std::unique_ptr<GEOSGeometry, decltype([](GEOSGeometry* geometry) { GEOSGeom_destroy(geometry); })>;

constexpr MapRect kWorld{{-180, -90}, {180, 90}};

MapRect Around(double latitude, double longitude, double reach) {
  return {{longitude - reach, -latitude - reach}, {longitude + reach, -latitude + reach}};
}

Geometry ToGeos(GeometryKind kind, const MapFeature& feature) {
  const auto sequence = [&](std::vector<Vertex> part) {
    if (kind == GeometryKind::Area) part.push_back(part.front());
    GEOSCoordSequence* points = GEOSCoordSeq_create(part.size(), 2);
    for (unsigned i = 0; i < part.size(); ++i) GEOSCoordSeq_setXY(points, i, part[i].point.x, part[i].point.y);
    return points;
  };
  if (kind == GeometryKind::Line) return Geometry(GEOSGeom_createLineString(sequence(feature.parts.front())));
  if (kind != GeometryKind::Area) return Geometry(GEOSGeom_createPoint(sequence(feature.parts.front())));
  std::vector<GEOSGeometry*> rings;
  for (const auto& part : feature.parts) rings.push_back(GEOSGeom_createLinearRing(sequence(part)));
  return Geometry(GEOSGeom_createPolygon(rings.front(), rings.data() + 1, rings.size() - 1));
}

class WholeMaps : public testing::Test {
 protected:
  WholeMaps() { test::MountBuiltMap(ContainerSlot::Base); }

  void Load() {
    Result<MapSet> set = LoadMapSet();
    if (!set) throw std::runtime_error(set.Error().message);
    set_ = std::move(*set);
  }

  void ForEach(const MapRect& rect, QueryMode mode,
               const std::function<void(std::size_t, const FeatureReader&)>& visit) {
    set_.databases->BeginQuery({.rect = rect, .mode = mode});
    while (const auto layer = set_.databases->NextMap()) {
      while (const FeatureReader* feature = set_.databases->NextFeature()) visit(*layer, *feature);
    }
  }

  /// As "layer: name".
  std::multiset<std::string> Find(const MapRect& rect, QueryMode mode = QueryMode::Meets) {
    std::multiset<std::string> found;
    ForEach(rect, mode, [&](std::size_t layer, const FeatureReader& feature) {
      found.insert(set_.layers[layer].name + ": " + set_.search.ReadFeatureName(layer, feature).value_or(""));
    });
    return found;
  }

  /// Follows every name record to its feature, and that feature's id back to the record.
  std::set<std::string> CheckAllNames() {
    std::set<std::string> names;
    for (const SearchGroup& group : set_.searchGroups) {
      SearchTable* table = set_.search.TableForGroup(group);
      for (std::uint32_t number = 1; table && number <= table->RecordCount(); ++number) {
        const NameRecord record = table->ReadRecord(number).value();
        const auto feature =
            set_.databases->ReadFeature({group.TableForType(record.layerPosition).value(), record.cell, record.slot});
        EXPECT_TRUE(feature && DbAddress::DbSplitAddress(feature->GetFeatureId().value()).slot == number)
            << record.name;
        EXPECT_EQ(ToUpper(table->ReadName(table->FindFirstFrom(record.name)).value()), ToUpper(record.name));
        names.insert(record.name);
      }
    }
    return names;
  }

  test::TestCore core_;
  MapStore store_;
  MapSet set_;
};

TEST_F(WholeMaps, TheWorldHasItsSeasAndCities) {
  Load();
  const std::tuple<const char*, double, double, std::size_t> places[] = {
      {"Pacific", 0, -150, 1},     {"Mediterranean", 35, 18, 1}, {"Caspian", 42, 50.5, 1}, {"Superior", 47.7, -87.5, 1},
      {"Arctic", 88, 179.9, 1},    {"Sahara", 23, 1, 0},         {"Iceland", 65, -18, 0},  {"Antarctica", -85, 10, 0},
      {"Chukotka", 67, -178.5, 0}, {"Hillbrook", 49.2, 9.9, 0}};
  for (const auto& [name, latitude, longitude, waters] : places) {
    EXPECT_EQ(Find(Around(latitude, longitude, 0.001), QueryMode::At).count("Base_Water: "), waters) << name;
  }
  ForEach(kWorld, QueryMode::All, [](std::size_t, const FeatureReader& feature) {
    if (feature.Kind() != GeometryKind::Area) return;
    EXPECT_LE(feature.As<AreaFeatureReader>().TotalPoints(), kMostFeaturePoints);
  });
  EXPECT_THAT(Find(Around(47.5, 19.04, 0.1)), Contains("Base_Large_Cities: Budapest"));
  EXPECT_EQ(set_.searchGroups.at(set_.cityGroups.cityGroup).name, "Cities");
  EXPECT_THAT(CheckAllNames(), Contains("S\xE3o Paulo"));
}

TEST_F(WholeMaps, StartUpFindsTheDemoTown) {
  test::InstallBuiltMap(ContainerSlot::Detail);
  store_.catalogs.ListDetailMaps();
  store_.catalogs.ListBaseMaps();
  ASSERT_TRUE(OpenMapContainers());
  Load();
  MapInfo& town = set_.maps.at(1);
  town.UpdateVisibility(Around(49.2, 9.9, 0.01), 4);
  EXPECT_EQ(town.name, "Hillbrook");
  EXPECT_TRUE(town.BeginDrawPass(DrawPass::Ordinary) && town.BeginDrawPass(DrawPass::Symbols));
  EXPECT_EQ(set_.searchGroups.at(town.searchGroups.first + town.addressGroup).name, "Streets");
  EXPECT_THAT(Find(Around(49.2, 9.9, 0.0001)),
              testing::ElementsAre("Built_Up: ", "Main_Roads: High Street", "Minor_Streets: Church Lane",
                                   "Road_Grid: Bridge Street", "Road_Numbers: B12", "Street_Grid: Church Lane",
                                   "Through_Roads: Bridge Street"));

  std::map<std::string, std::string_view> symbols;
  ForEach(town.boundingBox, QueryMode::All, [&](std::size_t layer, const FeatureReader& feature) {
    if (feature.Kind() != GeometryKind::Poi || !set_.search.IsPoiObjectShown(layer, feature)) return;
    const PoiIconTable& icons = set_.poiIcons.at(set_.layers[layer].current.style);
    symbols[set_.search.ReadFeatureName(layer, feature).value()] =
        SymbolName(icons[feature.As<PoiFeatureReader>().Category()].value());
  });
  EXPECT_EQ(symbols.size(), 22U);
  EXPECT_EQ(symbols["Hotel Bellevue"], "HOTEL");
  EXPECT_EQ(symbols["Caf\xE9 Linden"], "RESTUARANTS");
}

class Monaco : public WholeMaps, public testing::WithParamInterface<std::size_t> {
 protected:
  void SetUp() override {
    REQUIRE_FIELD_DATA("maps");
    initGEOS(nullptr, nullptr);
    store_.budget.SetLimit(GetParam());
    test::MountContainer(test::MonacoMap(), ContainerSlot::Detail);
    Load();
    for (const std::size_t layer : set_.maps[0].layers.Indexes()) set_.databases->SetDisplayFlag(layer, false);
    sources_ = test::ReadFeatures(test::ReadText(test::FieldDataPath("maps/monaco.geojson")));
  }
  void TearDown() override { finishGEOS(); }

  std::vector<SourceFeature> sources_;
};

TEST_P(Monaco, RectangleQueriesEqualBruteForce) {
  const LayerTable table = *ParseLayerTable(test::ReadText(test::SourcePath("data/maps/detail_layers.txt")));
  const UnitFrame frame = MapDbSpec().Frame();
  LayerSorter sorter(table, frame);
  for (const SourceFeature& source : sources_) sorter.Add(source);
  const LayerContents contents = std::move(sorter).Finish();
  std::vector<std::pair<std::string, Geometry>> all;
  for (std::size_t layer = 0; layer < contents.size(); ++layer) {
    for (const auto& [feature, name] : contents[layer]) {
      all.emplace_back(table.layers[layer].name + ": " + name, ToGeos(table.layers[layer].kind, feature));
    }
  }

  std::mt19937 random(1);
  const auto upTo = [&](int limit) { return static_cast<int>(random() % limit); };
  std::size_t total = 0;
  for (int round = 0; round < 60; ++round) {
    const UnitPoint corner{740'500 + upTo(3000), -4'375'000 + upTo(2500)};
    const UnitBox box{corner, {corner.x + 1 + upTo(800), corner.y + 1 + upTo(800)}};
    const Geometry rect(GEOSGeom_createRectangle(box.min.x, box.min.y, box.max.x, box.max.y));
    std::multiset<std::string> expected;
    for (const auto& [label, geometry] : all) {
      if (GEOSIntersects(rect.get(), geometry.get()) == 1) expected.insert(label);
    }
    ASSERT_EQ(Find(frame.ToMap(box)), expected) << "round " << round;
    total += expected.size();
  }
  EXPECT_GT(total, 1000U);
}

TEST_P(Monaco, EveryStreetLiesUnderItsNameAndEveryNameReadsBack) {
  const Result<TagFilter> isStreet = TagFilter::Parse("name=* highway=primary,secondary,tertiary,residential");
  const std::set<std::string> names = CheckAllNames();
  int streets = 0;
  for (const SourceFeature& source : sources_) {
    if (source.lines.empty() || !isStreet->Matches(source.tags)) continue;
    ++streets;
    const std::string name(TrimRight(Utf8ToWindows1252(source.tags.at("name")).substr(0, kLongestObjectName)));
    const MapPoint point = source.lines[0][source.lines[0].size() / 2];
    EXPECT_TRUE(names.contains(name)) << name;
    EXPECT_THAT(Find(Around(-point.y, point.x, 2 * kDetailMapUnit)), Contains(testing::EndsWith(": " + name)));
  }
  EXPECT_GT(streets, 400);
}

INSTANTIATE_TEST_SUITE_P(Budgets, Monaco, testing::Values(0, std::numeric_limits<std::size_t>::max()));

TEST_F(WholeMaps, ADamagedMapIsRefusedOrReadInPart) {
  test::MountContainer(test::SmallestBaseMap());
  const Bytes whole = test::ReadBytes(test::BuildPath("maps/detail00.imi"));
  std::mt19937 random(1);
  int refused = 0, read = 0;
  for (int round = 0; round < 300; ++round) {
    Bytes bytes = whole;
    if (round % 20 == 0) bytes.resize(random() % bytes.size());
    for (int change = 0; change <= round % 30; ++change) {
      bytes[random() % bytes.size()] = round % 2 == 0 ? random() : "0123456789- "[random() % 12];
    }
    set_ = {};
    test::WriteBytes(VolumeFolder(Volume::Internal).Path() / "bad.imi", bytes);
    store_.containers.Set(ContainerSlot::Detail,
                          MapContainer::Open(std::move(*OpenFileOnVolume("bad.imi", Volume::Internal))));
    Result<MapSet> set = LoadMapSet();
    if (set) set_ = std::move(*set);
    ++(set && !Find(kWorld).empty() ? read : refused);
  }
  EXPECT_GT(refused, 20);
  EXPECT_GT(read, 20);
}

}  // namespace
}  // namespace plotvista::mkmap
