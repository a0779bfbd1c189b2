#include <gtest/gtest.h>

#include <cmath>
#include <random>

#include "base/text.h"
#include "mapstore/config/map_info.h"
#include "mapview/art/map_art.h"
#include "mapview/labels/label_segments.h"
#include "mapview/labels/shields.h"
#include "mapview/labels/street_name_placer.h"

namespace plotvista {
namespace {

constexpr Rect kView = Rect::At({0, 0}, 240, 300);

LabelRecord Label(LabelKind kind, Point anchor, std::string text, int priority = 0) {
  return {.kind = kind, .anchor = anchor, .range = {anchor, anchor}, .text = std::move(text), .priority = priority};
}

LabelManager Resolved(const std::vector<LabelRecord>& candidates) {
  LabelManager manager;
  manager.Reset(kView);
  for (const LabelRecord& label : candidates) manager.AddLabel(label);
  manager.Resolve();
  return manager;
}

TEST(LabelManager, NoTwoLabelsOverlapHoweverCrowded) {
  std::mt19937 random(3);
  const auto anywhere = [&] { return Point{static_cast<int>(random() % 240), static_cast<int>(random() % 300)}; };
  for (int round = 0; round < 20; ++round) {
    std::vector<LabelRecord> candidates;
    for (int i = 0; i < 300; ++i) {
      candidates.push_back(Label(static_cast<LabelKind>(i % 3), anywhere(), Format("Place %d", i % 70), i % 5));
      candidates.back().range.to = anywhere();
    }
    const LabelCollection labels = Resolved(candidates).Labels();
    EXPECT_GE(labels.size(), 20U) << "there is room for the point labels at least";
    for (const LabelRecord& a : labels) {
      for (const LabelRecord& b : labels) ASSERT_TRUE(&a == &b || !a.Box().Overlaps(b.Box()));
    }
  }
}

TEST(LabelManager, NeighboursMoveApartButDuplicatesAndTheLesserGo) {
  using enum LabelKind;
  EXPECT_EQ(Resolved({Label(Point, {100, 60}, "Eastcote"), Label(Point, {104, 63}, "Westwick")}).Labels().size(), 2U);
  EXPECT_EQ(Resolved({Label(Line, {100, 60}, "A7"), Label(Line, {100, 80}, "A7")}).Labels().size(), 1U);

  const LabelCollection acrossTheSeam =
      Resolved({Label(Line, {100, 148}, "minor", 1), Label(Line, {100, 152}, "major", 2)}).Labels();
  ASSERT_EQ(acrossTheSeam.size(), 1U);
  EXPECT_EQ(acrossTheSeam[0].text, "major");
}

TEST(LabelManager, AFullHalfKeepsTheLabelsNearestTheCentre) {
  LabelManager manager;
  manager.Reset(kView);
  for (int i = 0; i < 10; ++i) ASSERT_TRUE(manager.AddLabel(Label(LabelKind::Point, {119, 50 + i}, "a")));
  EXPECT_FALSE(manager.AddLabel(Label(LabelKind::Point, {119, 50}, "as far")));
  EXPECT_TRUE(manager.AddLabel(Label(LabelKind::Point, {119, 50}, "as far, but greater", 1)));
  EXPECT_TRUE(manager.AddLabel(Label(LabelKind::Point, {119, 299}, "other half")));
  EXPECT_FALSE(manager.AddLabel(Label(LabelKind::Point, {240, 299}, "outside")));
}

TEST(Shields, AreChosenByClassOrByText) {
  const MapInfo plain, street{.versionNumber = 1000, .type = MapType::StreetRoute}, own{.highwayShield = {{7, 4}}};
  const struct {
    const char* name;
    RoadIdentity road;
    std::optional<Shield> shield;
    const char* text;
  } cases[] = {
      {"I-95", {&plain, 18}, Shield::Interstate, "95"},
      {"US101", {}, Shield::Us, "101"},
      {"S-7", {}, Shield::State, "7"},
      {"AB-1", {}, Shield::ByLength, "AB-1"},
      {"1A2", {}, Shield::ByLength, "1A2"},
      {"12B", {}, std::nullopt, "12B"},
      {"US", {}, std::nullopt, "US"},
      {"I-1234567", {}, std::nullopt, "I-1234567"},
      {"Main", {&street, 18}, Shield::Interstate, "Main"},
      {"A1", {&street, 19}, std::nullopt, "A1"},
      {"Route 66", {&own, 7}, Shield::ByLength, "66"},
      {"A1", {&own, 8}, std::nullopt, "A1"},
  };
  for (const auto& [name, road, shield, text] : cases) {
    LabelRecord label{.text = name};
    EXPECT_EQ(ClassifyShield(label, road), shield.has_value()) << name;
    EXPECT_EQ(label.text, text);
    EXPECT_EQ(label.style.picture, shield ? &ShieldPicture(*shield, label.text.size()) : nullptr) << name;
  }
}

TEST(LabelSegments, AFitFollowsAStraightStretchAndStopsAtACorner) {
  const std::vector<Point> road{{0, 0}, {20, 22}, {40, 40}, {80, 80}, {120, 40}};
  EXPECT_EQ(FitLabelSegment(road, 2, 25), (Segment{{0, 0}, {80, 80}}));
  EXPECT_EQ(FitLabelSegment(road, 4, 25), std::nullopt);
}

TEST(StreetNamePlacer, TheRarerNameWinsACrossingAndAllGiveWayToLabels) {
  StreetNamePlacer placer;
  placer.Reset(kView);
  placer.AddCandidate("High Street", {{60, 100}, {180, 100}});
  placer.AddCandidate("High Street", {{60, 200}, {180, 200}});
  placer.AddCandidate("Mill Road", {{120, 50}, {120, 150}});
  placer.AddCandidate("Vine Terrace", {{-2'000'000'000, 250}, {2'000'000'000, 250}});
  placer.AddCandidate("Towpath", {{60, 20}, {180, 20}});
  EXPECT_FALSE(placer.AddCandidate("Nowhere", {{5, 5}, {5, 5}}));
  placer.ResolveAll(Resolved({Label(LabelKind::Line, {120, 22}, "B12")}));

  ASSERT_EQ(placer.PlacesOf("High Street").size(), 1U);
  const Segment high = placer.PlacesOf("High Street")[0], mill = placer.PlacesOf("Mill Road").at(0);
  EXPECT_EQ(high.from.y, 200);
  EXPECT_NEAR(high.to.x - high.from.x, TextWidth("High Street", map_font::Label), 1);
  EXPECT_GT(mill.from.y, mill.to.y) << "a vertical name reads upward";
  EXPECT_EQ(placer.PlacesOf("Vine Terrace").size(), 1U);
  EXPECT_TRUE(placer.PlacesOf("Towpath").empty());
}

TEST(StreetNamePlacer, ParallelNamesKeepHalfTheDiagonalOfACharacterApart) {
  StreetNamePlacer placer;
  placer.Reset(kView);
  const int half = std::hypot(placer.CharacterWidth(), placer.CharacterHeight()) / 2;  // Rounded down.
  for (const int gap : {half, half + 1}) {
    placer.Reset(kView);
    placer.AddCandidate("High Street", {{60, 100}, {180, 100}});
    placer.AddCandidate("Mill Road", {{60, 100 + gap}, {180, 100 + gap}});
    placer.ResolveAll(Resolved({}));
    EXPECT_EQ(placer.PlacesOf("High Street").size() + placer.PlacesOf("Mill Road").size(), gap > half ? 2U : 1U);
  }
}

}  // namespace
}  // namespace plotvista
