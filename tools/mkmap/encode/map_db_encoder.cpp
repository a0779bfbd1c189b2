#include "tools/mkmap/encode/map_db_encoder.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <map>
#include <unordered_map>

#include "base/text.h"
#include "mapstore/vector/cell_grid.h"

namespace plotvista::mkmap {
namespace {

constexpr std::uint16_t kNoMapId = 0xFFFF;
constexpr std::size_t kMaxSlots = std::numeric_limits<std::uint16_t>::max();

/// Keeps the extent, with its margin and its sides rounded up, inside 32 bits.
constexpr std::int32_t kFarthestUnit = 400'000'000;
constexpr UnitBox kWritableBox{{-kFarthestUnit, -kFarthestUnit}, {kFarthestUnit, kFarthestUnit}};

/// The features that a typical feature may share its cell with. Fewer would mean many small reads for a view, more
/// would mean decoding much that lies outside it.
constexpr std::size_t kTargetCellLoad = 96;

using Records = std::vector<EncodedRecord>;

Result<Records> EncodeRecords(GeometryKind kind, std::span<const MapFeature> features) {
  Records records;
  for (const MapFeature& feature : features) {
    Result<EncodedRecord> record = EncodeRecord(kind, feature);
    if (record && !kWritableBox.Contains(record->box)) record = Failure{"it lies too far out for the layer's unit"};
    if (!record) return Failure{Format("feature %zu: %s", records.size() + 1, record.Error().message.c_str())};
    records.push_back(std::move(*record));
  }
  return records;
}

/// The records' box with a unit to spare, so that clipping a query to it cuts nothing off, rounded outward to floats.
MapRect BoundingBoxOf(const Records& records, const UnitFrame& frame) {
  UnitBox box = records.empty() ? UnitBox{} : records.front().box;
  for (const EncodedRecord& record : records) box = box.UnitedWith(record.box);
  const MapRect exact = frame.ToMap({{box.min.x - 1, box.min.y - 1}, {box.max.x + 1, box.max.y + 1}});
  constexpr float kInfinity = std::numeric_limits<float>::infinity();
  const auto below = [](double value) { return std::nextafter(static_cast<float>(value), -kInfinity); };
  const auto above = [](double value) { return std::nextafter(static_cast<float>(value), kInfinity); };
  return {{below(exact.min.x), below(exact.min.y)}, {above(exact.max.x), above(exact.max.y)}};
}

/// A square around `box` whose side is a power of two, so that every cell and every half cell is a whole number of
/// units.
UnitBox ExtentAround(const UnitBox& box) {
  const auto longerSide = static_cast<std::uint32_t>(std::max(box.max.x - box.min.x, box.max.y - box.min.y));
  const auto side = static_cast<std::int32_t>(std::max(std::bit_ceil(longerSide), 2u << MapDbSpec::kMaxLevels));
  return {box.min, {box.min.x + side, box.min.y + side}};
}

int ChooseLevels(const Records& records, const UnitBox& extent) {
  for (int levels = 0; levels < MapDbSpec::kMaxLevels; ++levels) {
    const std::int64_t cellSize = (extent.max.x - extent.min.x) >> levels;
    std::unordered_map<std::int64_t, std::size_t> counts;
    for (const EncodedRecord& record : records) {
      const std::int64_t column = (record.box.min.x - extent.min.x) / cellSize;
      const std::int64_t row = (record.box.min.y - extent.min.y) / cellSize;
      ++counts[row << levels | column];
    }
    std::size_t neighbours = 0;
    for (const auto& [cell, count] : counts) neighbours += count * count;
    if (neighbours <= kTargetCellLoad * records.size()) return levels;
  }
  return MapDbSpec::kMaxLevels;
}

MapDbHeader PlanHeader(const MapDbSpec& spec, const Records& records) {
  MapDbHeader header{.version = MapDbHeader::kWideDeltasVersion, .mapId = spec.mapId, .kind = spec.kind};
  header.frame = spec.Frame();
  header.boundingBox = BoundingBoxOf(records, header.frame);
  header.extent = ExtentAround(header.frame.ToUnits(header.boundingBox));
  header.levels = spec.levels ? *spec.levels : ChooseLevels(records, header.extent);
  header.contentCount = records.size();
  header.firstCell = header.lastCell = CellGrid::kRootCell;
  return header;
}

void WriteHeader(ByteWriter out, const MapDbHeader& header) {
  out.Append(AsBytes(MapDbHeader::kMagic));
  out.U32(header.version);
  out.U16(header.mapId);
  const auto [min, max] = header.boundingBox;
  for (const double side : {min.x, max.x, min.y, max.y}) out.F32(side);
  out.U16(header.levels);
  out.U32(header.contentCount);
  out.F64(header.frame.scale.x);
  out.F64(header.frame.scale.y);
  out.F32(header.frame.origin.x);
  out.F32(header.frame.origin.y);
  for (const UnitPoint corner : {header.extent.min, header.extent.max}) {
    out.I32(corner.x);
    out.I32(corner.y);
  }
  out.U8(static_cast<std::uint8_t>(header.kind));
  out.Fill(1);
  out.U32(header.largestBlock);
  out.U32(header.firstCell);
  out.U32(header.lastCell);
}

using Cells = std::map<CellNumber, std::vector<const EncodedRecord*>>;

/// Appends the blocks and their index entries, and notes their sizes and range in the header.
void WriteBlocks(const Cells& cells, const CellGrid& grid, MapDbHeader& header, EncodedMapDb& encoded) {
  ByteWriter data(encoded.data, ByteOrder::Little);
  ByteWriter index(encoded.index, ByteOrder::Little);
  for (const auto& [cell, records] : cells) {
    const std::size_t offset = data.Size();
    const UnitPoint corner = grid.CellBox(cell).min;
    data.U16(records.size());
    data.U16(0);  // No slot is free.
    for (const EncodedRecord* record : records) WriteRecord(data, *record, corner);
    const auto size = static_cast<std::uint32_t>(data.Size() - offset);
    index.U32(cell);
    index.U32(offset);
    index.U32(size);
    header.largestBlock = std::max(header.largestBlock, size);
    header.firstCell = cells.begin()->first;
    header.lastCell = cell;
  }
}

}  // namespace

Result<EncodedMapDb> EncodeMapDatabase(const MapDbSpec& spec, std::span<const MapFeature> features) {
  const int levels = spec.levels.value_or(0);
  if (spec.mapId == kNoMapId || !(spec.unit > 0) || levels < 0 || levels > MapDbSpec::kMaxLevels) {
    return Failure{Format("a layer needs a map id below %d, a unit above 0 and at most %d levels", kNoMapId,
                          MapDbSpec::kMaxLevels)};
  }
  const Result<Records> records = EncodeRecords(spec.kind, features);
  if (!records) return records.Error();
  MapDbHeader header = PlanHeader(spec, *records);
  const CellGrid grid(header.extent, header.levels);

  EncodedMapDb encoded{.data = Bytes(MapDbHeader::kStoredSize)};
  Cells cells;
  for (const EncodedRecord& record : *records) {
    const CellNumber cell = grid.SmallestCellHolding(record.box);
    std::vector<const EncodedRecord*>& slots = cells[cell];
    if (slots.size() == kMaxSlots) {
      return Failure{
          Format("feature %zu: more than %zu features lie in one cell", encoded.addresses.size() + 1, kMaxSlots)};
    }
    slots.push_back(&record);
    encoded.addresses.push_back({spec.mapId, cell, static_cast<std::uint16_t>(slots.size())});
  }
  WriteBlocks(cells, grid, header, encoded);
  WriteHeader(ByteWriter(MutableByteSpan(encoded.data), ByteOrder::Little), header);
  return encoded;
}

}  // namespace plotvista::mkmap
