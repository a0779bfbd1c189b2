#pragma once

#include <array>
#include <cstdint>
#include <span>

#include "base/bytes.h"

// The inner stage of an elevation tile's compression: five levels of the S+P integer wavelet (Said and Pearlman, 1996),
// with detail bands that are raw or run-length coded, and then corrections to single samples.

namespace plotvista {

inline constexpr int kTileSize = 128;
inline constexpr int kTileSampleCount = kTileSize * kTileSize;
inline constexpr int kWaveletLevels = 5;
inline constexpr int kDetailBandsPerLevel = 3;
inline constexpr int kDetailBands = kWaveletLevels * kDetailBandsPerLevel;

/// The sample where there is no data.
inline constexpr std::int16_t kMissingElevation = -16192;

/// Rows from north to south.
using ElevationTile = std::array<std::int16_t, kTileSampleCount>;

/// Where a band lies while a tile is in its transformed state: each level splits the square at the top left, which the
/// level before left for it, into four.
struct WaveletBand {
  int left = 0;
  int top = 0;
  int size = 0;

  /// `index` counts the detail bands in the order of the stream: D1, D2 and D3 of level 1 (the finest), then of
  /// level 2.
  static constexpr WaveletBand Detail(int index) {
    const int size = kTileSize >> (index / kDetailBandsPerLevel + 1), quarter = index % kDetailBandsPerLevel + 1;
    return {quarter % 2 * size, quarter / 2 * size, size};
  }
  static constexpr WaveletBand Low() { return {0, 0, kTileSize >> kWaveletLevels}; }

  constexpr int IndexOf(int column, int row) const { return (top + row) * kTileSize + left + column; }
};

/// What difference `i` of a line is expected to be, from the line's means and the true difference after it.
int PredictDifference(std::span<const std::int16_t> means, std::span<const std::int16_t> differences, std::size_t i);

/// False for a malformed stream, which leaves `tile` undefined.
bool DecodeTileStream(ByteSpan stream, std::span<std::int16_t, kTileSampleCount> tile);

}  // namespace plotvista
