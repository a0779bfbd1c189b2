#pragma once

#include <gtest/gtest.h>

#include "tests/support/map_world/test_map_world.h"
#include "tools/mkmap/encode/name_db_encoder.h"

namespace plotvista::test {

/// A base map whose layers are given one by one.
class TypedMapTest : public testing::Test, protected TestMapWorld {
 protected:
  static constexpr mkmap::MapDbSpec kSpec = {};

  /// `look` is a colour and a style. The layer is shown at `levels`, and its names are those of `AddNames`.
  void Layer(const std::string& name, GeometryKind kind, const std::string& look,
             const std::vector<mkmap::MapFeature>& features = {}, const std::string& levels = "1 17") {
    const std::string member = Format("layer%d", layerCount_);
    lines_ += Format("%d=%s %s 10 1 %d ", layerCount_++, name.c_str(), member.c_str(), named_ ? 0 : -1);
    for (std::size_t step = 0; step < kMapDetailSteps; ++step) lines_ += levels + " 0 0 0 0 ";
    lines_ += look + "\n";
    AddLayer(members_, member, {.mapId = static_cast<std::uint16_t>(layerCount_), .kind = kind}, features);
  }

  /// For the layers that follow. The profile must name the database "NAMES".
  void AddNames(const mkmap::NameTable& table) {
    const Result<Members> database = mkmap::EncodeNameDb("NAMES", {&table, 1});
    members_.insert(members_.end(), database->begin(), database->end());
    named_ = true;
  }
  void AddMember(mkmap::Member member) { members_.push_back(std::move(member)); }

  /// Loads the layers so far and forgets them. `more` is the rest of the profile.
  MapWorld& LoadLayers(const std::string& more = "") {
    members_.push_back(ProfileMember("lay_info.ini", Format("[LAYERS]\nNUMBER=%d\n", std::exchange(layerCount_, 0)) +
                                                         std::exchange(lines_, "") + more + "\n" + kView));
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
  bool named_ = false;
};

}  // namespace plotvista::test
