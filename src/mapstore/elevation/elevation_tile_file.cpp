#include "mapstore/elevation/elevation_tile_file.h"

#include <array>
#include <cmath>

#include "mapstore/container/map_containers.h"
#include "mapstore/elevation/tile_codec.h"
#include "mapstore/elevation/tile_huffman.h"

namespace plotvista {
namespace {

/// Degrees; about a millimetre. It keeps every sample number far inside 64 bits.
constexpr double kSmallestSample = 1e-8;

bool IsSampleSize(double degrees) { return degrees >= kSmallestSample && degrees <= 360; }

std::optional<ElevationFileHeader> ParseHeader(ByteSpan bytes) {
  ByteReader in(bytes, ByteOrder::Little);
  ElevationFileHeader header;
  if (in.U16() < ElevationFileHeader::kOldestFormat) return std::nullopt;
  header.directoryOffset = in.U16();
  header.width = in.U32();
  header.height = in.U32();
  if (in.U16() != kTileSize || in.U16() != kTileSize) return std::nullopt;
  header.columns = in.U16();
  header.rows = in.U16();
  header.cornerX = in.F64();
  header.cornerY = in.F64();
  header.sampleSizeX = in.F64();
  header.sampleSizeY = in.F64();
  header.lowest = in.I16();
  header.highest = in.I16();
  header.verticalMultiplier = in.I16();

  const bool usable = std::abs(header.cornerX) <= 360 && std::abs(header.cornerY) <= 360 &&
                      IsSampleSize(header.sampleSizeX) && IsSampleSize(header.sampleSizeY) &&
                      header.verticalMultiplier >= 1;
  return usable ? std::optional(header) : std::nullopt;
}

std::int64_t NearestTile(double degreesFromOrigin, double sampleSize) {
  return static_cast<std::int64_t>(degreesFromOrigin / sampleSize + kTileSize / 2.0) / kTileSize;
}

}  // namespace

ElevationTileFile::ElevationTileFile(MemberHandle member, const ElevationFileHeader& header)
    : member_(std::move(member)), header_(header) {
  tiles_.x0 = NearestTile(header.cornerX + 180, header.sampleSizeX);
  tiles_.y0 = NearestTile(header.cornerY + 90, header.sampleSizeY);
  tiles_.x1 = tiles_.x0 + header.columns - 1;
  tiles_.y1 = tiles_.y0 + header.rows - 1;
}

std::optional<ElevationTileFile> ElevationTileFile::Open(std::string_view name) {
  const std::optional<MemberHandle> member = OpenMember(name);
  std::array<std::uint8_t, ElevationFileHeader::kSize> bytes{};
  if (!member || member->ReadMember(0, bytes) != bytes.size()) return std::nullopt;
  const std::optional<ElevationFileHeader> header = ParseHeader(bytes);
  if (!header) return std::nullopt;
  return ElevationTileFile(*member, *header);
}

std::optional<Bytes> ElevationTileFile::ReadTileStream(std::int64_t column, std::int64_t row) const {
  const std::uint64_t index = (row - tiles_.y0) * header_.columns + (column - tiles_.x0);
  std::array<std::uint8_t, ElevationFileHeader::kDirectoryEntrySize> entry{};
  if (member_.ReadMember(header_.directoryOffset + index * entry.size(), entry) != entry.size()) return std::nullopt;

  ByteReader in(entry, ByteOrder::Little);
  const std::uint32_t offset = in.U32();
  Bytes stream(in.U16());
  Bytes compressed(in.U16());
  if (member_.ReadMember(offset, compressed) != compressed.size()) return std::nullopt;
  if (HuffmanExpandTile(compressed, stream) != stream.size()) return std::nullopt;
  return stream;
}

}  // namespace plotvista
