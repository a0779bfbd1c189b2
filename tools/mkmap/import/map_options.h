#pragma once

#include <cstddef>
#include <cstdint>
#include <string>
#include <vector>

#include "base/text.h"
#include "mapstore/container/map_containers.h"
#include "tools/mkmap/encode/map_db_encoder.h"

namespace plotvista::mkmap {

struct MapOptions {
  ContainerSlot slot = ContainerSlot::Detail;
  /// UTF-8. Up to 18 characters of name, and up to 9 notices of 23.
  std::string name;
  std::vector<std::string> notices;
};

/// Any base map can be open with any detail map, so the two sorts never share a name or a map id.
struct MapNaming {
  const char* database;
  const char* layerPrefix;
  std::uint16_t firstMapId;
  double unit;

  static constexpr MapNaming Of(ContainerSlot slot) {
    return slot == ContainerSlot::Base ? MapNaming{"base", "Base_", 1, kBaseMapUnit}
                                       : MapNaming{"detail", "", 1001, kDetailMapUnit};
  }

  /// Without its extension.
  std::string LayerMember(std::size_t layer) const { return Format("%s%02zu", database, layer); }
};

}  // namespace plotvista::mkmap
