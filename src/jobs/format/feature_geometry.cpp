#include "jobs/format/feature_geometry.h"

#include <algorithm>
#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

std::int32_t ToVertexUnits(double radians) {
  return static_cast<std::int32_t>(std::lround(ToDegrees(radians) / kDegreesPerVertexUnit));
}

}  // namespace

JobVertex ToJobVertex(LatLon position) {
  return {ToVertexUnits(position.longitude), ToVertexUnits(-position.latitude)};
}

LatLon ToLatLon(JobVertex vertex) {
  return {-ToRadians(vertex.y * kDegreesPerVertexUnit), ToRadians(vertex.x * kDegreesPerVertexUnit)};
}

void VertexBox::Include(JobVertex vertex) {
  min = {std::min(min.x, vertex.x), std::min(min.y, vertex.y)};
  max = {std::max(max.x, vertex.x), std::max(max.y, vertex.y)};
}

FeatureGeometry::FeatureGeometry(FeatureShape shape, Part part) : shape_(shape) { AddPart(std::move(part)); }

void FeatureGeometry::AddPart(Part part) {
  for (const JobVertex vertex : part.vertices) box_.Include(vertex);
  parts_.push_back(std::move(part));
}

void FeatureGeometry::AddVertex(JobVertex vertex) {
  parts_.back().vertices.push_back(vertex);
  box_.Include(vertex);
}

void FeatureGeometry::MoveLastVertex(JobVertex vertex) {
  if (LastPart().vertices.empty()) return;
  if (shape_ == FeatureShape::Point) box_ = {};
  parts_.back().vertices.pop_back();
  AddVertex(vertex);
}

void FeatureGeometry::SetMeasures(double length, double area) {
  parts_.back().length = length;
  parts_.back().area = shape_ == FeatureShape::Area ? area : 0;
}

std::vector<JobRecord> FeatureGeometry::ToRecords() const {
  if (shape_ == FeatureShape::Point) return {PointVertexRecord{parts_.front().vertices.front()}};
  std::vector<JobRecord> records;
  for (const Part& part : parts_) {
    const LineVerticesRecord line{part.length, part.vertices};
    records.push_back(shape_ == FeatureShape::Area ? JobRecord(AreaVerticesRecord{line, part.area}) : line);
  }
  return records;
}

}  // namespace plotvista
