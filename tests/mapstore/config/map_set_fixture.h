#pragma once

#include <gmock/gmock.h>

#include "mapstore/config/map_set.h"
#include "mapstore/map_store.h"
#include "tests/support/core/test_core.h"
#include "tests/support/maps/test_maps.h"

namespace plotvista::test {

/// Builds a set of empty layers from typed profiles.
class MapSetTest : public testing::Test {
 protected:
  static constexpr const char* kView = "\n[TRANSFORMCOORD]\nTRANSFORM=2 0 0 -40 -40 383 383 40 40\nMETRICINFO=257500";

  /// Adds a profile with a layer for each letter of `kinds`: Point, Area, Line, Box or point of Interest. `more` goes
  /// on in its section "LAYERS". Layers are named "L0", "L1" ... through the set.
  void AddMap(const std::string& name, std::string_view kinds, const std::string& more,
              const std::string& levels = "1 17 1 17 1 17") {
    static const std::map<char, GeometryKind> kKinds{{'P', GeometryKind::Point},
                                                     {'A', GeometryKind::Area},
                                                     {'L', GeometryKind::Line},
                                                     {'B', GeometryKind::Box},
                                                     {'I', GeometryKind::Poi}};
    std::string text = Format("[LAYERS]\nNUMBER=%zu\n", kinds.size());
    for (std::size_t i = 0; i < kinds.size(); ++i, ++layerCount_) {
      text += Format("%zu=L%d l%d 10 1 0 ", i, layerCount_, layerCount_);
      for (std::size_t step = 0; step < kMapDetailSteps; ++step) text += levels + " ";
      text += "DARK_GRAY SINGLE_LINE\n";
      AddLayer(members_, Format("l%d", layerCount_),
               {.mapId = static_cast<std::uint16_t>(100 + layerCount_), .kind = kKinds.at(kinds[i])}, {});
    }
    members_.push_back(ProfileMember(name, text + more));
  }

  void AddMain(std::string_view kinds, const std::string& more = "") { AddMap("lay_info.ini", kinds, more + kView); }
  void ListMaps(std::string_view list) { members_.push_back(TextMember("add_maps.cfg", list)); }

  Result<MapSet> TryLoad() {
    MountContainer(members_);
    return LoadMapSet();
  }

  MapSet Load() {
    Result<MapSet> set = TryLoad();
    if (!set) throw std::runtime_error(set.Error().message);
    return std::move(*set);
  }

  void Restart() {
    members_.clear();
    layerCount_ = 0;
  }

  TestCore core_;
  MapStore store_;
  Members members_;
  int layerCount_ = 0;
};

}  // namespace plotvista::test
