#pragma once

#include <gtest/gtest.h>

#include "tests/support/map_world/test_map_world.h"

namespace plotvista::test {

/// A base map whose layers are given one by one.
class TypedMapTest : public testing::Test, protected TestMapWorld {
 protected:
  static constexpr mkmap::MapDbSpec kSpec = {};

  /// `look` is a colour and a style. The layer is shown at `levels`, and has no names.
  void Layer(const std::string& name, GeometryKind kind, const std::string& look,
             const std::vector<mkmap::MapFeature>& features = {}, const std::string& levels = "1 17") {
    const std::string member = Format("layer%d", layerCount_);
    lines_ += Format("%d=%s %s 10 1 -1 ", layerCount_++, name.c_str(), member.c_str());
    for (std::size_t step = 0; step < kMapDetailSteps; ++step) lines_ += levels + " 0 0 0 0 ";
    lines_ += look + "\n";
    AddLayer(members_, member, {.mapId = static_cast<std::uint16_t>(layerCount_), .kind = kind}, features);
  }

  /// Loads the layers so far and forgets them. `more` is the rest of the profile.
  MapWorld& LoadLayers(const std::string& more = "") {
    members_.push_back(ProfileMember("lay_info.ini", Format("[LAYERS]\nNUMBER=%d\n", std::exchange(layerCount_, 0)) +
                                                         std::exchange(lines_, "") + kView + more));
    MountContainer(std::exchange(members_, {}));
    return Load();
  }

  /// Through points that lie so many metres north and east of `origin`.
  static std::vector<mkmap::Vertex> Path(LatLon origin, const std::vector<std::pair<double, double>>& offsets) {
    std::vector<mkmap::Vertex> path;
    for (const auto& [north, east] : offsets) {
      path.push_back({kSpec.Frame().ToUnits(ToMapPoint(Offset(origin, north, east)))});
    }
    return path;
  }

 private:
  static constexpr const char* kView = "[TRANSFORMCOORD]\nTRANSFORM=2 0 0 -40 -40 383 383 40 40\nMETRICINFO=257500\n";

  Members members_;
  std::string lines_;
  int layerCount_ = 0;
};

}  // namespace plotvista::test
