#pragma once

#include <optional>

#include "core/geodesy/position.h"

namespace plotvista {

/// The length of a walk and the area that it encloses, kept up fix by fix on a sphere of 6371 km. Steps are taken as
/// flat: for figures under 1 km the length is within 1e-6 of the sphere's and the area within 2e-4 up to 60 degrees of
/// latitude. Against WGS84 either can be off by more than 0.5 %.
class LengthAreaAccumulator {
 public:
  void Add(LatLon position);
  /// Only once after each `Add`.
  void RemoveLast() { walk_ = beforeLast_; }
  /// Walks back to the start.
  void Close();

  /// Goes on from figures that are better than those of the positions so far.
  void SetFigures(double length, double area);

  /// Metres.
  double Length() const { return walk_.length + lengthCorrection_; }
  /// Square metres, as if closed now; positive when walked clockwise.
  double Area() const { return walk_.area + areaCorrection_; }

 private:
  struct Walk {
    std::optional<LatLon> first;
    LatLon last;
    double lowestLatitude = 0;
    double highestLatitude = 0;
    double areaSum = 0;  ///< Square radians between the walk and the equator.
    double length = 0;
    double area = 0;
  };

  Walk walk_;
  Walk beforeLast_;
  double lengthCorrection_ = 0;
  double areaCorrection_ = 0;
};

}  // namespace plotvista
