#include "tests/support/map_world/test_map_world.h"

#include <cstdlib>
#include <stdexcept>

namespace plotvista::test {

MapWorld& TestMapWorld::Load() {
  world_.reset();
  Result<std::unique_ptr<MapWorld>> world = CreateMapWorld();
  if (!world) throw std::runtime_error(world.Error().message);
  world_ = std::move(*world);
  return *world_;
}

void TestMapWorld::Show(LatLon centre, int level) {
  world_->SetViewCentre(centre);
  const int from = world_->SyncZoomLevelToScale();
  for (int step = 0; step < std::abs(level - from); ++step) {
    world_->ZoomOneLevel(level < from ? Zoom::In : Zoom::Out, centre);
  }
  world_->UpdateLayerVisibility();
}

}  // namespace plotvista::test
