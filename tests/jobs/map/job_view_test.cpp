#include "jobs/map/job_view.h"

#include "core/store/settings.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/register_jobs.h"
#include "mapview/art/icon_pictures.h"
#include "mapview/screens/map_page.h"
#include "tests/support/jobs/recording_surroundings.h"
#include "tests/support/map_view/test_map_view.h"

namespace plotvista::test {
namespace {

enum TutorialType { kLight, kRoad, kPark, kSoilGrid };

class JobOnMapTest : public MapScreenTest {
 protected:
  JobOnMapTest() {
    CreateBuiltInLibraries();
    store_.NewJob("JOB1", "TUTORIAL.QPF", JobMode::RealTime);
    RegisterJobs(shell, plugins);
    OpenMap(3, At(0, 0));
  }

  /// Clear of the map's own streets.
  static LatLon At(double north, double east) { return Offset(kCrossroads, 300 + north, 300 + east); }
  ActiveJob& Job() { return *store_.Job(); }

  FeatureId Put(TutorialType type, std::initializer_list<LatLon> positions) {
    FeatureIndexEntry& feature = Job().container.features.Append(type);
    FeatureGeometry::Part part;
    for (const LatLon position : positions) part.vertices.push_back(ToJobVertex(position));
    feature.geometry.emplace(Job().container.types[type].shape, part);
    return feature.id;
  }

  std::optional<FeatureId> Pick(LatLon position, Point aside = {}) {
    SelectFeatureAt(Job(), view->World(), view->World().GeographicToScreen(position) + aside);
    return Job().selectedFeature;
  }

  RecordingSurroundings surroundings_;
  JobStore store_{surroundings_};
};

TEST_F(JobOnMapTest, FeaturesAreDrawnAndPickedHoweverTheMapIsTurned) {
  const FeatureId road = Put(kRoad, {At(-900, -600), At(900, 600)});
  const FeatureId light = Put(kLight, {At(30, -30)});
  Job().container.types[kRoad].colour = 99;
  const Colour roadColour = kPalette[FeatureTypeRecord().colour];
  screen.Open<MapPage>();
  WriteSettings(setting::MapOrientation, MapOrientation::TrackUp);
  for (const double course : {0, 100, 200, 300}) {
    SCOPED_TRACE(course);
    for (int fix = 0; fix < 10; ++fix) {
      DeliverFix(At(0, 0), 5, static_cast<float>(ToRadians(course)));
      screen.Refresh();
    }
    ASSERT_NEAR(WrapToPi(view->World().View().Rotation() + ToRadians(course)), 0, 0.1);
    EXPECT_TRUE(ShowsColourNear(roadColour, PixelOf(At(-45, -30))));
    EXPECT_TRUE(ShowsSymbol(GetWaypointIconImage(87 + 2 * 19), PixelOf(ToLatLon(ToJobVertex(At(30, -30))))));
    EXPECT_EQ(Pick(At(-45, -30)), road);
    EXPECT_EQ(Pick(At(30, -30), {1, 1}), light);
    EXPECT_EQ(Pick(At(-45, 10)), std::nullopt);
  }

  (*Job().isFeatureTypeVisible)[kRoad] = false;
  screen.Refresh();
  EXPECT_FALSE(ShowsColourNear(roadColour, PixelOf(At(-45, -30))));
  EXPECT_EQ(Pick(At(-45, -30)), std::nullopt);
}

TEST_F(JobOnMapTest, FeaturesOnTheDateLineAreSeenFromBothSides) {
  const LatLon dateLine = Degrees(-17, 180);
  const FeatureId road = Put(kRoad, {Offset(dateLine, -60, -60), Offset(dateLine, 60, 60)});
  const FeatureId light = Put(kLight, {Offset(dateLine, 30, -30)});
  const Colour roadColour = kPalette[FeatureTypeRecord().colour];
  screen.Open<MapPage>();
  for (const int side : {-20, 20}) {
    SCOPED_TRACE(side);
    DeliverFix(Offset(dateLine, 0, side));
    screen.Refresh();
    EXPECT_TRUE(ShowsColourNear(roadColour, PixelOf(Offset(dateLine, 45, 45))));
    EXPECT_FALSE(ShowsColourNear(roadColour, PixelOf(Offset(dateLine, -60, -75)))) << "it does not go round the earth";
    EXPECT_EQ(Pick(Offset(dateLine, -45, -45)), road);
    EXPECT_EQ(Pick(Offset(dateLine, 30, -30)), light);
  }
}

TEST_F(JobOnMapTest, SeparatePartsAreDrawnApart) {
  const FeatureId road = Put(kRoad, {At(-60, -60), At(-60, 60)});
  Job().container.features.Find(road)->geometry->AddPart({{ToJobVertex(At(60, 60)), ToJobVertex(At(60, -60))}});
  screen.Open<MapPage>();
  screen.Refresh();
  const Colour roadColour = kPalette[FeatureTypeRecord().colour];
  EXPECT_TRUE(ShowsColourNear(roadColour, PixelOf(At(-60, 0))) && ShowsColourNear(roadColour, PixelOf(At(60, 0))));
  EXPECT_FALSE(ShowsColourNear(roadColour, PixelOf(At(0, 60))));
}

TEST_F(JobOnMapTest, OfLabelsInOnePlaceTheNewestIsOnTop) {
  std::vector<FeatureType>& types = Job().container.types;
  types[kPark] = types[kRoad];
  types[kPark].colour = types[kRoad].colour + 1;
  screen.Open<MapPage>();
  const auto picture = [&](TutorialType newest) {
    Put(newest, {At(0, 0), At(-60, -60)});
    screen.Refresh();
    const std::span<const Colour> pixels = screen.Picture().Pixels();
    return std::vector(pixels.begin(), pixels.end());
  };
  const std::vector<Colour> road = picture(kRoad);
  EXPECT_NE(picture(kPark), road);
  EXPECT_EQ(picture(kRoad), road);
}

TEST_F(JobOnMapTest, APointIsPickedBeforeANearerLine) {
  const FeatureId light = Put(kLight, {At(0, 0)});
  const LatLon beside = view->World().ScreenToGeographic(view->World().GeographicToScreen(At(0, 0)) + Point{3, 0});
  Put(kRoad, {beside, At(80, 80)});
  EXPECT_EQ(Pick(beside), light);
}

TEST_F(JobOnMapTest, OfRoadsSideBySideTheNearerIsPickedWhereverTheyLead) {
  constexpr double kApart = 8, kHalfLength = 100;
  for (const int zoomLevel : {3, 5}) {
    view->SetZoomLevel(zoomLevel);
    for (int degrees = 0; degrees < 180; degrees += 15) {
      SCOPED_TRACE(testing::Message() << degrees << " degrees at level " << zoomLevel);
      const double north = std::cos(ToRadians(degrees)), east = std::sin(ToRadians(degrees));
      const auto on = [&](int road, double along) {
        return At(along * north - road * kApart * east, along * east + road * kApart * north);
      };
      const FeatureId roads[] = {Put(kRoad, {on(0, -kHalfLength), on(0, kHalfLength)}),
                                 Put(kRoad, {on(1, -kHalfLength), on(1, kHalfLength)})};
      for (const int road : {0, 1}) EXPECT_EQ(Pick(on(road, 30)), roads[road]);
      Job().container.features = {};
    }
  }
}

TEST(FeatureIcons, FollowTheSymbolAndFallBackToTheFirst) {
  const auto icon = [](FeatureShape shape, int symbol, bool updated) {
    FeatureType type;
    type.shape = shape;
    type.symbol = static_cast<std::int16_t>(symbol);
    return FeatureIcon(type, updated);
  };
  EXPECT_EQ(icon(FeatureShape::Point, 21, false), 129);
  EXPECT_EQ(icon(FeatureShape::Point, 23, true), 88);
  EXPECT_EQ(icon(FeatureShape::Point, -5, false), 87);
  EXPECT_EQ(icon(FeatureShape::Grid, 0, true), 132);
}

}  // namespace
}  // namespace plotvista::test
