#pragma once

#include <cstdint>
#include <limits>
#include <vector>

#include "jobs/format/job_records.h"

namespace plotvista {

inline constexpr double kDegreesPerVertexUnit = 1e-5;

JobVertex ToJobVertex(LatLon position);
LatLon ToLatLon(JobVertex vertex);

/// Empty while its minimum lies above its maximum.
struct VertexBox {
  JobVertex min{std::numeric_limits<std::int32_t>::max(), std::numeric_limits<std::int32_t>::max()};
  JobVertex max{std::numeric_limits<std::int32_t>::min(), std::numeric_limits<std::int32_t>::min()};

  void Include(JobVertex vertex);
};

/// Where a feature lies: a point, or a line or area in one or more parts. A part that continues the one before starts
/// on its last vertex, and carries the length and area of the feature so far. Jobs from elsewhere may have separate
/// parts.
class FeatureGeometry {
 public:
  struct Part {
    std::vector<JobVertex> vertices;
    double length = 0;  ///< Metres; an area's perimeter once it is closed.
    double area = 0;    ///< Square metres, signed.

    bool operator==(const Part&) const = default;
  };

  /// A line or area of one part.
  FeatureGeometry(FeatureShape shape, Part part);
  /// A point.
  explicit FeatureGeometry(JobVertex vertex) : FeatureGeometry(FeatureShape::Point, {{vertex}}) {}

  /// Never `Grid`: the points of a grid are points.
  FeatureShape GetKind() const { return shape_; }
  /// At least one.
  const std::vector<Part>& Parts() const { return parts_; }
  const Part& LastPart() const { return parts_.back(); }
  const VertexBox& Box() const { return box_; }

  void AddPart(Part part);
  /// These work on the last part.
  void AddVertex(JobVertex vertex);
  void MoveLastVertex(JobVertex vertex);
  void RemoveLastVertex() { parts_.back().vertices.pop_back(); }
  void SetMeasures(double length, double area);

  /// One record for each part.
  std::vector<JobRecord> ToRecords() const;

 private:
  FeatureShape shape_;
  std::vector<Part> parts_;
  VertexBox box_;
};

}  // namespace plotvista
