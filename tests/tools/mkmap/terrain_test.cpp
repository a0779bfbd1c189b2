#include <gmock/gmock.h>

#include "tools/mkmap/import/height_grid.h"
#include "tools/mkmap/import/sea.h"

namespace plotvista::mkmap {
namespace {

TEST(HeightGrid, PutsEachHeightInTheMiddleOfItsCell) {
  std::istringstream file(
      "ncols 3\r\nNROWS 2\r\nxllcorner 10\r\nyllcorner -21\r\ncellsize 0.5\r\nNODATA_value -1\r\n10 20 -1\r\n30 40.5 "
      "50\r\n");
  const Result<HeightGrid> grid = ReadHeightGrid(file);
  EXPECT_EQ(grid->HeightAt(10.25, -20.25), 10);
  EXPECT_EQ(grid->HeightAt(10.5, -20.5), 25.125);
  EXPECT_EQ(grid->HeightAt(11.25, -20.75), 50);
  EXPECT_FALSE(grid->HeightAt(11, -20.5));
  EXPECT_FALSE(grid->HeightAt(10.2, -20.5));
}

TEST(HeightGrid, SaysWhatIsWrong) {
  const std::string size = "ncols 2 nrows 2 ", header = size + "xllcenter 1 yllcenter 2 cellsize 0.1 ";
  const std::pair<std::string, const char*> cases[] = {
      {"", "header needs"},
      {"II* x", "no ESRI ASCII grid"},
      {size + "xllcorner 500000 yllcorner 5400000 cellsize 1 1 2 3 4", "not in degrees"},
      {header + "nrows 1e12", "columns and rows"},
      {header + "1 2 3", "row 2 has no height in metres in column 2"},
      {header + "1 -32768 3 4", "row 1"},
      {header + "1 2 3 4 5", "more heights"},
  };
  for (const auto& [text, message] : cases) {
    std::istringstream file(text);
    EXPECT_THAT(ReadHeightGrid(file).Error().message, testing::HasSubstr(message));
  }
}

/// A picture of the box from (0, 0) to (6, 3), with a wave for each square whose middle is sea.
std::string SeaBeside(std::vector<MapPath> coasts) {
  const std::vector<MapPath> rings = CloseCoastlines(std::move(coasts), {{0, 0}, {6, 3}});
  std::string picture;
  for (double y = 0.5; y < 3; ++y, picture += '|') {
    for (double x = 0.5; x < 6; ++x) {
      bool wet = false;
      for (const MapPath& ring : rings) {
        for (std::size_t i = 0; i < ring.size(); ++i) {
          const MapPoint a = ring[i], b = ring[(i + 1) % ring.size()];
          wet ^= (a.y > y) != (b.y > y) && x < a.x + (y - a.y) / (b.y - a.y) * (b.x - a.x);
        }
      }
      picture += wet ? '~' : '#';
    }
  }
  return picture;
}

TEST(CloseCoastlines, PutsTheSeaToTheRight) {
  const MapPath island = {{4, 1}, {4, 2}, {5, 2}, {5, 1}, {4, 1}};
  EXPECT_EQ(SeaBeside({}), "######|######|######|");
  EXPECT_EQ(SeaBeside({{{2, 1}, {2, 0.2}}, {{2, 2.9}, {2, 1}}, island, island}), "##~~~~|##~~#~|##~~~~|");
  EXPECT_EQ(SeaBeside({{{2, 0}, {2, 1}, {0, 1}}}), "~~####|######|######|");
  EXPECT_EQ(SeaBeside({{{2, 3}, {2, 0}}, {{4, 0}, {4, 3}}}), "##~~##|##~~##|##~~##|");
  EXPECT_EQ(SeaBeside({{{2, 0}, {2, 3}}, {{4, 3}, {4, 0}}}), "~~##~~|~~##~~|~~##~~|");
  EXPECT_EQ(SeaBeside({island}), "~~~~~~|~~~~#~|~~~~~~|");
}

}  // namespace
}  // namespace plotvista::mkmap
