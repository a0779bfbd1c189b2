#include "mapstore/vector/shape_readers.h"

#include <algorithm>
#include <limits>
#include <numeric>

#include "mapstore/vector/map_metric.h"

namespace plotvista {
namespace {

using map_record::FieldCode;

/// Wraps around in a damaged file, where an overflow would be undefined.
UnitPoint Moved(UnitPoint point, std::int64_t dx, std::int64_t dy) {
  return {static_cast<std::int32_t>(point.x + dx), static_cast<std::int32_t>(point.y + dy)};
}

UnitPoint ReadFirstVertex(ByteReader& in, FieldCode code, const UnitBox& box) {
  if (code == FieldCode::Whole) return {in.I32(), in.I32()};
  if (code == FieldCode::Omitted) return box.min;
  const std::size_t size = code == FieldCode::Word ? sizeof(std::uint16_t) : sizeof(std::uint8_t);
  const auto dx = static_cast<std::int64_t>(in.Unsigned(size));
  const auto dy = static_cast<std::int64_t>(in.Unsigned(size));
  return Moved(box.min, dx, dy);
}

/// Consumes the next `size` bytes only if they are all there and all zero.
bool SkipZeros(ByteReader& in, std::size_t size) {
  ByteReader ahead = in;
  if (ahead.Unsigned(size) != 0 || !ahead.Ok()) return false;
  in = ahead;
  return true;
}

/// Fills in the vertices after the first. A delta of (0, 0) cannot come first, so it marks the next wider coding.
void ReadFurtherVertices(ByteReader& in, std::span<UnitPoint> points, const UnitBox& box, const MapDbHeader& header) {
  if (points.size() < 2) return;
  const auto readDeltas = [&](auto readDelta) {
    for (std::size_t i = 1; i < points.size(); ++i) {
      const int dx = readDelta();
      const int dy = readDelta();
      points[i] = Moved(points[i - 1], dx, dy);
    }
  };
  const bool mayBeWide = header.version >= MapDbHeader::kWideDeltasVersion && box.min != box.max;
  if (!mayBeWide || !SkipZeros(in, 2 * sizeof(std::int8_t))) {
    readDeltas([&] { return in.I8(); });
  } else if (!SkipZeros(in, 2 * sizeof(std::int16_t))) {
    readDeltas([&] { return in.I16(); });
  } else {
    for (UnitPoint& point : points.subspan(1)) point = {in.I32(), in.I32()};
  }
}

/// A count or position in the low bits of a word, and a start code above it.
struct CodedCount {
  CodedCount(unsigned word, int countBits) : count(word & ((1u << countBits) - 1)), startCode(word >> countBits) {}

  std::size_t count;
  int startCode;
};

bool PolylineMeets(std::span<const UnitPoint> points, const UnitFrame& frame, const MapRect& rect) {
  MapPoint from = frame.ToMap(points.front());
  for (const UnitPoint point : points) {
    const MapPoint to = frame.ToMap(point);
    if (SegmentMeetsRect(from, to, rect)) return true;
    from = to;
  }
  return false;
}

/// Keeps the nearest point of the polylines it is shown; the earlier segment wins a tie.
class NearestSearch {
 public:
  NearestSearch(MapPoint target, const UnitFrame& frame)
      : target_(target), weight_(MetricLatitudeWeight(target.y)), frame_(frame) {}

  void Visit(std::span<const UnitPoint> points) {
    for (std::size_t i = 0; i + 1 < points.size(); ++i) {
      const MapPoint point = NearestOnSegment(target_, frame_.ToMap(points[i]), frame_.ToMap(points[i + 1]), weight_);
      const double distance = WeightedDistanceSquared(target_, point, weight_);
      if (distance < leastDistance_) {
        leastDistance_ = distance;
        nearest_ = {point, pointsVisited_ + i};
      }
    }
    pointsVisited_ += points.size();
  }

  PointOnFeature Nearest() const { return nearest_; }

 private:
  MapPoint target_;
  double weight_;
  UnitFrame frame_;
  std::size_t pointsVisited_ = 0;
  double leastDistance_ = std::numeric_limits<double>::infinity();
  PointOnFeature nearest_;
};

}  // namespace

bool LineFeatureReader::Parse(ByteReader& payload, const MapDbHeader& header) {
  const std::uint8_t type = payload.U8();
  SetSubtype(payload.U8());
  const auto [count, startCode] = CodedCount(payload.U16(), map_record::kLineCountBits);
  const bool betweenCorners = startCode >= map_record::kFirstCornerCode;
  if (count < (betweenCorners ? 2 : 1)) return false;

  points_.resize(count);
  std::span<UnitPoint> coded = points_;
  if (betweenCorners) {
    const map_record::LineEnds ends = map_record::CornersFor(Box(), startCode);
    points_.front() = ends.first;
    points_.back() = ends.last;
    coded = coded.first(count - 1);
  } else {
    points_.front() = ReadFirstVertex(payload, static_cast<FieldCode>(startCode), Box());
  }
  ReadFurtherVertices(payload, coded, Box(), header);
  ReadIdOrExtension(payload, type);
  return payload.Ok();
}

RectOverlap LineFeatureReader::IntersectsRect(const MapRect& rect) const {
  const UnitBox box = Frame().ToUnits(rect);
  if (box.Contains(Box())) return RectOverlap::Inside;
  return box.Meets(Box()) && PolylineMeets(points_, Frame(), rect) ? RectOverlap::Crossing : RectOverlap::Apart;
}

bool LineFeatureReader::IntersectsBox(const UnitBox& box) const {
  const UnitFrame asUnits;
  return PolylineMeets(points_, asUnits, asUnits.ToMap(box));
}

PointOnFeature LineFeatureReader::NearestPoint(MapPoint point, NearestMode mode) const {
  if (points_.size() == 1) return FeatureReader::NearestPoint(point, mode);
  NearestSearch search(point, Frame());
  search.Visit(points_);
  return search.Nearest();
}

bool AreaFeatureReader::Parse(ByteReader& payload, const MapDbHeader& header) {
  const std::uint8_t type = payload.U8();
  SetSubtype(payload.U8());
  if (!ReadRings(payload, header) || !ReadEdgeFlags(payload)) return false;
  if (payload.Position() % 2 != 0 && payload.Remaining() > 0) payload.Skip(1);
  ReadIdOrExtension(payload, type);
  return true;
}

// The first ring word holds the ring count; each further one holds where its ring starts among the closed rings'
// points.
bool AreaFeatureReader::ReadRings(ByteReader& payload, const MapDbHeader& header) {
  const std::size_t vertexCount = payload.U16();
  auto [ringCount, startCode] = CodedCount(payload.U16(), map_record::kRingWordBits);
  if (ringCount == 0) return false;
  ByteReader ringWords(payload.Take((ringCount - 1) * sizeof(std::uint16_t)), ByteOrder::Little);
  points_.resize(vertexCount + ringCount);
  rings_.resize(ringCount);

  std::size_t start = 0;
  for (AreaRing& ring : rings_) {
    const CodedCount next(ringWords.U16(), map_record::kRingWordBits);
    const std::size_t end = &ring == &rings_.back() ? points_.size() : next.count;
    if (end < start + 2 || end > points_.size()) return false;
    const std::span<UnitPoint> points = std::span(points_).subspan(start, end - start);
    points.front() = points.back() = ReadFirstVertex(payload, static_cast<FieldCode>(startCode), Box());
    ReadFurtherVertices(payload, points.first(points.size() - 1), Box(), header);
    ring.points = points;
    start = end;
    startCode = next.startCode;
  }
  return payload.Ok();
}

bool AreaFeatureReader::ReadEdgeFlags(ByteReader& payload) {
  const std::size_t edgeCount = points_.size() - rings_.size();
  if (const bool allVisible = payload.U8() != 0; allVisible) {
    edgeFlags_.assign(edgeCount, 1);
  } else {
    const ByteSpan stored = payload.Take(edgeCount);
    edgeFlags_.assign(stored.begin(), stored.end());
  }
  if (!payload.Ok()) return false;

  ByteSpan rest = edgeFlags_;
  for (AreaRing& ring : rings_) {
    ring.edgeVisible = rest.first(ring.points.size() - 1);
    rest = rest.subspan(ring.edgeVisible.size());
  }
  return true;
}

RectOverlap AreaFeatureReader::IntersectsRect(const MapRect& rect) const {
  const UnitBox box = Frame().ToUnits(rect);
  if (box.Contains(Box())) return RectOverlap::Inside;
  if (!box.Meets(Box())) return RectOverlap::Apart;
  const auto meets = [&](const AreaRing& ring) { return PolylineMeets(ring.points, Frame(), rect); };
  const bool overlaps = std::ranges::any_of(rings_, meets) || ContainsPoint(CentreOf(rect));
  return overlaps ? RectOverlap::Crossing : RectOverlap::Apart;
}

bool AreaFeatureReader::IntersectsBox(const UnitBox& box) const {
  return Encloses(std::midpoint(box.min.x, box.max.x), std::midpoint(box.min.y, box.max.y));
}

bool AreaFeatureReader::ContainsPoint(MapPoint point) const {
  const auto [scale, origin] = Frame();
  return Encloses((point.x - origin.x) / scale.x, (point.y - origin.y) / scale.y);
}

// Counts the edges that cross the ray to the right. For whole coordinates the products are exact up to edges of 9e7
// units, more than twice around the world at 1e-5 degree.
bool AreaFeatureReader::Encloses(double x, double y) const {
  bool inside = false;
  for (const AreaRing& ring : rings_) {
    for (std::size_t i = 1; i < ring.points.size(); ++i) {
      const auto [low, high] = std::ranges::minmax(ring.points[i - 1], ring.points[i], {}, &UnitPoint::y);
      if (y < low.y || y >= high.y) continue;
      const double width = static_cast<double>(high.x) - low.x;
      const double height = static_cast<double>(high.y) - low.y;
      if ((x - low.x) * height < (y - low.y) * width) inside = !inside;
    }
  }
  return inside;
}

PointOnFeature AreaFeatureReader::NearestPoint(MapPoint point, NearestMode mode) const {
  if (mode == NearestMode::Surface && ContainsPoint(point)) return {point};
  NearestSearch search(point, Frame());
  for (const AreaRing& ring : rings_) search.Visit(ring.points);
  return search.Nearest();
}

}  // namespace plotvista
