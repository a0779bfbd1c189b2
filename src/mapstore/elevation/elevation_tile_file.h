#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

#include "mapstore/container/map_container.h"

namespace plotvista {

/// A rectangle of tiles or of samples, its bounds included.
struct GridRect {
  std::int64_t x0 = 0;
  std::int64_t y0 = 0;
  std::int64_t x1 = 0;
  std::int64_t y1 = 0;

  bool Contains(std::int64_t x, std::int64_t y) const { return x >= x0 && x <= x1 && y >= y0 && y <= y1; }
  bool operator==(const GridRect&) const = default;
};

/// Rectangles that share only an edge overlap.
inline bool RectsOverlap(const GridRect& a, const GridRect& b) {
  return a.x0 <= b.x1 && b.x0 <= a.x1 && a.y0 <= b.y1 && b.y0 <= a.y1;
}

/// The start of a tile file. Positions are world coordinates: longitude and negated latitude, in degrees.
struct ElevationFileHeader {
  static constexpr std::size_t kSize = 102;
  static constexpr std::uint16_t kOldestFormat = 4;
  /// For each tile: its offset, and its sizes after and before Huffman decoding.
  static constexpr std::size_t kDirectoryEntrySize = 8;

  std::uint16_t directoryOffset = kSize;
  std::uint32_t width = 0;  ///< Samples.
  std::uint32_t height = 0;
  std::uint16_t columns = 0;  ///< Tiles.
  std::uint16_t rows = 0;
  double cornerX = 0;  ///< The north-west sample.
  double cornerY = 0;
  double sampleSizeX = 0;
  double sampleSizeY = 0;
  std::int16_t lowest = 0;  ///< Sample units.
  std::int16_t highest = 0;
  std::int16_t verticalMultiplier = 1;  ///< Metres for each sample unit.
};

/// A file of compressed elevation tiles in the open map containers.
class ElevationTileFile {
 public:
  /// Nothing when the member is missing or its header cannot be used.
  static std::optional<ElevationTileFile> Open(std::string_view name);

  const ElevationFileHeader& Header() const { return header_; }
  /// Its place in the grid of tiles that starts at 180 degrees west and the north pole.
  const GridRect& Tiles() const { return tiles_; }

  /// The Huffman-decoded stream of one of `Tiles()`. Nothing for a tile without data or a damaged one.
  std::optional<Bytes> ReadTileStream(std::int64_t column, std::int64_t row) const;

 private:
  ElevationTileFile(MemberHandle member, const ElevationFileHeader& header);

  MemberHandle member_;
  ElevationFileHeader header_;
  GridRect tiles_;
};

}  // namespace plotvista
