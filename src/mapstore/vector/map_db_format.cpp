#include "mapstore/vector/map_db_format.h"

#include <cmath>

#include "mapstore/vector/cell_grid.h"

namespace plotvista {
namespace {

/// Set in the version word when the rest of the header is in the order that keeps its fields aligned.
constexpr std::uint32_t kAlignedLayoutFlag = 0x80000000;

MapRect ReadBoundingBox(ByteReader& in) {
  MapRect box;
  box.min.x = in.F32();
  box.max.x = in.F32();
  box.min.y = in.F32();
  box.max.y = in.F32();
  return box;
}

UnitFrame ReadFrame(ByteReader& in) { return {.scale = {in.F64(), in.F64()}, .origin = {in.F32(), in.F32()}}; }

UnitBox ReadExtent(ByteReader& in) { return {{in.I32(), in.I32()}, {in.I32(), in.I32()}}; }

void ReadPackedLayout(ByteReader& in, MapDbHeader& header) {
  header.mapId = in.U16();
  header.boundingBox = ReadBoundingBox(in);
  header.levels = in.U16();
  header.contentCount = in.U32();
  header.frame = ReadFrame(in);
  header.extent = ReadExtent(in);
  header.kind = GeometryKind{in.U8()};
  in.Skip(1);
  header.largestBlock = in.U32();
  header.firstCell = in.U32();
  header.lastCell = in.U32();
}

void ReadAlignedLayout(ByteReader& in, MapDbHeader& header) {
  header.frame = ReadFrame(in);
  header.extent = ReadExtent(in);
  header.boundingBox = ReadBoundingBox(in);
  header.contentCount = in.U32();
  header.largestBlock = in.U32();
  header.firstCell = in.U32();
  header.lastCell = in.U32();
  header.levels = in.U16();
  header.mapId = in.U16();
  header.kind = GeometryKind{in.U8()};
}

bool IsFinite(MapPoint point) { return std::isfinite(point.x) && std::isfinite(point.y); }

bool IsUsable(const MapDbHeader& header) {
  const UnitFrame& frame = header.frame;
  return header.version <= MapDbHeader::kWideDeltasVersion && frame.scale.x > 0 && frame.scale.y > 0 &&
         IsFinite(frame.scale) && IsFinite(frame.origin) && IsFinite(header.boundingBox.min) &&
         IsFinite(header.boundingBox.max) && CellGrid::CanDivide(header.extent, header.levels);
}

}  // namespace

std::optional<MapDbHeader> DecodeMapDbHeader(ByteSpan bytes) {
  ByteReader in(bytes, ByteOrder::Little);
  if (bytes.size() < MapDbHeader::kStoredSize || in.Text(MapDbHeader::kMagic.size()) != MapDbHeader::kMagic) {
    return std::nullopt;
  }
  MapDbHeader header;
  const std::uint32_t versionWord = in.U32();
  header.version = versionWord & ~kAlignedLayoutFlag;
  if (versionWord & kAlignedLayoutFlag) {
    ReadAlignedLayout(in, header);
  } else {
    ReadPackedLayout(in, header);
  }
  if (!IsUsable(header)) return std::nullopt;

  const CellNumber cellCount = CellGrid(header.extent, header.levels).CellCount();
  if (header.firstCell > header.lastCell || header.lastCell > cellCount) {
    header.firstCell = CellGrid::kRootCell;
    header.lastCell = cellCount;
  }
  return header;
}

}  // namespace plotvista
