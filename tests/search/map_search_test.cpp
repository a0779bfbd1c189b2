#include "search/map_search.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

#include "base/code_page.h"
#include "base/text.h"
#include "tests/support/map_world/test_map_world.h"
#include "tests/support/maps/test_maps.h"
#include "tests/support/waypoints/test_waypoints.h"

namespace plotvista::test {
namespace {

using Kind = MapTopic::Kind;
using Names = std::vector<std::string>;
constexpr std::size_t kAll = 10000;

mkmap::SourceFeature Place(std::string name, std::string key, std::string value, LatLon position) {
  return {.tags = {{"name", name}, {key, value}}, .points = {ToMapPoint(position)}};
}

/// From west to east, so many metres from the crossroads.
mkmap::SourceFeature Street(std::string name, std::string highway, double north, double from, double to) {
  return {.tags = {{"name", name}, {"highway", highway}},
          .lines = {{ToMapPoint(Offset(kCrossroads, north, from)), ToMapPoint(Offset(kCrossroads, north, to))}}};
}

Names NamesOf(const SearchHits& hits) {
  Names names;
  for (const SearchHit& hit : hits) names.push_back(Windows1252ToUtf8(hit.name));
  return names;
}

Names TitlesOf(const std::vector<MapTopic>& topics) {
  Names titles;
  for (const MapTopic& topic : topics) titles.push_back(Windows1252ToUtf8(topic.title));
  return titles;
}

class MapSearch : public testing::Test, public TestMapWorld {
 protected:
  void Open(const Members& detailMap) {
    MountBuiltMap(ContainerSlot::Base);
    MountContainer(detailMap, ContainerSlot::Detail);
    set_ = &Load().Set();
  }
  void OpenWith(const std::vector<mkmap::SourceFeature>& features) { Open(ImportDetailMap(features)); }

  MapTopic Topic(Kind kind, std::string category = {}, std::string subcategory = {}) {
    const std::vector<MapTopic> topics = ListMapTopics(*set_);
    MapTopic topic = topics.at(std::ranges::find(topics, kind, &MapTopic::kind) - topics.begin());
    topic.category = std::move(category);
    topic.subcategory = std::move(subcategory);
    return topic;
  }
  SearchHits ByName(const MapTopic& topic, std::string_view prefix, std::size_t limit = kAll) {
    return FindMapObjectsByName(*set_, topic, Utf8ToWindows1252(prefix), kCrossroads, limit);
  }

  MapSet* set_ = nullptr;
};

TEST_F(MapSearch, MatchesPrefixesWithoutRegardToCase) {
  OpenWith({Street("Elm Road", "residential", 0, 0, 100), Street("elm close", "service", 100, 0, 100),
            Street("Éperon", "residential", 200, 0, 100), Street("Ash Way", "primary", 300, 0, 100),
            Place("Elm Inn", "amenity", "pub", kCrossroads)});
  const std::pair<const char*, Names> cases[] = {{"", {"Ash Way", "elm close", "Elm Road", "Éperon"}},
                                                 {"ELM", {"elm close", "Elm Road"}},
                                                 {"elm road", {"Elm Road"}},
                                                 {"ép", {"Éperon"}},
                                                 {"Elm Roads", {}},
                                                 {"ÿ", {}}};
  for (const auto& [prefix, names] : cases) EXPECT_EQ(NamesOf(ByName(Topic(Kind::Streets), prefix)), names) << prefix;
  EXPECT_EQ(NamesOf(ByName(Topic(Kind::Streets), "", 2)), (Names{"Ash Way", "elm close"}));
}

TEST_F(MapSearch, JoinsThePiecesOfAStreetButNotItsNamesakeElsewhere) {
  // The short piece links two that lie too far apart by themselves.
  OpenWith({Street("High St", "residential", 50, -1000, 0), Street("High St", "service", 50, 400, 600),
            Street("High St", "primary", 50, 1000, 1800), Street("High St", "residential", 5000, 0, 3000)});
  const SearchHits named = ByName(Topic(Kind::Streets), "high");
  ASSERT_EQ(named.size(), 2u);
  EXPECT_LT(MetresBetween(named[0].position, Offset(kCrossroads, 50, -500)), 3);
  EXPECT_LT(MetresBetween(named[1].position, Offset(kCrossroads, 5000, 1500)), 3);

  const SearchHits near = FindNearestMapObjects(*set_, Topic(Kind::Streets), Offset(kCrossroads, 0, 1200), kAll);
  ASSERT_EQ(near.size(), 2u);
  EXPECT_LT(MetresBetween(near[0].position, Offset(kCrossroads, 50, 1200)), 3);
  EXPECT_EQ(near[0].description, "Main Roads");
}

TEST_F(MapSearch, NarrowsPointsOfInterestDownAndKeepsNamesakesApart) {
  OpenWith({Place("Bella", "amenity", "restaurant", Offset(kCrossroads, 90, 0)),
            Place("Bella", "amenity", "restaurant", Offset(kCrossroads, 0, -60)),
            Place("Bell", "amenity", "pub", Offset(kCrossroads, 20, 0)),
            Place("Belfry", "tourism", "museum", Offset(kCrossroads, 0, 10))});
  const MapTopic food = Topic(Kind::PointsOfInterest, "Food & Drink");
  const MapTopic restaurants = Topic(Kind::PointsOfInterest, "Food & Drink", "Restaurant");
  EXPECT_EQ(TitlesOf(ListSubtopics(*set_, food)), (Names{"Café", "Fast Food", "Pub", "Restaurant"}));
  EXPECT_TRUE(ListSubtopics(*set_, restaurants).empty());

  EXPECT_EQ(NamesOf(ByName(Topic(Kind::PointsOfInterest), "bel")), (Names{"Belfry", "Bell", "Bella", "Bella"}));
  EXPECT_EQ(NamesOf(FindNearestMapObjects(*set_, food, kCrossroads, 2)), (Names{"Bell", "Bella"}));
  const SearchHits hits = ByName(restaurants, "", 1);
  ASSERT_EQ(hits.size(), 1u);
  EXPECT_NEAR(MetresBetween(hits[0].position, kCrossroads), 60, 2);
  EXPECT_EQ(hits[0].description, "Restaurant");
}

TEST_F(MapSearch, FindsTheTownsOfAllMapsOnceAndAcrossTheDateLine) {
  OpenWith({Place("Suva", "place", "city", Degrees(-18.14, 178.44)),
            Place("Lami", "place", "village", Degrees(-18.11, 178.41))});
  const MapTopic cities = Topic(Kind::Cities);
  EXPECT_EQ(cities.groups.size(), 2u);
  EXPECT_EQ(NamesOf(ByName(cities, "Suva")), Names{"Suva"});
  EXPECT_EQ(NamesOf(ByName(cities, "Paris")), Names{"Paris"});
  EXPECT_EQ(NamesOf(FindNearestMapObjects(*set_, cities, Degrees(-18.2, -179.9), 2)), (Names{"Suva", "Lami"}));

  // Near a pole, and from the far side of the earth, the order is still that of the distances.
  for (const LatLon origin : {Degrees(89.9, 20), Degrees(-60, -120), Degrees(70, 179)}) {
    SearchHits all = ByName(cities, "");
    std::ranges::sort(all, {}, [origin](const SearchHit& hit) { return MetresBetween(origin, hit.position); });
    all.resize(10);
    EXPECT_EQ(NamesOf(FindNearestMapObjects(*set_, cities, origin, 10)), NamesOf(all));
  }
}

TEST_F(MapSearch, FindsTheNearestOfManyPlaces) {
  std::mt19937 random(1);
  const auto metres = [&random] { return std::uniform_real_distribution(0.0, 3000.0)(random); };
  std::vector<mkmap::SourceFeature> features;
  std::vector<LatLon> restaurants;
  for (int i = 0; i < 600; ++i) {
    const double north = metres();
    const LatLon place = Offset(kCrossroads, north, metres());
    features.push_back(Place("Elm Inn", "amenity", i % 2 == 0 ? "restaurant" : "pub", place));
    if (i % 2 == 0) restaurants.push_back(place);
  }
  OpenWith(features);
  const MapTopic topic = Topic(Kind::PointsOfInterest, "Food & Drink", "Restaurant");

  for (const LatLon origin : {Offset(kCrossroads, 1500, 1500), Offset(kCrossroads, -200, 2800), Degrees(43.7, 7.4)}) {
    std::vector<float> distances;
    for (const LatLon place : restaurants) distances.push_back(MetresBetween(origin, place));
    std::ranges::sort(distances);
    const SearchHits hits = FindNearestMapObjects(*set_, topic, origin, 20);
    ASSERT_EQ(hits.size(), 20u);
    for (std::size_t i = 0; i < hits.size(); ++i) EXPECT_NEAR(MetresBetween(origin, hits[i].position), distances[i], 1);
  }
}

}  // namespace
}  // namespace plotvista::test
