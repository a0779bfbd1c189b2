#pragma once

#include <optional>

#include "core/geodesy/position.h"

namespace plotvista {

/// The length of a walk and the area that it encloses, kept up fix by fix on a sphere of 6371 km. Steps are taken as
/// flat: for figures under 1 km the length is within 1e-6 of the sphere's and the area within 2e-4 up to 60 degrees of
/// latitude. Against WGS84 either can be off by more than 0.5 %.
class LengthAreaAccumulator {
 public:
  /// Makes `position` the start of the walk.
  void Begin(LatLon position);
  /// Ignored before `Begin` and after `Close`.
  void Add(LatLon position);
  /// Walks back to the start.
  void Close();

  /// Metres.
  double Length() const { return length_; }
  /// Square metres, as if closed now; positive when walked clockwise.
  double Area() const { return area_; }

 private:
  std::optional<LatLon> first_;
  LatLon last_;
  double lowestLatitude_ = 0;
  double highestLatitude_ = 0;
  double areaSum_ = 0;  ///< Square radians between the walk and the equator.
  double length_ = 0;
  double area_ = 0;
};

}  // namespace plotvista
