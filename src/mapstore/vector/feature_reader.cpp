#include "mapstore/vector/feature_reader.h"

#include "base/flags.h"
#include "mapstore/vector/cell_block.h"
#include "mapstore/vector/map_metric.h"
#include "mapstore/vector/point_readers.h"
#include "mapstore/vector/shape_readers.h"

namespace plotvista {

bool FeatureReader::Open(const MapDbHeader& header, CellNumber cell, const CellRecord& record) {
  if (header.kind != kind_) return false;
  address_ = {header.mapId, cell, record.slot};
  frame_ = header.frame;
  box_ = record.box;
  id_ = map_record::kNoId;
  subtype_ = kNoClass;
  attributes_.reset();
  if (!text_.empty()) text_ = "";
  ByteReader payload(record.payload, ByteOrder::Little);
  return Parse(payload, header);
}

std::optional<std::uint32_t> FeatureReader::GetFeatureId() const {
  if (id_ == map_record::kNoId) return std::nullopt;
  return id_;
}

PointOnFeature FeatureReader::NearestPoint(MapPoint, NearestMode) const { return {CentreOf(GetBoxExtent())}; }

double FeatureReader::DistanceSquared(MapPoint point) const {
  return WeightedDistanceSquared(point, NearestPoint(point, NearestMode::Outline).point, MetricLatitudeWeight(point.y));
}

void FeatureReader::ReadIdOrExtension(ByteReader& in, std::uint8_t type) {
  constexpr std::uint32_t kBelowType = (1u << map_record::kIdTypeShift) - 1;
  if (map_record::IsExtendedType(type)) {
    ReadExtension(in, type);
  } else if (in.Remaining() >= sizeof(std::uint16_t)) {
    const std::uint32_t low = in.Remaining() >= sizeof(std::uint32_t) ? in.U32() & kBelowType : in.U16();
    id_ = std::uint32_t{type} << map_record::kIdTypeShift | low;
  }
}

void FeatureReader::ReadExtension(ByteReader& in, std::uint8_t type) {
  using map_record::Extension;
  const auto present = Flags<Extension>::FromBits(type - map_record::kExtensionBase);
  if (present.Has(Extension::Id)) {
    if (in.Remaining() <= sizeof id_) return;  // An id with nothing after it would have been stored the plain way.
    id_ = in.U32();
  }
  if (present.Has(Extension::Attributes) && in.Remaining() >= sizeof(FeatureAttributes)) {
    attributes_ = FeatureAttributes{in.U8(), in.U8()};
  }
  if (present.Has(Extension::Text) && in.Remaining() <= map_record::kMaxTextLength) {
    text_ = AsText(in.Take(in.Remaining()));
  }
}

std::unique_ptr<FeatureReader> CreateFeatureReader(GeometryKind kind) {
  switch (kind) {
    case GeometryKind::Point: return std::make_unique<PointFeatureReader>();
    case GeometryKind::Area: return std::make_unique<AreaFeatureReader>();
    case GeometryKind::Line: return std::make_unique<LineFeatureReader>();
    case GeometryKind::Box: return std::make_unique<BoxFeatureReader>();
    case GeometryKind::Poi: return std::make_unique<PoiFeatureReader>();
  }
  return nullptr;
}

}  // namespace plotvista
