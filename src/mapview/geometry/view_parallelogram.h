#pragma once

#include "mapstore/vector/map_coordinates.h"

namespace plotvista {

/// The world points under three corners of a screen rectangle, which may be turned or sheared against the world.
struct ViewParallelogram {
  MapPoint topLeft;
  MapPoint topRight;
  MapPoint bottomLeft;

  MapPoint Centre() const { return (topRight + bottomLeft) * 0.5; }
  double TopLength() const;
  double LeftLength() const;

  ViewParallelogram CentredOn(MapPoint centre) const;
  /// About the centre.
  ViewParallelogram ScaleParallelogram(double factor) const;
  /// With one edge lengthened to give the aspect of `reference`, and the same centre. No edge may be of zero length.
  ViewParallelogram MatchParallelogramAspect(const ViewParallelogram& reference) const;
};

}  // namespace plotvista
