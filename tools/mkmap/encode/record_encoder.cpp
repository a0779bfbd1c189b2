#include "tools/mkmap/encode/record_encoder.h"

#include <algorithm>
#include <span>
#include <utility>

#include "base/flags.h"
#include "base/text.h"

namespace plotvista::mkmap {
namespace {

using map_record::Extension;
using map_record::FieldCode;
using Part = std::vector<Vertex>;

constexpr std::size_t kMaxLinePoints = (1 << map_record::kLineCountBits) - 1;
constexpr std::size_t kMaxAreaPoints = (1 << map_record::kRingWordBits) - 1;

std::int64_t Offset(std::int32_t value, std::int32_t base) { return std::int64_t{value} - base; }

FieldCode CodeFor(std::int64_t offset) {
  if (offset == 0) return FieldCode::Omitted;
  if (std::in_range<std::uint8_t>(offset)) return FieldCode::Byte;
  return std::in_range<std::uint16_t>(offset) ? FieldCode::Word : FieldCode::Whole;
}

void WriteField(ByteWriter& out, FieldCode code, std::int64_t offset, std::int64_t whole) {
  switch (code) {
    case FieldCode::Whole: return out.I32(whole);
    case FieldCode::Word: return out.U16(offset);
    case FieldCode::Byte: return out.U8(offset);
    case FieldCode::Omitted: return;
  }
}

FieldCode StartCodeFor(UnitPoint first, const UnitBox& box) {
  return CodeFor(std::max(Offset(first.x, box.min.x), Offset(first.y, box.min.y)));
}

void WriteFirstVertex(ByteWriter& out, UnitPoint first, const UnitBox& box) {
  const FieldCode code = StartCodeFor(first, box);
  WriteField(out, code, Offset(first.x, box.min.x), first.x);
  WriteField(out, code, Offset(first.y, box.min.y), first.y);
}

template <typename Delta>
bool DeltasFit(std::span<const Vertex> vertices) {
  return std::ranges::adjacent_find(vertices, [](const Vertex& from, const Vertex& to) {
           return !std::in_range<Delta>(Offset(to.point.x, from.point.x)) ||
                  !std::in_range<Delta>(Offset(to.point.y, from.point.y));
         }) == vertices.end();
}

/// A zero delta in each narrower width announces the width in use.
void WriteFurtherVertices(ByteWriter& out, std::span<const Vertex> vertices) {
  const bool bytesFit = DeltasFit<std::int8_t>(vertices);
  const bool wordsFit = DeltasFit<std::int16_t>(vertices);
  if (!bytesFit) out.Fill(2 * sizeof(std::int8_t));
  if (!wordsFit) out.Fill(2 * sizeof(std::int16_t));
  const std::size_t size = bytesFit ? sizeof(std::int8_t) : wordsFit ? sizeof(std::int16_t) : sizeof(std::int32_t);
  for (std::size_t i = 1; i < vertices.size(); ++i) {
    const UnitPoint base = wordsFit ? vertices[i - 1].point : UnitPoint{};
    out.Unsigned(Offset(vertices[i].point.x, base.x), size);
    out.Unsigned(Offset(vertices[i].point.y, base.y), size);
  }
}

/// Of a run of equal vertices the last stays, since the edge that has a length starts there.
Part WithoutRepeats(const Part& part) {
  Part kept;
  for (const Vertex& vertex : part) {
    if (!kept.empty() && kept.back().point == vertex.point) kept.pop_back();
    kept.push_back(vertex);
  }
  return kept;
}

Result<void> WriteLine(ByteWriter& out, const Part& part, const UnitBox& box) {
  const Part line = WithoutRepeats(part);
  if (line.size() > kMaxLinePoints) return Failure{Format("a line has at most %zu vertices", kMaxLinePoints)};
  for (int corners = 0; corners < map_record::kCornerCodes && line.size() > 1; ++corners) {
    const int startCode = map_record::kFirstCornerCode + corners;
    const auto [first, last] = map_record::CornersFor(box, startCode);
    if (first != line.front().point || last != line.back().point) continue;
    out.U16(startCode << map_record::kLineCountBits | line.size());
    WriteFurtherVertices(out, std::span(line).first(line.size() - 1));
    return {};
  }
  out.U16(static_cast<int>(StartCodeFor(line.front().point, box)) << map_record::kLineCountBits | line.size());
  WriteFirstVertex(out, line.front().point, box);
  WriteFurtherVertices(out, line);
  return {};
}

void WriteEdgeFlags(ByteWriter& out, const std::vector<Part>& rings) {
  Bytes flags;
  for (const Part& ring : rings) {
    for (const Vertex& vertex : ring) flags.push_back(vertex.edgeVisible);
  }
  const bool allVisible = std::ranges::count(flags, 0) == 0;
  out.U8(allVisible);
  if (!allVisible) out.Append(flags);
}

Result<void> WriteArea(ByteWriter& out, const std::vector<Part>& parts, const UnitBox& box) {
  std::vector<Part> rings;
  std::size_t vertexCount = 0;
  for (const Part& part : parts) {
    Part& ring = rings.emplace_back(WithoutRepeats(part));
    if (ring.size() > 1 && ring.back().point == ring.front().point) ring.pop_back();
    vertexCount += ring.size();
  }
  if (vertexCount + rings.size() > kMaxAreaPoints) {
    return Failure{Format("an area has at most %zu vertices", kMaxAreaPoints)};
  }
  out.U16(vertexCount);
  std::size_t start = 0;
  for (const Part& ring : rings) {
    const auto startCode = static_cast<int>(StartCodeFor(ring.front().point, box));
    out.U16(startCode << map_record::kRingWordBits | (start == 0 ? rings.size() : start));
    start += ring.size() + 1;
  }
  for (const Part& ring : rings) {
    WriteFirstVertex(out, ring.front().point, box);
    WriteFurtherVertices(out, ring);
  }
  WriteEdgeFlags(out, rings);
  out.Fill(out.Size() % 2);
  return {};
}

bool NeedsExtension(const MapFeature& feature) { return feature.attributes || !feature.text.empty(); }

std::uint8_t TypeByte(const MapFeature& feature) {
  if (!NeedsExtension(feature)) return feature.id.value_or(0) >> map_record::kIdTypeShift;
  Flags<Extension> present;
  present.Set(Extension::Id, feature.id.has_value());
  present.Set(Extension::Attributes, feature.attributes.has_value());
  present.Set(Extension::Text, !feature.text.empty());
  return map_record::kExtensionBase + present.ToBits();
}

void WriteIdOrExtension(ByteWriter& out, const MapFeature& feature) {
  if (feature.id) {
    const std::uint32_t belowType = *feature.id & ((1u << map_record::kIdTypeShift) - 1);
    const bool wordFits = !NeedsExtension(feature) && std::in_range<std::uint16_t>(belowType);
    out.Unsigned(*feature.id, wordFits ? sizeof(std::uint16_t) : sizeof(std::uint32_t));
  }
  if (feature.attributes) {
    out.U8(feature.attributes->minLevel);
    out.U8(feature.attributes->maxLevel);
  }
  out.Append(AsBytes(feature.text));
}

/// Points, lines and areas.
Result<void> WriteTypedPayload(ByteWriter& out, GeometryKind kind, const MapFeature& feature, const UnitBox& box) {
  if (feature.id.value_or(0) >> map_record::kIdTypeShift > map_record::kExtensionBase) {
    return Failure{"the top byte of its id must be below 0xF8"};
  }
  if (feature.text.size() > map_record::kMaxTextLength) {
    return Failure{Format("a text has at most %zu characters", map_record::kMaxTextLength)};
  }
  out.U8(TypeByte(feature));
  out.U8(feature.subtype);
  Result<void> geometry;
  if (kind == GeometryKind::Line) geometry = WriteLine(out, feature.parts.front(), box);
  if (kind == GeometryKind::Area) geometry = WriteArea(out, feature.parts, box);
  WriteIdOrExtension(out, feature);
  return geometry;
}

Result<void> WritePayload(ByteWriter& out, GeometryKind kind, const MapFeature& feature, const UnitBox& box) {
  const std::uint32_t id = feature.id.value_or(map_record::kNoId);
  switch (kind) {
    case GeometryKind::Poi:
      out.U8(feature.category);
      out.U8(feature.subtype);
      out.U32(id);
      return {};
    case GeometryKind::Box:
      out.U8(0);
      out.U8(feature.subtype);
      out.U16(id >> 16);
      out.U16(feature.placement);
      out.U16(id);
      return {};
    default: return WriteTypedPayload(out, kind, feature, box);
  }
}

bool HasShapeOf(GeometryKind kind, const std::vector<Part>& parts) {
  if (parts.empty() || std::ranges::any_of(parts, &Part::empty)) return false;
  switch (kind) {
    case GeometryKind::Area: return true;
    case GeometryKind::Line: return parts.size() == 1;
    case GeometryKind::Box: return parts.size() == 1 && parts.front().size() == 2;
    default: return parts.size() == 1 && parts.front().size() == 1;
  }
}

UnitBox BoxOf(const std::vector<Part>& parts) {
  const UnitPoint first = parts.front().front().point;
  UnitBox box{first, first};
  for (const Part& part : parts) {
    for (const Vertex& vertex : part) box = box.UnitedWith({vertex.point, vertex.point});
  }
  return box;
}

}  // namespace

Result<EncodedRecord> EncodeRecord(GeometryKind kind, const MapFeature& feature) {
  if (!HasShapeOf(kind, feature.parts)) return Failure{"its geometry is not of the layer's kind"};
  EncodedRecord record{.box = BoxOf(feature.parts)};
  ByteWriter out(record.payload, ByteOrder::Little);
  if (const Result<void> written = WritePayload(out, kind, feature, record.box); !written) return written.Error();
  if (map_record::kLengthBias + record.payload.size() > map_record::kMaxLength) {
    return Failure{"it does not fit a record of 64 KB"};
  }
  return record;
}

void WriteRecord(ByteWriter& out, const EncodedRecord& record, UnitPoint cellCorner) {
  struct Field {
    std::int64_t offset;
    std::int64_t whole;
  };
  const auto [min, max] = record.box;
  const Field fields[] = {{Offset(min.x, cellCorner.x), Offset(min.x, cellCorner.x)},
                          {Offset(min.y, cellCorner.y), Offset(min.y, cellCorner.y)},
                          {Offset(max.x, min.x), Offset(max.x, cellCorner.x)},
                          {Offset(max.y, min.y), Offset(max.y, cellCorner.y)}};
  unsigned boxCode = 0;
  for (std::size_t i = 0; i < std::size(fields); ++i) {
    boxCode |= static_cast<unsigned>(CodeFor(fields[i].offset)) << (i * map_record::kFieldCodeBits);
  }
  out.U16(map_record::kLengthBias + record.payload.size());
  out.U8(boxCode);
  for (const auto [offset, whole] : fields) WriteField(out, CodeFor(offset), offset, whole);
  out.Append(record.payload);
}

}  // namespace plotvista::mkmap
