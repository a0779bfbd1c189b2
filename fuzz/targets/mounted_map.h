#pragma once

#include "fuzz/targets/handheld.h"
#include "mapstore/map_store.h"

namespace plotvista::fuzz {

/// A device with this file as its base map.
struct MountedMap : Handheld {
  explicit MountedMap(ByteSpan container) {
    Store("map", container);
    store.containers.Set(ContainerSlot::Base,
                         MapContainer::Open(std::move(*OpenFileOnVolume("map", Volume::Internal))));
  }

  MapStore store;
};

}  // namespace plotvista::fuzz
