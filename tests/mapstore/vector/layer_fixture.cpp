#include "tests/mapstore/vector/layer_fixture.h"

#include "base/angles.h"

namespace plotvista::test {

std::vector<mkmap::MapFeature> RandomFeatures::Make(GeometryKind kind, int count) {
  std::vector<mkmap::MapFeature> features(count);
  for (mkmap::MapFeature& feature : features) {
    feature.parts = Geometry(kind);
    feature.subtype = Between(0, 255);
    if (Between(0, 3) > 0) feature.id = std::uint32_t(Between(0, 0xF7)) << 24 | Between(1, 130'000);
    if (kind == GeometryKind::Poi) {
      feature.category = Between(1, 255);
    } else if (kind == GeometryKind::Box) {
      feature.placement = Between(0, 65535);
    } else {
      if (Between(0, 4) == 0) feature.attributes = FeatureAttributes{3, 12};
      if (Between(0, 4) == 0) feature.text = std::string(Between(1, 80), 't');
    }
  }
  return features;
}

std::vector<std::vector<mkmap::Vertex>> RandomFeatures::Geometry(GeometryKind kind) {
  const UnitPoint at = Position();
  const int size = Size();
  switch (kind) {
    case GeometryKind::Line: return {Line(at, size)};
    case GeometryKind::Box: return {{{at}, {{at.x + size, at.y + Size()}}}};
    case GeometryKind::Area:
      if (size < 200 || Between(0, 1) == 0) return {Star(at, size)};
      return {Star(at, size), Star({at.x - size / 5, at.y}, size / 6), Star({at.x + size / 5, at.y}, size / 6)};
    default: return {{{at}}};
  }
}

std::vector<mkmap::Vertex> RandomFeatures::Line(UnitPoint start, int size) {
  std::vector<mkmap::Vertex> line{{start}};
  for (int segments = Between(1, 8); segments > 0; --segments) {
    const UnitPoint last = line.back().point;
    line.push_back({{last.x + Between(-size, size), last.y + (Between(-size, size) | 1)}});
  }
  return line;
}

std::vector<mkmap::Vertex> RandomFeatures::Star(UnitPoint centre, int radius) {
  std::vector<mkmap::Vertex> ring(Between(6, 12));
  const bool cut = Between(0, 2) == 0;
  for (std::size_t i = 0; i < ring.size(); ++i) {
    const double angle = kTwoPi * i / ring.size();
    const int reach = Between(radius / 2, radius);
    ring[i].point = {centre.x + int(reach * std::cos(angle)), centre.y + int(reach * std::sin(angle))};
    ring[i].edgeVisible = !cut || Between(0, 1) == 0;
  }
  return ring;
}

}  // namespace plotvista::test
