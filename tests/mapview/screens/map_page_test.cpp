#include "mapview/screens/map_page.h"

#include <gmock/gmock.h>

#include "core/fields/nav_fields.h"
#include "core/navigate/navigation.h"
#include "core/store/settings.h"
#include "core/store/waypoint_store.h"
#include "mapstore/config/poi_category_list.h"
#include "mapview/screens/map_go_to.h"
#include "mapview/screens/map_pick_list.h"
#include "tests/support/map_view/test_map_view.h"

namespace plotvista::test {
namespace {

using testing::Contains;
using testing::ElementsAre;
using testing::Not;
using testing::UnorderedElementsAre;

constexpr Point kCentre{120, 132};
constexpr Point kOpenGround{180, 72};

/// Rises 1 m for each 10 m north, from 100 m at the crossroads, and ends 150 m east of it.
class Slope final : public MapRelief {
 public:
  void PrepareForZoom(const ViewTransform&, int) override {}
  void Draw(MapPainter&, const ViewTransform&, Rect, StreetNamePlacer&) override {}
  bool IsShown() const override { return true; }
  std::optional<int> SampleReliefElevation(MapPoint world) override { return ElevationAt(world); }
  std::optional<float> ElevationAt(MapPoint world) override {
    const LatLon position = ToPosition(world);
    if (position.longitude > Offset(kCrossroads, 0, 150).longitude) return std::nullopt;
    return static_cast<float>(100 + (position.latitude - kCrossroads.latitude) * kMeanEarthRadius / 10);
  }
};

class MapPageTest : public MapScreenTest {
 protected:
  void Open(int zoomLevel = 4, LatLon position = kCrossroads) {
    OpenMap(zoomLevel, position);
    RegisterMapPage(shell);
    RecordingPage::FillIn(shell);
    WriteSettings(setting::CurrentPage, PageId::Map);
    screen.Do(OpenStartPage);
  }

  void FromMenu(std::initializer_list<std::string_view> choices) {
    screen.Press(Key::Menu);
    for (const std::string_view choice : choices) screen.Choose(choice);
  }

  std::vector<std::string> MenuLines() {
    screen.Press(Key::Menu);
    const std::vector<std::string> lines = screen.ListRows();
    screen.Press(Key::Escape);
    return lines;
  }

  float MetresFromCursor(LatLon position) const {
    return ComputeDistanceBearing(position, view->GetActiveViewPosition()).length;
  }
};

TEST_F(MapPageTest, CursorSpeedsUpStopsAtTheEdgeAndThenPansTheMap) {
  Open();
  screen.Hold(Key::Right, 3);
  EXPECT_EQ(view->ActivePixel(), (kCentre + Point{1 + 4 + 8, 0}));
  screen.Hold(Key::Right, 100);
  screen.Release(Key::Right);
  EXPECT_TRUE(ShowsSymbol(CursorPicture(), {237, 132}));
  const float metresPerPixel =
      ComputeDistanceBearing(view->Viewport().PositionAt({0, 0}), view->Viewport().PositionAt({100, 0})).length / 100;
  EXPECT_NEAR(MetresFromCursor(Offset(kCrossroads, 0, 813 * metresPerPixel)), 0, 2 * metresPerPixel);

  screen.Press(Key::End);
  EXPECT_EQ(view->ActivePixel(), (Point{236, 133}));
  const LatLon cursor = view->GetActiveViewPosition();
  DeliverFix(Offset(kCrossroads, 50, 0));
  screen.Refresh();
  screen.Press(Key::ZoomOut);
  EXPECT_EQ(view->GetActiveViewPosition(), cursor);
  EXPECT_EQ(PixelOf(cursor), kCentre);

  screen.Tap({0, 259});
  EXPECT_EQ(view->ActivePixel(), (Point{6, 242}));
  screen.Press(Key::Escape);
  EXPECT_TRUE(ShowsSymbol(PositionMarker(0), kCentre));
  screen.Press(Key::Escape);
  EXPECT_FALSE(screen.Front<MapPage>());
}

TEST_F(MapPageTest, CursorCrossesTheDateLineButStaysAwayFromThePole) {
  Open(14, Degrees(70, 175));
  screen.Hold(Key::Right, 40);
  screen.Release(Key::Right);
  EXPECT_LT(view->GetActiveViewPosition().longitude, 0);
  EXPECT_GT(ToDegrees(view->GetActiveViewPosition().longitude), -175);
  screen.Hold(Key::Up, 100);
  screen.Release(Key::Up);
  EXPECT_NEAR(ToDegrees(view->GetActiveViewPosition().latitude), 79.6, 0.4);

  screen.Press(Key::NextPage);
  EXPECT_FALSE(view->CursorActive());
}

TEST_F(MapPageTest, CursorNamesWhatIsUnderIt) {
  Open();
  AddTestWaypoint("CAMP", view->Viewport().PositionAt({60, 132}));
  screen.Swipe({kCentre, {-kScreenWidth, 0}});
  EXPECT_FALSE(view->CursorActive()) << "a hand that only rests on the map has moved the cursor";
  screen.Tap(kCentre);
  EXPECT_THAT(view->Info().names, UnorderedElementsAre("High St", "Mill Lane"));
  EXPECT_TRUE(screen.Shows(view->Info().names[0] + " / " + view->Info().names[1]));
  screen.ExpectTidy("map-cursor-crossing");
  screen.Tap({62, 135});
  EXPECT_THAT(view->Info().names, ElementsAre("CAMP"));
  screen.Tap(kOpenGround);
  screen.ExpectTexts({"Cursor"});
  screen.ExpectTexts({"045°T   0.16km"});  // 85 pixels of 1.84 m.

  screen.Tap(PixelOf(kMuseum));
  EXPECT_THAT(view->Info().names, ElementsAre("Old Granary Hall", "High St"));
  PoiCategoryList categories(view->World().Set().search);
  for (std::size_t i = 0; i < categories.Count(); ++i) categories.SetShown(i, false);
  screen.Refresh();
  EXPECT_THAT(view->Info().names, ElementsAre("High St"));
}

TEST_F(MapPageTest, StripTakesThePlaceOfHiddenDataFields) {
  Open(4, Offset(kCrossroads, 100, 100));
  FromMenu({"Hide Map Info"});
  EXPECT_THAT(MenuLines(), Not(Contains("Customize")));
  EXPECT_THAT(screen.Texts(), ElementsAre("100m"));
  screen.Tap({200, 147});
  EXPECT_TRUE(screen.Shows("090°T"));
  screen.ExpectTidy("map-strip-leg");
  screen.Tap(PixelOf(Offset(kCrossroads, 100, 0)));
  EXPECT_THAT(screen.Texts(), ElementsAre("100m", "Mill Lane"));
  screen.Tap(PixelOf(kMuseum));
  EXPECT_THAT(screen.Texts(), ElementsAre("Old Granary Hall / High St"));
  screen.ExpectTidy("map-strip-name");

  FromMenu({"Show Map Info"});
  EXPECT_EQ(view->ActivePixel(), kCentre);
  EXPECT_TRUE(screen.Shows("Old Granary Hall"));
}

TEST_F(MapPageTest, GoToTakesThePointTheWaypointOrTheSpotOnWgs84) {
  Open();
  WriteSettings(setting::PrimaryDatum, 20);
  const LatLon camp = Offset(kCrossroads, -100, -100);
  const int campSlot = AddTestWaypoint("CAMP", camp);
  const LatLon street = view->Viewport().PositionAt({120, 60});
  const LatLon ground = view->Viewport().PositionAt(kOpenGround);
  EXPECT_THAT(MenuLines(), Not(Contains("Goto")));

  const std::tuple<LatLon, Point, int, std::string> cases[] = {
      {kMuseum, {2, -3}, kTemporaryGoToSlot, "To:Old Granary Hall"},
      {camp, {3, 3}, campSlot, "To:CAMP"},
      {street, {}, kMapPointSlot, "To:Mill Lane"},
      {ground, {}, kMapPointSlot, "To:Map pos"},
  };
  for (const auto& [position, miss, slot, title] : cases) {
    screen.Tap(PixelOf(position) + miss);
    FromMenu({"Goto"});
    ASSERT_EQ(GetTargetWaypoint(), slot) << title;
    EXPECT_EQ(FormatDestinationText(), title);
    EXPECT_LT(ComputeDistanceBearing(GetWaypoint(slot)->position, position).length, 1) << title;
    screen.Press(Key::Escape);
  }
  EXPECT_FALSE(GetWaypoint(kTemporaryGoToSlot));
  EXPECT_TRUE(ShowsSymbol(*BuiltInSymbol(0), PixelOf(ground)));
}

TEST_F(MapPageTest, AGoToLeadsToTheNearestWaypointAndToNoneThatIsHidden) {
  Open(5, Offset(kCrossroads, 300, 300));
  std::map<int, LatLon> pegs;
  for (int peg = 0; peg < 9; ++peg) {
    const LatLon position = Offset(kCrossroads, 300 + 8 * (peg / 3), 300 + 8 * (peg % 3));
    pegs.emplace(AddTestWaypoint("PEG" + std::to_string(peg), position), position);
  }
  for (const bool shown : {true, false}) {
    WriteSettings(setting::ShowWaypoints, shown);
    for (const auto& [slot, position] : pegs) {
      screen.Tap(PixelOf(position));
      screen.Do(GoToMapPosition);
      EXPECT_EQ(GetTargetWaypoint(), shown ? slot : kMapPointSlot);
      CancelGoTo();
    }
  }
}

TEST_F(MapPageTest, AGoToOnAJobFeatureLeadsToItsPointOrToTheWaypointOnItsLine) {
  Open();
  AddTestWaypoint("POST", kMuseum);
  std::optional<LatLon> point;
  plugins.selectJobFeature = [&](const MapWorld&, Point) { return PickedJobFeature{"Feature", point}; };
  screen.Tap(PixelOf(kMuseum) + Point{3, 3});
  const LatLon hydrant = Offset(kMuseum, 5, 5), cursor = view->GetActiveViewPosition();
  const struct {
    std::optional<LatLon> point;
    bool showsWaypoints;
    const char* destination;
    LatLon wanted;
  } cases[] = {
      {hydrant, true, "To:Feature", hydrant}, {{}, true, "To:POST", kMuseum}, {{}, false, "To:Feature", cursor}};
  for (const auto& [where, showsWaypoints, destination, wanted] : cases) {
    point = where;
    WriteSettings(setting::ShowWaypoints, showsWaypoints);
    screen.Press({Key::Up, Key::Down});
    FromMenu({"Goto"});
    EXPECT_EQ(FormatDestinationText(), destination);
    EXPECT_LT(ComputeDistanceBearing(GetWaypoint(*GetTargetWaypoint())->position, wanted).length, 1);
  }
}

TEST_F(MapPageTest, EnterOffersObjectsThenWaypointsUnlessAJobFeatureIsThere) {
  std::vector<std::string> opened;
  plugins.showObject = [&](const MapObject& object, LatLon) { opened.push_back(object.name); };
  plugins.showWaypoint = [&](int slot) { opened.emplace_back(GetWaypointName(slot)->View()); };
  plugins.showSelectedFeature = [&] { opened.emplace_back("feature"); };
  Open();
  for (const char* name : {"D", "B", "A", "C"}) AddTestWaypoint(name, kMuseum);

  screen.Tap(kOpenGround);
  screen.Press(Key::Enter);
  EXPECT_TRUE(screen.Front<MapPage>());
  screen.Tap(PixelOf(kMuseum));
  screen.Press(Key::Enter);
  EXPECT_THAT(screen.ListRows(), ElementsAre("Old Granary Hall", "High St", "A", "B", "C"));
  screen.ExpectTidy("map-pick-list");
  screen.Press({Key::Enter, Key::Enter});
  screen.Choose("B");

  plugins.selectJobFeature = [](const MapWorld&, Point) { return PickedJobFeature{"Hydrant"}; };
  screen.Press({Key::Up, Key::Enter});
  screen.ExpectTexts({"Hydrant"});
  EXPECT_THAT(opened, ElementsAre("Old Granary Hall", "B", "feature"));
}

TEST_F(MapPageTest, DataFieldsAreChangedInTurn) {
  Open();
  screen.Press(Key::Menu);
  screen.Choose("Customize");
  EXPECT_THAT(screen.ListRows(), ElementsAre("Customize Fields", "Street info"));
  screen.ExpectTidy("map-customize");
  screen.Press({Key::Enter, Key::Right, Key::Enter});
  screen.Choose("Heading");
  screen.ExpectTidy("map-editing-fields");
  for (const char* text : {"Distance", "Elevation"}) screen.TapText(text);
  EXPECT_EQ(ReadSettings(setting::MapPageFields[0]), NavFieldKind::Heading);
  screen.ExpectTexts({"Heading", "Elevation"});

  screen.Press({Key::Escape, Key::Right});
  EXPECT_TRUE(screen.Front<MapPage>() && view->CursorActive());
}

TEST_F(MapPageTest, StreetInfoNamesTheStreetsAheadAndGivesWayWhereThereAreNone) {
  Open(4, Offset(kCrossroads, 0, -400));
  WriteSettings(setting::MapPageFields[0], NavFieldKind::Speed);
  FromMenu({"Customize", "Street info"});
  screen.ExpectTexts({"High St"});
  for (const int west : {150, 120, 90, 60}) {
    DeliverFix(Offset(kCrossroads, 0, -west), 10, static_cast<float>(kHalfPi));
    screen.Refresh();
    screen.ExpectTexts({"High St", "Mill Lane"});
  }
  screen.ExpectTidy("map-street-info");
  DeliverFix(Offset(kCrossroads, 100, -100));
  screen.Refresh();
  screen.ExpectTexts({"Speed"});
}

TEST_F(MapPageTest, TerrainBringsProfilesAndTheElevationUnderTheCursor) {
  Open();
  view->World().SetRelief(std::make_unique<Slope>());
  DeliverFix(MakeFix(kCrossroads, 100 + 48));  // On the ground, as the geoid is 48 m above the ellipsoid.
  FromMenu({"Customize", "Terrain Project."});
  EXPECT_EQ(ReadSettings(setting::MapOrientation), MapOrientation::TrackUp);
  screen.Press(Key::Enter);
  screen.ExpectTexts({"Max:124.000m"});  // 132 pixels of 1.84 m.
  EXPECT_TRUE(ShowsColourNear(kPalette[5], {230, 295}, 0));
  EXPECT_FALSE(ShowsColourNear(kPalette[5], {40, 295}, 0));
  EXPECT_TRUE(ShowsColourNear(colour::Black, {2, 314}, 1)) << "the unit stands where the slope begins";
  screen.ExpectTidy("map-terrain-projection");

  FromMenu({"Customize", "Horiz. Profile"});
  screen.ExpectTexts({"Max:110.000m"});
  EXPECT_TRUE(ShowsColourNear(kPalette[1], {235, 300}, 0)) << "grey, for the terrain ends before the right edge";
  screen.ExpectTidy("map-horizontal-profile");
  DeliverFix(Offset(kCrossroads, -1500, 0));
  screen.Refresh();
  screen.ExpectTexts({"Max:-39.000m"});
  DeliverFix(kCrossroads);
  screen.Refresh();

  screen.Tap(kOpenGround);
  EXPECT_TRUE(screen.Shows("Elevation 111."));
  screen.Tap({60, 132});
  EXPECT_EQ(view->Info().profileObject.value().name, "High St");
  screen.Tap(PixelOf(kMuseum));
  EXPECT_EQ(view->Info().profileObject.value().name, "High St") << "the museum only covers it";
  screen.Tap(kOpenGround);
  EXPECT_FALSE(view->Info().profileObject);
}

TEST_F(MapPageTest, TheWayToTheCursorIsThatOfAGoTo) {
  const LatLon vancouver = Degrees(49.28, -123.12), halifax = Degrees(44.65, -63.57);
  Open(4, vancouver);
  WriteSettings(setting::NorthReference, NorthReference::Magnetic);
  ASSERT_TRUE(GoToWaypoint(AddTestWaypoint("HALIFAX", halifax)));
  screen.Do([&] { view->EnterCursorView(halifax); });
  EXPECT_EQ(FormatLegText(), *FormatNavField(NavFieldKind::Bearing) + "   " + *FormatNavField(NavFieldKind::Distance));
}

TEST_F(MapPageTest, AScreenThatBorrowsTheMapLeavesItAsItWas) {
  Open();
  screen.Tap(kCentre);
  const Surface before = screen.Picture();
  const MapView::State state = view->SaveView();
  const LatLon far = Degrees(-34, 151);
  screen.Do([&] {
    TheDesktop().Add<PopupWindow>().Add<MapWidget>();
    view->EnterCursorView(far);
    view->SetZoomLevel(7);
    view->SetReferencePosition(Offset(far, 3000, 0));
    view->SetScreenLines({.path = {Offset(far, 3000, 0), far}});
  });
  EXPECT_TRUE(FormatLegText().starts_with("180"));
  EXPECT_TRUE(ShowsSymbol(*BuiltInSymbol(0), PixelOf(Offset(far, 3000, 0))));

  screen.Do([&] { view->RestoreView(state); });
  screen.Press(Key::Escape);
  EXPECT_EQ(ReadSettings(setting::ZoomLevel), 4);
  EXPECT_TRUE(screen.Picture() == before);
}

}  // namespace
}  // namespace plotvista::test
