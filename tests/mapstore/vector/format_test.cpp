// Every byte here is typed in by hand, so that the reader cannot share a mistake with the writer.

#include <gmock/gmock.h>

#include "mapstore/vector/point_readers.h"
#include "mapstore/vector/shape_readers.h"
#include "tests/mapstore/vector/layer_fixture.h"

namespace plotvista {
namespace {

using test::FromHex;
using testing::ElementsAre;
using Points = std::vector<UnitPoint>;

// Map 9, points, 2 levels over (0, 0)-(1024, 1024), scales 0.5 and 0.25, origin (-2, 1), cells 1 to 37.
constexpr char kPackedHeader[] =
    "4b565054 01000000 0900 000000c0 0000ff43 0000803f 00808043 0200 04000000"
    "000000000000e03f 000000000000d03f 000000c0 0000803f 00000000 00000000 00040000 00040000"
    "0b 00 1e000000 01000000 25000000 0000";
constexpr char kAlignedHeader[] =
    "4b565054 01000080 000000000000e03f 000000000000d03f 000000c0 0000803f"
    "00000000 00000000 00040000 00040000 000000c0 0000ff43 0000803f 00808043"
    "04000000 1e000000 01000000 25000000 0200 0900 0b 000000";
constexpr char kBlocks[] =
    // At 88, the root. Box code 0x00: four whole values.
    "0100 0000  1400 00 e8030000 05000000 e8030000 05000000 0001"
    // At 113, cell 7: shifted, level 1, row 0, column 1, so its clipped corner is (256, 0). Slot 1 is free.
    "0300 0100 0100  1400 ff 0002  1600 5a 0a 14 0100 0200 20033412  000000"
    // At 140, cell 37: shifted, level 2, row 1, column 1, with its corner at (128, 128).
    "0100 0000  1400 a5 0001 0200 03 04 0004";
constexpr char kIndex[] =
    "01000000 58000000 19000000  05000000 58000000 03000000  07000000 71000000 1b000000  25000000 8c000000 0f000000";

test::Members HandTypedLayer(const std::string& header) {
  return {{"layer.lay", FromHex(header + kBlocks)}, {"layer.clt", FromHex(kIndex)}};
}

using MapDbFormat = test::LayerTest;

TEST_F(MapDbFormat, ReadsBothHeaderLayouts) {
  for (const char* header : {kPackedHeader, kAlignedHeader}) {
    ASSERT_TRUE(Load(HandTypedLayer(header)));
    EXPECT_EQ(set_->GetDatabase(0)->Header().boundingBox, (MapRect{{-2, 1}, {510, 257}}));
    const FeatureAddress root{9, 1, 1}, second{9, 7, 2}, third{9, 7, 3}, deep{9, 37, 1};
    ASSERT_THAT(Find({test::kWholeWorld}), ElementsAre(root, second, third, deep));
    EXPECT_EQ(set_->ReadFeature(root)->As<PointFeatureReader>().GetPosition(), (MapPoint{498, 2.25}));
    EXPECT_EQ(set_->ReadFeature(second)->Box(), (UnitBox{{256, 0}, {256, 0}}));
    EXPECT_EQ(set_->ReadFeature(third)->Box(), (UnitBox{{266, 20}, {267, 22}}));
    EXPECT_EQ(set_->ReadFeature(third)->GetFeatureId(), 0x20001234u);
    EXPECT_EQ(set_->ReadFeature(deep)->Box(), (UnitBox{{384, 130}, {387, 134}}));
    EXPECT_THAT(Find({{{100, 0}, {126, 1}}}), ElementsAre(second)) << "the rectangle only touches the cell";

    for (const FeatureAddress none :
         {FeatureAddress{9, 7, 1}, {9, 7, 4}, {9, 5, 1}, {9, 6, 1}, {9, 0, 1}, {9, 99, 1}, {8, 1, 1}}) {
      EXPECT_FALSE(set_->ReadFeature(none));
    }
    EXPECT_EQ(set_->GapCount(), 0u);
  }
}

TEST_F(MapDbFormat, TellsABadHeaderFromABadBlock) {
  enum class Outcome { Refused, InError, Fine };
  const struct {
    const char* fault;
    std::size_t member;
    std::size_t offset;
    const char* bytes;
    Outcome outcome;
    std::size_t found = 0;
  } cases[] = {{"magic", 0, 0, "00", Outcome::Refused},
               {"version 2", 0, 4, "02", Outcome::Refused},
               {"16 levels", 0, 26, "10", Outcome::Refused},
               {"cells without width", 0, 26, "0b", Outcome::Refused},
               {"scale 0", 0, 38, "0000", Outcome::Refused},
               {"scale not a number", 0, 46, "f87f", Outcome::Refused},
               {"cell range reversed", 0, 78, "30", Outcome::Fine, 4},
               {"cell range from 7", 0, 78, "07", Outcome::Fine, 3},
               {"record length 18", 0, 92, "12", Outcome::InError, 3},
               {"record beyond the block", 0, 92, "15", Outcome::InError, 3},
               {"a record too few", 0, 113, "04", Outcome::InError, 2},
               {"a record too many", 0, 113, "02", Outcome::InError, 2},
               {"free slot outside", 0, 117, "04", Outcome::InError, 2},
               {"block beyond the member", 1, 44, "ffffffff", Outcome::InError, 3},
               {"index out of order", 1, 12, "08", Outcome::InError, 0}};
  for (const auto& [fault, member, offset, bytes, outcome, found] : cases) {
    SCOPED_TRACE(fault);
    test::Members members = HandTypedLayer(kPackedHeader);
    std::ranges::copy(FromHex(bytes), members[member].content.begin() + offset);
    EXPECT_EQ(Load(members), outcome != Outcome::Refused);
    EXPECT_EQ(Find({test::kWholeWorld}).size(), found);
    EXPECT_EQ(set_->GapCount() > 0, outcome == Outcome::InError);
  }
}

TEST(CellGrid, NumbersMainAndShiftedCellsLevelByLevel) {
  const CellGrid grid({{100, 200}, {180, 240}}, 2);
  EXPECT_EQ(grid.CellCount(), 55u);
  EXPECT_EQ(grid.CellBox(3), (UnitBox{{140, 200}, {180, 220}}));
  EXPECT_EQ(grid.CellBox(10), (UnitBox{{120, 210}, {160, 230}}));
  EXPECT_EQ(grid.CellBox(19), (UnitBox{{100, 210}, {120, 220}}));
  EXPECT_EQ(grid.CellBox(55), (UnitBox{{170, 235}, {180, 240}}));
  EXPECT_EQ(grid.SmallestCellHolding({{139, 219}, {141, 221}}), 43u);
  EXPECT_EQ(grid.SmallestCellHolding({{110, 201}, {170, 202}}), 1u);

  for (const UnitBox box : {UnitBox{{140, 220}, {140, 220}}, {{-5000, -5000}, {100, 200}}, {{111, 206}, {150, 900}}}) {
    std::vector<CellNumber> meeting, walked;
    for (CellNumber cell = 1; cell <= grid.CellCount(); ++cell) {
      if (grid.CellBox(cell).Meets(box)) meeting.push_back(cell);
    }
    for (auto cell = grid.NextCellMeeting(box, 1); cell; cell = grid.NextCellMeeting(box, *cell + 1)) {
      walked.push_back(*cell);
    }
    EXPECT_EQ(walked, meeting);
  }
}

constexpr UnitBox kBox{{100, 200}, {110, 220}};

std::unique_ptr<FeatureReader> Decode(GeometryKind kind, std::string_view payload, std::uint32_t version = 1,
                                      UnitBox box = kBox) {
  std::unique_ptr<FeatureReader> reader = CreateFeatureReader(kind);
  const Bytes bytes = FromHex(payload);
  return reader->Open({.version = version, .kind = kind}, 1, {box, bytes}) ? std::move(reader) : nullptr;
}

TEST(FeaturePayload, GivesIdsAndExtensions) {
  const struct {
    GeometryKind kind;
    const char* payload;
    std::optional<std::uint32_t> id;
    int subtype;
    const char* text = "";
    std::optional<FeatureAttributes> attributes;
  } cases[] = {{GeometryKind::Point, "20", {}, 0xFF},
               {GeometryKind::Point, "2007 01", {}, 7},
               {GeometryKind::Point, "2007 010203", 0x20000201, 7},
               {GeometryKind::Point, "ff07 01020304", 0xFF030201, 7},
               {GeometryKind::Point, "f807 01020304", {}, 7},
               {GeometryKind::Point, "fb07 4869", {}, 7, "Hi"},
               {GeometryKind::Point, "fe07 01020304 0509 4869", 0x04030201, 7, "Hi", FeatureAttributes{5, 9}},
               {GeometryKind::Poi, "010203", {}, 0xFF},
               {GeometryKind::Poi, "0102 0304", 0x03000004, 2},
               {GeometryKind::Poi, "0102 030405", 0x03000405, 2},
               {GeometryKind::Poi, "0102 03040506", 0x06050403, 2},
               {GeometryKind::Box, "0005 0102 0304", {}, 5},
               // No vertex remains, so these zeros are the id and not the mark of wider deltas.
               {GeometryKind::Line, "0107 0280 0000", 0x01000000, 7}};
  for (const auto& [kind, payload, id, subtype, text, attributes] : cases) {
    SCOPED_TRACE(payload);
    const auto feature = Decode(kind, payload);
    ASSERT_TRUE(feature);
    EXPECT_EQ(feature->GetFeatureId(), id);
    EXPECT_EQ(feature->Subtype(), subtype);
    EXPECT_EQ(feature->Text(), text);
    EXPECT_EQ(feature->Attributes(), attributes);
  }
  const auto objectOf = [](const char* payload) {
    return Decode(GeometryKind::Box, payload)->As<BoxFeatureReader>().ObjectNumber();
  };
  EXPECT_EQ(objectOf("0005 0102 03"), std::nullopt);
  EXPECT_EQ(objectOf("0005 0102 0304"), 0x0201u);
  EXPECT_EQ(objectOf("0005 0102 0304 0506"), 0x02010605u);
  EXPECT_FALSE(CreateFeatureReader(GeometryKind{14}));
}

TEST(FeaturePayload, GivesLinesInEveryCoding) {
  const struct {
    const char* payload;
    Points points;
    std::uint32_t version = 1;
    UnitBox box = kBox;
  } cases[] = {{"0000 0200 69000000 cd000000 05fb", {{105, 205}, {110, 200}}},
               {"0000 0220 0100 0200 0000 0001 ffff", {{101, 202}, {357, 201}}},
               {"0000 0240 01 02 0000 00000000 00000100 ffffffff", {{101, 202}, {65536, -1}}},
               {"0000 0360 0000 0102", {{100, 200}, {100, 200}, {101, 202}}, 0},
               {"0000 0260 0000", {{5, 5}, {5, 5}}, 1, {{5, 5}, {5, 5}}},
               {"0000 0380 0304", {{100, 200}, {103, 204}, {110, 220}}},
               {"0000 02a0", {{110, 220}, {100, 200}}},
               {"0000 02c0", {{100, 220}, {110, 200}}},
               {"0000 02e0", {{110, 200}, {100, 220}}}};
  for (const auto& [payload, points, version, box] : cases) {
    const auto line = Decode(GeometryKind::Line, payload, version, box);
    ASSERT_TRUE(line) << payload;
    EXPECT_TRUE(std::ranges::equal(line->As<LineFeatureReader>().Points(), points)) << payload;
  }
}

TEST(FeaturePayload, GivesAnAreaWithAHole) {
  const auto feature = Decode(GeometryKind::Area,
                              "0207 0700 02c0 0580"
                              "0a00 0014 f600"                 // From the box's corner, in byte deltas.
                              "0202 0000 0400 0000 0000 0400"  // From an offset, in word deltas.
                              "00 01000101 010100  3412");
  ASSERT_TRUE(feature);
  const auto& area = feature->As<AreaFeatureReader>();
  ASSERT_EQ(area.Rings().size(), 2u);
  EXPECT_TRUE(
      std::ranges::equal(area.Rings()[0].points, Points{{100, 200}, {110, 200}, {110, 220}, {100, 220}, {100, 200}}));
  EXPECT_TRUE(std::ranges::equal(area.Rings()[1].points, Points{{102, 202}, {106, 202}, {106, 206}, {102, 202}}));
  EXPECT_TRUE(std::ranges::equal(area.Rings()[0].edgeVisible, Bytes{1, 0, 1, 1}));
  EXPECT_TRUE(std::ranges::equal(area.Rings()[1].edgeVisible, Bytes{1, 1, 0}));
  EXPECT_EQ(area.TotalPoints(), 9u);
  EXPECT_EQ(area.GetFeatureId(), 0x02001234u);
  EXPECT_TRUE(area.ContainsPoint({103, 205}));
  EXPECT_FALSE(area.ContainsPoint({105, 203}));

  const auto padded = Decode(GeometryKind::Area, "0207 0300 01c0 0a00 0014 01 ee 3412");
  EXPECT_EQ(padded->GetFeatureId(), 0x02001234u);
}

TEST(FeaturePayload, ThatBeliesItsCountsIsAnError) {
  for (const char* line : {"000002", "0000 0060", "0000 0180", "0000 0360 0101", "0000 0200 01020304"}) {
    EXPECT_FALSE(Decode(GeometryKind::Line, line)) << line;
  }
  for (const char* area : {"0000 0300 00c0 0a00 0014 01", "0000 0300 01c0 0a00 0014", "0000 0300 01c0 0a00 0014 00 01",
                           "0000 0400 03c0 04c0 02c0 0101 0101 0101 0101 01", "0000 0200 02c0 ffff 0101 01",
                           "0000 0000 01c0 01", "0000 0200 ffff"}) {
    EXPECT_FALSE(Decode(GeometryKind::Area, area)) << area;
  }
}

}  // namespace
}  // namespace plotvista
