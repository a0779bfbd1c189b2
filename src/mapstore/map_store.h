#pragma once

#include "mapstore/container/map_catalog.h"
#include "mapstore/container/map_containers.h"
#include "mapstore/icons/icon_sets.h"
#include "mapstore/memory/mem_budget.h"

namespace plotvista {

/// In the settings, in place of the detail map's name.
inline constexpr std::string_view kNoDetailMapName = "invalidX.img";

/// The map store's one-of-a-kind objects. It is made after the device, and outlives everything that reads map data.
struct MapStore {
  MemBudget budget;
  MapCatalogs catalogs;
  MapContainers containers;
  IconSets iconSets;
};

/// Opens the base map and then the detail map that the settings name, with their icon sets, and falls back to the
/// default files. The settings are left naming what was tried last, and a chosen map that is not in use is reported as
/// unreadable. False without a usable base map; a detail map is optional. Call it once at start-up, after the detail
/// maps were listed.
bool OpenMapContainers();

/// For when the layers of the open base map turn out to be damaged. False when that was the built-in one.
bool FallBackOnBuiltInBaseMap();

}  // namespace plotvista
