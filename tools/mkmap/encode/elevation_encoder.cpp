#include "tools/mkmap/encode/elevation_encoder.h"

#include <algorithm>
#include <limits>

#include "mapstore/elevation/tile_huffman.h"

namespace plotvista::mkmap {
namespace {

constexpr std::size_t kLargestCompressedTile = sizeof(ElevationTile);

/// Turns a row or column of samples into `half` means followed by `half` differences from their prediction.
void TransformLine(ElevationTile& tile, int first, int stride, int half) {
  std::vector<std::int16_t> means(half), differences(half);
  for (int i = 0; i < half; ++i) {
    const int even = tile[first + 2 * i * stride], odd = tile[first + (2 * i + 1) * stride];
    differences[i] = static_cast<std::int16_t>(even - odd);
    means[i] = static_cast<std::int16_t>(even - ((differences[i] + 1) >> 1));
  }
  for (int i = 0; i < half; ++i) {
    tile[first + i * stride] = means[i];
    tile[first + (half + i) * stride] =
        static_cast<std::int16_t>(differences[i] - PredictDifference(means, differences, i));
  }
}

void WriteRawBand(ByteWriter& out, const ElevationTile& tile, WaveletBand band) {
  for (int row = 0; row < band.size; ++row) {
    for (int column = 0; column < band.size; ++column) out.I16(tile[band.IndexOf(column, row)]);
  }
}

ElevationTile SampleTile(const ElevationFileHeader& header, int column, int row, const Terrain& terrain) {
  ElevationTile tile;
  for (int i = 0; i < kTileSampleCount; ++i) {
    const int x = column * kTileSize + i % kTileSize, y = row * kTileSize + i / kTileSize;
    tile[i] = terrain(header.cornerX + x * header.sampleSizeX, -(header.cornerY + y * header.sampleSizeY));
  }
  return tile;
}

/// Widens the header's range of heights. False when the tile has none.
bool TakeRange(ElevationFileHeader& header, const ElevationTile& tile) {
  bool any = false;
  for (const std::int16_t sample : tile) {
    if (sample == kMissingElevation) continue;
    header.lowest = std::min(header.lowest, sample);
    header.highest = std::max(header.highest, sample);
    any = true;
  }
  return any;
}

void WriteHeader(ByteWriter& out, const ElevationFileHeader& header, std::size_t largestStream) {
  out.U16(ElevationFileHeader::kOldestFormat);
  out.U16(header.directoryOffset);
  out.U32(header.width);
  out.U32(header.height);
  for (const int word : {kTileSize, kTileSize, int{header.columns}, int{header.rows}}) out.U16(word);
  for (const double degrees : {header.cornerX, header.cornerY, header.sampleSizeX, header.sampleSizeY})
    out.F64(degrees);
  for (const std::int16_t word : {header.lowest, header.highest, header.verticalMultiplier}) out.I16(word);
  out.U32(largestStream);
  out.Fill(ElevationFileHeader::kSize - out.Size());
}

}  // namespace

Bytes EncodeTileStream(ElevationTile tile) {
  for (int half = kTileSize / 2; half >= WaveletBand::Low().size; half /= 2) {
    for (int column = 0; column < 2 * half; ++column) TransformLine(tile, column, kTileSize, half);
    for (int row = 0; row < 2 * half; ++row) TransformLine(tile, row * kTileSize, 1, half);
  }
  Bytes stream;
  ByteWriter out(stream, ByteOrder::Little);
  out.Fill(1 + kDetailBands);  // A spare byte, and the header of a raw band for each.
  for (int index = 0; index < kDetailBands; ++index) WriteRawBand(out, tile, WaveletBand::Detail(index));
  WriteRawBand(out, tile, WaveletBand::Low());
  return stream;
}

Bytes HuffmanCompress(ByteSpan stream) {
  Bytes compressed;
  std::uint32_t pending = 0;
  int pendingBits = 0;
  const auto put = [&](HuffmanCode code) {
    pending = pending << code.length | code.bits;
    for (pendingBits += code.length; pendingBits >= 8; pendingBits -= 8) {
      compressed.push_back(static_cast<std::uint8_t>(pending >> (pendingBits - 8)));
    }
  };
  for (const std::uint8_t byte : stream) put(TileHuffmanCodes()[byte]);
  put(TileHuffmanCodes()[kHuffmanEnd]);
  put({.bits = 0, .length = 7});  // Pushes out the last byte.
  return compressed;
}

Result<Bytes> EncodeElevationFile(const GridRect& tiles, double sampleSize, const Terrain& terrain) {
  ElevationFileHeader header{.columns = static_cast<std::uint16_t>(tiles.x1 - tiles.x0 + 1),
                             .rows = static_cast<std::uint16_t>(tiles.y1 - tiles.y0 + 1),
                             .cornerX = tiles.x0 * kTileSize * sampleSize - 180,
                             .cornerY = tiles.y0 * kTileSize * sampleSize - 90,
                             .sampleSizeX = sampleSize,
                             .sampleSizeY = sampleSize,
                             .lowest = std::numeric_limits<std::int16_t>::max(),
                             .highest = std::numeric_limits<std::int16_t>::min()};
  header.width = header.columns * kTileSize;
  header.height = header.rows * kTileSize;

  Bytes directory, data;
  ByteWriter directoryOut(directory, ByteOrder::Little), dataOut(data, ByteOrder::Little);
  const int tileCount = header.columns * header.rows;
  std::size_t largestStream = 0;
  for (int index = 0; index < tileCount; ++index) {
    const ElevationTile tile = SampleTile(header, index % header.columns, index / header.columns, terrain);
    if (!TakeRange(header, tile)) {
      directoryOut.Fill(ElevationFileHeader::kDirectoryEntrySize);
      continue;
    }
    const Bytes stream = EncodeTileStream(tile), compressed = HuffmanCompress(stream);
    if (compressed.size() > kLargestCompressedTile) return Failure{"the heights are too rough to be compressed"};
    largestStream = std::max(largestStream, stream.size());
    directoryOut.U32(header.directoryOffset + tileCount * ElevationFileHeader::kDirectoryEntrySize + data.size());
    directoryOut.U16(stream.size());
    directoryOut.U16(compressed.size());
    dataOut.Append(compressed);
  }
  if (data.empty()) return Failure{"there are no heights"};

  Bytes file;
  ByteWriter out(file, ByteOrder::Little);
  WriteHeader(out, header, largestStream);
  out.Append(directory);
  out.Append(data);
  return file;
}

}  // namespace plotvista::mkmap
