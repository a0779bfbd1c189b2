#include "mapstore/elevation/tile_codec.h"

#include <gtest/gtest.h>

#include <numeric>
#include <random>

#include "mapstore/elevation/tile_huffman.h"
#include "tests/support/maps/map_members.h"
#include "tools/mkmap/encode/elevation_encoder.h"

namespace plotvista {
namespace {

using test::FromHex;

std::string Repeated(const std::string& text, int times) { return times == 0 ? "" : text + Repeated(text, times - 1); }

/// A plain of 100 m typed in by hand. All details are zero runs, but for the second value of the finest D1 band.
Bytes HandMadeStream(const std::string& corrections, const std::string& firstCodes = "FF 00 02") {
  const std::string headers =
      "02 0800 1300" + Repeated("01 1000", 2) + Repeated("01 0400", 3) + Repeated("01 0100", 6) + "00 00 00";
  const std::string finestD1 = firstCodes + Repeated("01", 15) + "F1";  // 1 + 1 + 254 + 15 x 255 + 15 values.
  const std::string zeroRuns = Repeated("00", 2 * 16 + 3 * 4 + 3) + "C0 C0 C0";
  return FromHex("00" + headers + finestD1 + zeroRuns + Repeated("0000", 3 * 16) + Repeated("6400", 16) + corrections);
}

TEST(TileCodec, HuffmanCodesAreCanonical) {
  // 00 is 0, 010 is -1, 1000 is 2, and the end takes 11 bits.
  Bytes stream(4);
  const Bytes compressed = mkmap::HuffmanCompress(Bytes{0, 255, 2});
  EXPECT_EQ(compressed[0], 0b00'010'100);
  EXPECT_EQ(compressed.size(), 3U);
  EXPECT_EQ(HuffmanExpandTile(compressed, stream), 3U);
  EXPECT_EQ(stream, (Bytes{0, 255, 2, 0}));
  EXPECT_EQ(TileHuffmanCodes()[106].bits, 0x1FFFU);

  EXPECT_FALSE(HuffmanExpandTile(ByteSpan(compressed).first(2), stream));
  EXPECT_FALSE(HuffmanExpandTile(compressed, MutableByteSpan(stream).first(2)));
}

TEST(TileCodec, TilesWithVoidsAndCliffsComeBackExactly) {
  std::mt19937 random(2);
  ElevationTile tile, decoded;
  for (std::int16_t& sample : tile)
    sample = random() % 9 == 0 ? kMissingElevation : static_cast<std::int16_t>(random());
  const Bytes stream = mkmap::EncodeTileStream(tile);
  Bytes expanded(32784);
  ASSERT_EQ(HuffmanExpandTile(mkmap::HuffmanCompress(stream), expanded), expanded.size());
  ASSERT_TRUE(DecodeTileStream(expanded, decoded));
  EXPECT_EQ(decoded, tile);
}

TEST(TileCodec, DecodesValueTablesZeroRunsAndCorrections) {
  ElevationTile tile;
  ASSERT_TRUE(DecodeTileStream(HandMadeStream("03  0020 04  0100 FB"), tile));
  EXPECT_EQ(tile[0x2000], 105);
  EXPECT_EQ(tile[0x2001], 94);
  // D1 runs by columns, so its second value is the difference of the first two samples in rows 2 and 3.
  EXPECT_EQ(tile[2 * kTileSize], 104);
  EXPECT_EQ(tile[2 * kTileSize + 1], 96);
  EXPECT_EQ(tile[2], 100);
  // The predictor's rounding tilts the plain a little. The sum is that of a separate implementation in Python.
  EXPECT_EQ(std::accumulate(tile.begin(), tile.end(), 0), 1650954 + 5 - 6);
}

TEST(TileCodec, RefusesMalformedStreams) {
  ElevationTile tile;
  const Bytes sound = HandMadeStream("");
  ASSERT_TRUE(DecodeTileStream(sound, tile));
  EXPECT_FALSE(DecodeTileStream(ByteSpan(sound).first(sound.size() - 1), tile));
  EXPECT_FALSE(DecodeTileStream(HandMadeStream("", "FF 00 01"), tile)) << "a run past the band's end";
  EXPECT_FALSE(DecodeTileStream(HandMadeStream("", "FF 00 03"), tile)) << "too few values";
  EXPECT_FALSE(DecodeTileStream(HandMadeStream("00 0040 02"), tile)) << "a correction past the tile";
  EXPECT_FALSE(DecodeTileStream(HandMadeStream("00 FFFF 02"), tile)) << "a correction before the tile";
}

}  // namespace
}  // namespace plotvista
