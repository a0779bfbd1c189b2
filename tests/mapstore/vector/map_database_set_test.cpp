#include <gmock/gmock.h>

#include "mapstore/vector/map_metric.h"
#include "tests/mapstore/vector/layer_fixture.h"

namespace plotvista {
namespace {

using test::kWholeWorld;
using testing::ElementsAre;
using testing::IsEmpty;

/// Layers "a", "b" and "c" of the same lines, with the map ids 10, 11 and 12.
class ThreeLayers : public test::LayerTest {
 protected:
  ThreeLayers() {
    const auto lines = test::RandomFeatures().Make(GeometryKind::Line, kLines);
    test::Members members;
    addresses_ = test::AddLayer(members, "a", {.mapId = 10, .levels = 2}, lines);
    test::AddLayer(members, "b", {.mapId = 11, .levels = 2}, lines);
    test::AddLayer(members, "c", {.mapId = 12, .levels = 2}, lines);
    test::AddLayer(members, "empty", {.mapId = 13}, {});
    test::MountContainer(members);
    for (const char* name : {"a", "b", "c"}) EXPECT_TRUE(Add(name));
  }

  std::vector<std::size_t> LayersVisited(const MapQuerySpec& spec) {
    std::vector<std::size_t> layers;
    const bool begun = set_->BeginQuery(spec);
    while (const auto layer = set_->NextMap()) layers.push_back(*layer);
    EXPECT_EQ(begun, !layers.empty());
    EXPECT_FALSE(set_->IsQueryActive());
    return layers;
  }

  std::size_t Cached(std::size_t layer) { return set_->GetDatabase(layer)->CacheBytes(); }

  static constexpr std::size_t kLines = 60;
  std::vector<FeatureAddress> addresses_;
};

TEST_F(ThreeLayers, RefuseATakenNameOrMapId) {
  EXPECT_FALSE(set_->AddMap(MapFile("empty.lay"), MapFile("empty.clt"), "a", true));
  EXPECT_FALSE(set_->AddMap(MapFile("a.lay"), MapFile("a.clt"), "other", true));
  EXPECT_FALSE(Add("missing"));
  EXPECT_TRUE(Add("empty"));
  EXPECT_EQ(set_->FindDatabase(13), set_->GetDatabase(3));
  EXPECT_EQ(set_->GetDatabase(4), nullptr);
  EXPECT_EQ(Find({kWholeWorld}).size(), 3 * kLines);
  EXPECT_EQ(set_->GapCount(), 0u);
}

TEST_F(ThreeLayers, AreQueriedInDrawOrder) {
  set_->SetDrawOrder(std::vector<std::uint16_t>{2, 0, 1});
  EXPECT_THAT(LayersVisited({kWholeWorld}), ElementsAre(2, 0, 1));
  EXPECT_THAT(LayersVisited({.rect = {{500, 0}, {501, 1}}}), ElementsAre(2, 0, 1)) << "missing a layer is no failure";
  EXPECT_THAT(LayersVisited({.rect = kWholeWorld, .firstPosition = 1, .positionCount = 1}), ElementsAre(0));
  EXPECT_THAT(LayersVisited({.rect = kWholeWorld, .firstPosition = 1, .positionCount = 9}), ElementsAre(0, 1));
  EXPECT_THAT(LayersVisited({.rect = kWholeWorld, .firstPosition = 2}), IsEmpty());

  set_->SetDisplayFlag(0, false);
  EXPECT_THAT(LayersVisited({kWholeWorld}), ElementsAre(2, 1));
  EXPECT_THAT(LayersVisited({.rect = kWholeWorld, .firstPosition = 1, .positionCount = 1}), IsEmpty());
  EXPECT_TRUE(set_->ReadFeature(addresses_.front()));

  set_->SetDrawOrder(std::vector<std::uint16_t>{2, 3, 1});
  EXPECT_THAT(LayersVisited({kWholeWorld}), IsEmpty());
}

TEST_F(ThreeLayers, PassOverOneInError) {
  ASSERT_TRUE(set_->AddMap(MapFile("empty.lay"), MapFile("missing.clt"), "broken", true));
  EXPECT_FALSE(set_->GetDatabase(3)->BeginQuery(kWholeWorld, QueryMode::All));
  set_->SetDrawOrder(std::vector<std::uint16_t>{3, 0, 1, 2});
  EXPECT_EQ(Find({kWholeWorld}).size(), 3 * kLines);
  EXPECT_EQ(set_->GapCount(), 2u);
}

TEST_F(ThreeLayers, LeaveARunningQueryAlone) {
  MapDatabase& middle = *set_->GetDatabase(1);
  ASSERT_TRUE(middle.BeginQuery(kWholeWorld, QueryMode::All));
  ASSERT_TRUE(middle.NextFeature());
  store_.budget.SetLimit(0);
  EXPECT_FALSE(middle.BeginQuery(kWholeWorld, QueryMode::All));
  EXPECT_EQ(Find({kWholeWorld}).size(), 2 * kLines);
  set_->CloseIdleDatabases();

  std::size_t count = 1;
  while (middle.NextFeature()) ++count;
  EXPECT_EQ(count, kLines);
}

TEST_F(ThreeLayers, TellWhichFeaturesNeedNoClipping) {
  const MapRect filter{{9, -46}, {11, -44}};
  std::vector<FeatureAddress> inside;
  ASSERT_TRUE(set_->BeginQuery({kWholeWorld}));
  EXPECT_FALSE(set_->BeginQuery({kWholeWorld}));
  set_->SetFeatureFilter(filter);
  while (set_->NextMap()) {
    while (const FeatureReader* feature = set_->NextFeature()) {
      if (set_->IsInsideFilter(*feature)) inside.push_back(feature->Address());
    }
  }
  EXPECT_FALSE(inside.empty());
  EXPECT_EQ(inside, Find({filter, QueryMode::Inside}));
}

TEST_F(ThreeLayers, GiveMemoryBackLeastRecentlyUsedFirst) {
  Find({kWholeWorld});
  set_->ReadFeature(addresses_.front());
  const std::size_t full = Cached(2);
  const std::size_t newest = Cached(0);

  store_.budget.MemBudgetPurge(1);
  EXPECT_LT(Cached(1), full);
  EXPECT_EQ(Cached(2), full);

  store_.budget.MemBudgetPurge(Cached(1) + Cached(2));
  EXPECT_EQ(Cached(1) + Cached(2), 0u);
  EXPECT_EQ(Cached(0), newest);

  store_.budget.MemBudgetPurge(MemBudget::kUnlimited);
  EXPECT_THAT(Cached(0), testing::AllOf(testing::Gt(0u), testing::Lt(newest)));
  EXPECT_EQ(store_.budget.InUse(), Cached(0));
}

using LargeLayer = test::LayerTest;

TEST_F(LargeLayer, IsReadOnlyAroundTheView) {
  std::vector<mkmap::MapFeature> points;
  for (int i = 0; i < 200 * 200; ++i) points.push_back({.parts = {{{{i % 200 * 1000, i / 200 * 1000}}}}});
  test::Members members;
  test::AddLayer(members, "layer", {.kind = GeometryKind::Point}, points);
  ASSERT_TRUE(Load(members));
  set_->GetDatabase(0)->SetBlockCacheSize(points.size());

  EXPECT_EQ(Find({{{1.005, 1.005}, {1.055, 1.055}}}).size(), 25u);
  const std::size_t forTheView = store_.budget.InUse();
  EXPECT_EQ(Find({kWholeWorld}).size(), points.size());
  EXPECT_LT(forTheView, store_.budget.InUse() / 50);
}

TEST(PolylineLength, ResamplesAtEqualStepsOverEmptySegments) {
  // At 60 degrees, 4 degrees of longitude count as 2.
  const std::vector<MapPoint> points{{0, -60.4}, {0, -60.4}, {4, -60.4}, {4, -60.4}, {4, -58.4}};
  const std::vector<MapPoint> expected{{0, -60.4}, {2, -60.4}, {4, -60.4}, {4, -59.4}, {4, -58.4}};
  std::vector<MapPoint> resampled(5);
  EXPECT_NEAR(*PolylineLength(points, resampled), 4, 1e-12);
  for (std::size_t i = 0; i < expected.size(); ++i) {
    EXPECT_LT(WeightedDistanceSquared(resampled[i], expected[i], 1), 1e-20) << i;
  }

  EXPECT_EQ(PolylineLength(std::span(points).first(2), resampled), 0);
  EXPECT_THAT(resampled, testing::Each(points.front()));
  EXPECT_FALSE(PolylineLength(points, std::span(resampled).first(1)));
}

}  // namespace
}  // namespace plotvista
