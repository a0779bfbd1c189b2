#include "mapview/world/feature_geometry.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "mapstore/vector/map_metric.h"
#include "mapstore/vector/shape_readers.h"

namespace plotvista {
namespace {

constexpr std::uint32_t kIndirectBit = 1u << 31;
/// In degrees.
constexpr double kShortestSegment = 1e-7;

}  // namespace

std::optional<FeatureAddress> FindFeatureRecord(MapSet& set, const SearchGroup& group, const NameRecord& record) {
  const std::optional<std::uint16_t> mapId = group.TableForType(record.layerPosition);
  if (!mapId || record.slot == 0) return std::nullopt;
  if ((record.cell & kIndirectBit) == 0) return FeatureAddress{*mapId, record.cell, record.slot};

  SearchTable* const table = set.search.TableForGroup(group);
  const std::optional<NameRecord> other = table ? table->ReadRecord(record.cell & ~kIndirectBit) : std::nullopt;
  if (!other) return std::nullopt;
  return FeatureAddress{*mapId, other->cell, other->slot};
}

std::optional<FeaturePlace> GetFeatureBox(MapSet& set, const SearchGroup& group, const NameRecord& record) {
  const std::optional<FeatureAddress> address = FindFeatureRecord(set, group, record);
  const std::unique_ptr<FeatureReader> feature = address ? set.databases->ReadFeature(*address) : nullptr;
  if (!feature) return std::nullopt;
  const MapRect box = feature->GetBoxExtent();
  return FeaturePlace{*address, box, feature->NearestPoint(CentreOf(box), NearestMode::Surface).point};
}

std::optional<MapPoint> GetPointAlongLine(MapSet& set, const FeatureAddress& address, double fraction) {
  const std::unique_ptr<FeatureReader> feature = set.databases->ReadFeature(address);
  if (!feature || feature->Kind() != GeometryKind::Line) return std::nullopt;
  std::vector<MapPoint> points;
  for (const UnitPoint point : feature->As<LineFeatureReader>().Points())
    points.push_back(feature->Frame().ToMap(point));
  return PointAlongPolyline(points, fraction <= 1 ? fraction : 0);
}

MapPoint PointAlongPolyline(std::span<const MapPoint> points, double fraction) {
  if (fraction <= 0 || points.size() == 1) return points.front();
  if (fraction >= 1) return points.back();

  std::vector<double> lengths = {0};
  for (std::size_t i = 1; i < points.size(); ++i) {
    const double weight = MetricLatitudeWeight(points[i - 1].y);
    lengths.push_back(lengths.back() + std::sqrt(WeightedDistanceSquared(points[i - 1], points[i], weight)));
  }
  const double target = lengths.back() * fraction;
  const auto end = std::lower_bound(lengths.begin() + 1, lengths.end() - 1, target) - lengths.begin();
  const double length = lengths[end] - lengths[end - 1];
  const double share = length < kShortestSegment ? 1 : (target - lengths[end - 1]) / length;
  return points[end - 1] * (1 - share) + points[end] * share;
}

}  // namespace plotvista
