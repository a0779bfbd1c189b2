#include "mapstore/vector/point_readers.h"

#include <algorithm>

#include "mapstore/vector/map_metric.h"

namespace plotvista {
namespace {

// A payload shorter than these has no fields; that is not an error.
constexpr std::size_t kSmallestPointPayload = 2;
constexpr std::size_t kSmallestPoiPayload = 4;
constexpr std::size_t kSmallestBoxPayload = 6;

/// The short forms are the id's top byte and then its one or two low bytes, the high one first.
std::uint32_t ReadPoiId(ByteReader& in) {
  if (in.Remaining() >= sizeof(std::uint32_t)) return in.U32();
  const std::uint32_t top = in.U8();
  std::uint32_t low = 0;
  while (in.Remaining() > 0) low = low << 8 | in.U8();
  return top << map_record::kIdTypeShift | low;
}

}  // namespace

RectOverlap PositionFeatureReader::IntersectsRect(const MapRect& rect) const {
  const MapPoint point = GetPosition();
  if (!rect.Contains(point)) return RectOverlap::Apart;
  const bool onBorder =
      point.x == rect.min.x || point.x == rect.max.x || point.y == rect.min.y || point.y == rect.max.y;
  return onBorder ? RectOverlap::Crossing : RectOverlap::Inside;
}

bool PointFeatureReader::Parse(ByteReader& payload, const MapDbHeader&) {
  if (payload.Remaining() < kSmallestPointPayload) return true;
  const std::uint8_t type = payload.U8();
  SetSubtype(payload.U8());
  ReadIdOrExtension(payload, type);
  return true;
}

bool PoiFeatureReader::Parse(ByteReader& payload, const MapDbHeader&) {
  category_ = kNoClass;
  if (payload.Remaining() < kSmallestPoiPayload) return true;
  category_ = payload.U8();
  SetSubtype(payload.U8());
  SetId(ReadPoiId(payload));
  return true;
}

bool BoxFeatureReader::Parse(ByteReader& payload, const MapDbHeader&) {
  objectNumber_.reset();
  placement_ = 0;
  SetSubtype(0);
  if (payload.Remaining() < kSmallestBoxPayload) return true;
  payload.Skip(1);  // The type byte.
  SetSubtype(payload.U8());
  std::uint32_t number = payload.U16();
  placement_ = payload.U16();
  if (payload.Remaining() >= sizeof(std::uint16_t)) number = number << 16 | payload.U16();
  if (number != map_record::kNoId) objectNumber_ = number;
  return true;
}

RectOverlap BoxFeatureReader::IntersectsRect(const MapRect& rect) const {
  const MapRect extent = GetBoxExtent();
  if (rect.Contains(extent)) return RectOverlap::Inside;
  return rect.Meets(extent) ? RectOverlap::Crossing : RectOverlap::Apart;
}

double BoxFeatureReader::DistanceSquared(MapPoint point) const {
  const auto [min, max] = GetBoxExtent();
  const double weight = MetricLatitudeWeight(point.y);
  const auto toSide = [&](MapPoint a, MapPoint b) {
    return WeightedDistanceSquared(point, NearestOnSegment(point, a, b, weight), weight);
  };
  const MapPoint topRight{max.x, min.y};
  const MapPoint bottomLeft{min.x, max.y};
  return std::min({toSide(min, topRight), toSide(topRight, max), toSide(max, bottomLeft), toSide(bottomLeft, min)});
}

}  // namespace plotvista
