#include "mapstore/elevation/tile_codec.h"

#include <algorithm>
#include <vector>

namespace plotvista {
namespace {

using Samples = std::span<std::int16_t, kTileSampleCount>;

constexpr std::size_t kCorrectionSize = 3;

struct BandHeader {
  bool raw = true;
  std::vector<std::int16_t> values;
  std::size_t codedSize = 0;
};

BandHeader ReadBandHeader(ByteReader& in) {
  const int count = in.U8();
  if (count == 0) return {};
  BandHeader header{.raw = false, .values = std::vector<std::int16_t>(count - 1)};
  for (std::int16_t& value : header.values) value = in.I16();
  header.codedSize = in.U16();
  return header;
}

void ReadRawBand(ByteReader& in, WaveletBand band, Samples tile) {
  for (int row = 0; row < band.size; ++row) {
    for (int column = 0; column < band.size; ++column) tile[band.IndexOf(column, row)] = in.I16();
  }
}

/// A code is a place in the value table or, beyond the table, a run of 256 - code zeros, which the tile already holds.
bool ReadCodedBand(ByteSpan codes, const BandHeader& header, WaveletBand band, bool byColumn, Samples tile) {
  const int count = band.size * band.size;
  int done = 0;
  for (auto code = codes.begin(); code != codes.end() && done < count; ++code) {
    if (*code >= header.values.size()) {
      done += 256 - *code;
      continue;
    }
    const int line = done / band.size, place = done % band.size;
    tile[byColumn ? band.IndexOf(line, place) : band.IndexOf(place, line)] = header.values[*code];
    ++done;
  }
  return done == count;
}

bool ReadBands(ByteReader& in, Samples tile) {
  std::array<BandHeader, kDetailBands> headers;
  for (BandHeader& header : headers) header = ReadBandHeader(in);

  std::ranges::fill(tile, 0);
  for (int index = 0; index < kDetailBands; ++index) {
    const BandHeader& header = headers[index];
    const WaveletBand band = WaveletBand::Detail(index);
    const bool coarsest = band.size == WaveletBand::Low().size, byColumn = index % kDetailBandsPerLevel == 0;
    if (header.raw) {
      ReadRawBand(in, band, tile);
    } else if (coarsest || !ReadCodedBand(in.Take(header.codedSize), header, band, byColumn, tile)) {
      return false;
    }
  }
  ReadRawBand(in, WaveletBand::Low(), tile);
  return in.Ok();
}

/// Turns a row or column of `half` means followed by `half` differences back into samples.
void InvertLine(Samples tile, int first, int stride, int half) {
  std::array<std::int16_t, kTileSize> line{};
  for (int i = 0; i < 2 * half; ++i) line[i] = tile[first + i * stride];
  const std::span means = std::span(line).first(half), differences = std::span(line).subspan(half, half);

  for (int i = half - 1; i >= 0; --i) {
    differences[i] = static_cast<std::int16_t>(differences[i] + PredictDifference(means, differences, i));
    const auto even = static_cast<std::int16_t>(means[i] + ((differences[i] + 1) >> 1));
    tile[first + 2 * i * stride] = even;
    tile[first + (2 * i + 1) * stride] = static_cast<std::int16_t>(even - differences[i]);
  }
}

void InvertTransform(Samples tile) {
  for (int half = WaveletBand::Low().size; half < kTileSize; half *= 2) {
    for (int row = 0; row < 2 * half; ++row) InvertLine(tile, row * kTileSize, 1, half);
    for (int column = 0; column < 2 * half; ++column) InvertLine(tile, column, kTileSize, half);
  }
}

/// The corrections end the stream, with the magnitude that they all start from in the byte before them.
bool ApplyCorrections(ByteSpan stream, std::size_t count, Samples tile) {
  ByteReader in(stream.last(count * kCorrectionSize + 1), ByteOrder::Little);
  const int base = in.I8();
  for (int position = 0; in.Remaining() > 0;) {
    position += in.I16();
    const int code = in.I8();
    if (position < 0 || position >= kTileSampleCount) return false;
    const auto change = static_cast<std::int8_t>(code % 2 == 0 ? base + code / 2 : (code - 1) / 2 - base);
    tile[position] = static_cast<std::int16_t>(tile[position] + change);
  }
  return true;
}

}  // namespace

int PredictDifference(std::span<const std::int16_t> means, std::span<const std::int16_t> differences, std::size_t i) {
  if (i == 0) return (means[0] - means[1] + 1) >> 2;
  if (i + 1 == means.size()) return (means[i - 1] - means[i] - 1) >> 2;
  return (2 * (means[i - 1] - differences[i + 1]) - 3 * means[i + 1] + means[i] + 1) >> 3;
}

bool DecodeTileStream(ByteSpan stream, Samples tile) {
  ByteReader in(stream, ByteOrder::Little);
  in.Skip(1);
  if (!ReadBands(in, tile)) return false;
  InvertTransform(tile);
  return ApplyCorrections(stream, in.Remaining() / kCorrectionSize, tile);
}

}  // namespace plotvista
