#pragma once

#include <gtest/gtest.h>

#include <random>

#include "mapstore/map_store.h"
#include "mapstore/vector/map_database_set.h"
#include "tests/support/device/test_device.h"
#include "tests/support/maps/map_members.h"

namespace plotvista::test {

inline constexpr MapRect kWholeWorld{{-1000, -1000}, {1000, 1000}};
inline constexpr GeometryKind kAllKinds[] = {GeometryKind::Point, GeometryKind::Area, GeometryKind::Line,
                                             GeometryKind::Box, GeometryKind::Poi};

/// A map store with an empty set of layers.
class LayerTest : public testing::Test {
 protected:
  /// Adds the layer of that name from the mounted container.
  bool Add(const std::string& name) { return set_->AddMap(MapFile(name + ".lay"), MapFile(name + ".clt"), name, true); }

  /// Starts afresh with the one layer called "layer" among these members.
  bool Load(const Members& members) {
    set_.emplace();
    MountContainer(members);
    return Add("layer");
  }

  std::vector<FeatureAddress> Find(const MapQuerySpec& spec) {
    std::vector<FeatureAddress> found;
    set_->BeginQuery(spec);
    while (set_->NextMap()) {
      while (const FeatureReader* feature = set_->NextFeature()) found.push_back(feature->Address());
    }
    return found;
  }

  TestDevice device_;
  MapStore store_;
  std::optional<MapDatabaseSet> set_{std::in_place};
};

/// Makes the same features on every run, of all sizes from a few units to a degree, so that every coding is used.
class RandomFeatures {
 public:
  int Between(int low, int high) { return low + static_cast<int>(random_() % (high - low + 1)); }
  /// Within two degrees of 10 E, 45 N at 1e-5 degree for a unit.
  UnitPoint Position() { return {Between(800'000, 1'200'000), Between(-4'700'000, -4'300'000)}; }
  int Size() { return Between(20, 40) << Between(0, 12); }

  /// Areas are valid polygons, every other one with holes.
  std::vector<mkmap::MapFeature> Make(GeometryKind kind, int count);

 private:
  std::vector<std::vector<mkmap::Vertex>> Geometry(GeometryKind kind);
  std::vector<mkmap::Vertex> Line(UnitPoint start, int size);
  std::vector<mkmap::Vertex> Star(UnitPoint centre, int radius);

  std::mt19937 random_{1};
};

}  // namespace plotvista::test
