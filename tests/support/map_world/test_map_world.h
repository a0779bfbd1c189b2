#pragma once

#include <memory>

#include "mapstore/map_store.h"
#include "mapview/world/map_world.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"

namespace plotvista::test {

inline constexpr LatLon kDemoTownCentre = {ToRadians(49.2), ToRadians(9.9)};
inline constexpr LatLon kMonacoCentre = {ToRadians(43.7375), ToRadians(7.4225)};

/// A handheld with its stores and the map store. Mount the containers, then `Load`.
class TestMapWorld : public TestCore {
 public:
  /// Replaces the world. Throws when the set does not load.
  MapWorld& Load();

  /// Centres the view and zooms to the level.
  void Show(LatLon centre, int level);

 private:
  MapStore store_;
  std::unique_ptr<MapWorld> world_;
};

}  // namespace plotvista::test
