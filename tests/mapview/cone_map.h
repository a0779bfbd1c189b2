#pragma once

#include <algorithm>

#include "core/geodesy/great_circle.h"
#include "tests/support/map_view/test_map_view.h"
#include "tools/mkmap/import/relief_builder.h"

namespace plotvista::test {

/// A cone of 600 m whose tip is the crossroads, and which falls one in four to a plain at 13 m.
inline double ConeHeight(LatLon position) {
  return std::max(600 - ComputeDistanceBearing(kCrossroads, position).length / 4.0, 13.0);
}

/// `CrossroadsMap` on that cone. The terrain ends 3 km east and west of it.
inline Members ConeMap() {
  constexpr int kReach = 150;
  constexpr double kStep = 1.0 / 3600;
  mkmap::HeightGrid grid{2 * kReach + 1, 2 * kReach + 1, 9.9 - kReach * kStep, 49.2 - kReach * kStep, kStep};
  for (int node = 0; node < grid.columns * grid.rows; ++node) {
    grid.heights.push_back(
        ConeHeight(Degrees(grid.North() - node / grid.columns * kStep, grid.west + node % grid.columns * kStep)));
  }
  Members members = CrossroadsMap();
  EXPECT_TRUE(mkmap::AddRelief(members, grid, ContainerSlot::Detail));
  return members;
}

}  // namespace plotvista::test
