// Queries and distances over random layers, judged by GEOS feature by feature.

#include <geos_c.h>

#include "base/angles.h"
#include "mapstore/vector/point_readers.h"
#include "mapstore/vector/shape_readers.h"
#include "tests/mapstore/vector/layer_fixture.h"

namespace plotvista {
namespace {

using mkmap::MapFeature;
using Geometry = std::unique_ptr<GEOSGeometry, decltype([](GEOSGeometry* geometry) { GEOSGeom_destroy(geometry); })>;

Geometry Rectangle(UnitBox box) {
  return Geometry(GEOSGeom_createRectangle(box.min.x, box.min.y, box.max.x, box.max.y));
}

/// In file units, with x shortened by `xFactor`.
Geometry ToGeos(GeometryKind kind, const MapFeature& feature, double xFactor = 1) {
  const auto sequence = [&](std::vector<mkmap::Vertex> part) {
    if (kind == GeometryKind::Area) part.push_back(part.front());
    GEOSCoordSequence* points = GEOSCoordSeq_create(part.size(), 2);
    for (unsigned i = 0; i < part.size(); ++i)
      GEOSCoordSeq_setXY(points, i, part[i].point.x * xFactor, part[i].point.y);
    return points;
  };
  if (kind == GeometryKind::Area) {
    std::vector<GEOSGeometry*> rings;
    for (const auto& part : feature.parts) rings.push_back(GEOSGeom_createLinearRing(sequence(part)));
    return Geometry(GEOSGeom_createPolygon(rings.front(), rings.data() + 1, rings.size() - 1));
  }
  GEOSCoordSequence* points = sequence(feature.parts.front());
  if (feature.parts.front().size() == 1) return Geometry(GEOSGeom_createPoint(points));
  Geometry line(GEOSGeom_createLineString(points));
  return kind == GeometryKind::Box ? Geometry(GEOSEnvelope(line.get())) : std::move(line);
}

bool Yields(QueryMode mode, GeometryKind kind, const GEOSGeometry* feature, UnitBox box) {
  const Geometry rect = Rectangle(box);
  const bool meets = GEOSIntersects(rect.get(), feature);
  switch (mode) {
    case QueryMode::Meets: return meets;
    case QueryMode::Inside: return meets && GEOSCovers(rect.get(), feature);
    case QueryMode::Crossing: return meets && !GEOSCovers(rect.get(), feature);
    case QueryMode::All: return GEOSIntersects(rect.get(), Geometry(GEOSEnvelope(feature)).get());
    case QueryMode::At:
      return kind == GeometryKind::Area ? GEOSContains(feature, Geometry(GEOSGetCentroid(rect.get())).get()) : meets;
  }
  return false;
}

class RandomLayer : public test::LayerTest, public testing::WithParamInterface<GeometryKind> {
 protected:
  RandomLayer() { initGEOS(nullptr, nullptr); }
  ~RandomLayer() override { finishGEOS(); }

  void Write(int count, std::optional<int> levels = {}) {
    spec_.levels = levels;
    features_ = random_.Make(GetParam(), count);
    test::Members members;
    addresses_ = test::AddLayer(members, "layer", spec_, features_);
    ASSERT_TRUE(Load(members));
  }

  /// Has a whole centre, and lies within the layer so that clipping does not move that centre.
  UnitBox RandomBox() {
    const MapDbHeader& header = set_->GetDatabase(0)->Header();
    for (;;) {
      const UnitPoint at = random_.Position();
      const UnitBox box{at, {at.x + 2 * random_.Size(), at.y + 2 * random_.Between(1, 100'000)}};
      if (header.boundingBox.Contains(header.frame.ToMap(box))) return box;
    }
  }

  void ExpectQueriesEqualBruteForce(int rectangles, std::initializer_list<QueryMode> modes) {
    std::vector<Geometry> geometries;
    for (const MapFeature& feature : features_) geometries.push_back(ToGeos(GetParam(), feature));
    std::size_t total = 0;
    for (int i = 0; i < rectangles; ++i) {
      const UnitBox box = RandomBox();
      for (const QueryMode mode : modes) {
        std::vector<FeatureAddress> expected;
        for (std::size_t k = 0; k < geometries.size(); ++k) {
          if (Yields(mode, GetParam(), geometries[k].get(), box)) expected.push_back(addresses_[k]);
        }
        std::ranges::sort(expected);
        total += expected.size();
        for (const std::size_t limit : {MemBudget::kUnlimited, std::size_t{0}}) {
          store_.budget.SetLimit(limit);
          ASSERT_EQ(Find({spec_.Frame().ToMap(box), mode}), expected) << "rectangle " << i << ", mode " << int(mode);
        }
      }
    }
    EXPECT_GT(total, 100u);
  }

  test::RandomFeatures random_;
  mkmap::MapDbSpec spec_{.mapId = 3, .kind = GetParam()};
  std::vector<MapFeature> features_;
  std::vector<FeatureAddress> addresses_;
};

TEST_P(RandomLayer, QueriesEqualBruteForce) {
  for (const std::optional<int> levels : {std::optional<int>(), {0}, {9}}) {
    Write(400, levels);
    ExpectQueriesEqualBruteForce(
        40, {QueryMode::Meets, QueryMode::Inside, QueryMode::Crossing, QueryMode::All, QueryMode::At});
  }
}

TEST_P(RandomLayer, AnIndexOfSeveralPagesLosesNothing) {
  Write(7000, mkmap::MapDbSpec::kMaxLevels);
  ASSERT_GT(MapFile("layer.clt").Size(), CellIndex::kPageEntries * CellIndexEntry::kStoredSize);
  ExpectQueriesEqualBruteForce(6, {QueryMode::Meets});
  std::ranges::sort(addresses_);
  EXPECT_EQ(Find({test::kWholeWorld}), addresses_);
}

std::vector<std::vector<mkmap::Vertex>> PartsOf(const FeatureReader& feature) {
  std::vector<std::vector<mkmap::Vertex>> parts(1);
  if (feature.Kind() == GeometryKind::Area) {
    parts.clear();
    for (const AreaRing& ring : feature.As<AreaFeatureReader>().Rings()) {
      auto& part = parts.emplace_back();
      for (const std::uint8_t visible : ring.edgeVisible) part.push_back({ring.points[part.size()], visible != 0});
    }
  } else if (feature.Kind() == GeometryKind::Line) {
    for (const UnitPoint point : feature.As<LineFeatureReader>().Points()) parts[0].push_back({point});
  } else {
    parts[0].push_back({feature.Box().min});
    if (feature.Kind() == GeometryKind::Box) parts[0].push_back({feature.Box().max});
  }
  return parts;
}

MapFeature AsWritten(const FeatureReader& feature) {
  MapFeature written{.parts = PartsOf(feature),
                     .id = feature.GetFeatureId(),
                     .subtype = feature.Subtype(),
                     .attributes = feature.Attributes(),
                     .text = std::string(feature.Text())};
  if (feature.Kind() == GeometryKind::Poi) written.category = feature.As<PoiFeatureReader>().Category();
  if (feature.Kind() == GeometryKind::Box) {
    written.id = feature.As<BoxFeatureReader>().ObjectNumber();
    written.placement = feature.As<BoxFeatureReader>().Placement();
  }
  return written;
}

TEST_P(RandomLayer, FeaturesReadBackWhileOtherReadsPurgeEverything) {
  Write(500, 4);
  store_.budget.SetLimit(0);
  MapDatabase& layer = *set_->GetDatabase(0);
  layer.SetBlockCacheSize(1);
  std::size_t count = 0;
  ASSERT_TRUE(layer.BeginQuery(test::kWholeWorld, QueryMode::All));
  while (const FeatureReader* feature = layer.NextFeature()) {
    ASSERT_EQ(AsWritten(*layer.OpenFeature(addresses_.at(count))), features_[count]) << count;
    const std::size_t written = std::ranges::find(addresses_, feature->Address()) - addresses_.begin();
    ASSERT_EQ(AsWritten(*feature), features_.at(written)) << written;
    ++count;
  }
  EXPECT_EQ(count, features_.size());
}

TEST_P(RandomLayer, DistancesAreThoseToTheOutline) {
  Write(300);
  const double unit = spec_.unit;
  for (std::size_t i = 0; i < features_.size(); ++i) {
    const auto feature = set_->ReadFeature(addresses_[i]);
    const int size = feature->Box().max.x - feature->Box().min.x + 50;
    const UnitPoint at{feature->Box().min.x + random_.Between(-size / 4, size),
                       feature->Box().min.y + random_.Between(-size / 4, size)};
    const MapPoint point = spec_.Frame().ToMap(at);
    const double cosine = std::cos(ToRadians(std::round(point.y)));
    const Geometry shape = ToGeos(GetParam(), features_[i], cosine);
    const bool encloses = GEOSGeom_getDimensions(shape.get()) == 2;
    const Geometry outline(encloses ? GEOSBoundary(shape.get()) : GEOSGeom_clone(shape.get()));
    const auto distance = [&](const Geometry& from, MapPoint to) {
      double units = 0;
      GEOSDistance(from.get(), Geometry(GEOSGeom_createPointFromXY(to.x / unit * cosine, to.y / unit)).get(), &units);
      return units * unit;
    };

    EXPECT_NEAR(std::sqrt(feature->DistanceSquared(point)), distance(outline, point), 1e-9) << i;
    if (encloses && distance(outline, point) > 1e-9) {
      EXPECT_EQ(feature->ContainsPoint(point), distance(shape, point) == 0) << i;
    }
    if (GetParam() == GeometryKind::Box) continue;
    const MapPoint nearest = feature->NearestPoint(point, NearestMode::Surface).point;
    EXPECT_NEAR(distance(shape, nearest), 0, 1e-9) << i;
    EXPECT_NEAR(std::hypot((nearest.x - point.x) * cosine, nearest.y - point.y), distance(shape, point), 1e-9) << i;
  }
}

// Shows its worth under the sanitizers.
TEST_P(RandomLayer, ACutOrMutatedLayerIsRefusedOrReadInPart) {
  test::Members whole;
  spec_.levels = 3;
  addresses_ = test::AddLayer(whole, "layer", spec_, random_.Make(GetParam(), 12));
  const MapRect middle{{9, -46}, {11, -44}};
  int damaged = 0;
  constexpr int kRounds = 600;
  for (int round = 0; round < kRounds; ++round) {
    test::Members members = whole;
    Bytes& victim = members[round % 4 == 0].content;
    const auto anywhere = [&] { return random_.Between(0, static_cast<int>(victim.size()) - 1); };
    for (int i = random_.Between(1, 3); i > 0; --i)
      victim[anywhere()] = round % 3 == 0 ? 0xFF : random_.Between(0, 255);
    if (round % 7 == 0) victim.resize(anywhere());
    store_.budget.SetLimit(round % 2 == 0 ? 0 : MemBudget::kUnlimited);

    const bool loaded = Load(members);
    for (const FeatureAddress& address : addresses_) {
      if (const auto feature = set_->ReadFeature(address)) feature->DistanceSquared(CentreOf(middle));
    }
    for (const MapQuerySpec& query :
         {MapQuerySpec{middle, QueryMode::Meets}, {middle, QueryMode::At}, {test::kWholeWorld}}) {
      const std::vector<FeatureAddress> found = Find(query);
      ASSERT_EQ(std::ranges::adjacent_find(found, std::greater_equal()), found.end()) << round;
    }
    damaged += !loaded || set_->GapCount() > 0;
    set_->CloseIdleDatabases();
    ASSERT_EQ(store_.budget.InUse(), 0u) << round;
  }
  EXPECT_GT(damaged, kRounds / 10);
  EXPECT_LT(damaged, kRounds - kRounds / 10);
}

INSTANTIATE_TEST_SUITE_P(Kinds, RandomLayer, testing::ValuesIn(test::kAllKinds),
                         [](const auto& kind) { return std::to_string(static_cast<int>(kind.param)); });

}  // namespace
}  // namespace plotvista
