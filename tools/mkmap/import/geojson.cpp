#include "tools/mkmap/import/geojson.h"

#include <nlohmann/json.hpp>

#include <cmath>

#include "base/text.h"

namespace plotvista::mkmap {
namespace {

using Json = nlohmann::json;

constexpr double kMaxLongitude = 180;
constexpr double kMaxLatitude = 90;
constexpr std::size_t kLeastRingPositions = 4;

/// Null when `object` lacks it or is no object.
const Json& MemberOf(const Json& object, const char* key) {
  static const Json kNull;
  const auto found = object.find(key);
  return found == object.end() ? kNull : *found;
}

template <typename T>
Result<std::vector<T>> ReadList(const Json& list, Result<T> (*readItem)(const Json&)) {
  if (!list.is_array()) return Failure{"its coordinates are not nested as its type needs"};
  std::vector<T> items;
  for (const Json& element : list) {
    Result<T> item = readItem(element);
    if (!item) return item.Error();
    items.push_back(std::move(*item));
  }
  return items;
}

Result<MapPoint> ReadPosition(const Json& position) {
  if (!position.is_array() || position.size() < 2 || !position[0].is_number() || !position[1].is_number()) {
    return Failure{"a position is not a pair of numbers"};
  }
  const double longitude = position[0], latitude = position[1];
  if (std::abs(longitude) > kMaxLongitude || std::abs(latitude) > kMaxLatitude) {
    return Failure{Format("%g, %g is not a longitude and a latitude in degrees", longitude, latitude)};
  }
  return MapPoint{longitude, -latitude};
}

Result<MapPath> ReadLine(const Json& positions) {
  Result<MapPath> line = ReadList(positions, ReadPosition);
  if (line && line->size() < 2) return Failure{"a line has fewer than two positions"};
  return line;
}

Result<MapPath> ReadRing(const Json& positions) {
  Result<MapPath> ring = ReadList(positions, ReadPosition);
  if (ring && (ring->size() < kLeastRingPositions || ring->front() != ring->back())) {
    return Failure{"a ring is not closed, or has fewer than four positions"};
  }
  return ring;
}

Result<std::vector<MapPath>> ReadPolygon(const Json& rings) { return ReadList(rings, ReadRing); }

template <typename T>
Result<void> Append(const Json& coordinates, bool several, Result<T> (*read)(const Json&), std::vector<T>& all) {
  if (several && !coordinates.is_array()) return Failure{"it has no list of coordinates"};
  for (std::size_t i = 0; i < (several ? coordinates.size() : 1); ++i) {
    Result<T> item = read(several ? coordinates[i] : coordinates);
    if (!item) return item.Error();
    all.push_back(std::move(*item));
  }
  return {};
}

Result<void> ReadShape(const Json& geometry, SourceFeature& feature) {
  const Json& type = MemberOf(geometry, "type");
  const Json& coordinates = MemberOf(geometry, "coordinates");
  for (const bool several : {false, true}) {
    const std::string prefix = several ? "Multi" : "";
    if (type == prefix + "Point") return Append(coordinates, several, ReadPosition, feature.points);
    if (type == prefix + "LineString") return Append(coordinates, several, ReadLine, feature.lines);
    if (type == prefix + "Polygon") return Append(coordinates, several, ReadPolygon, feature.polygons);
  }
  return Failure{"its geometry is of no known type"};
}

Result<void> ReadGeometry(const Json& item, SourceFeature& feature) {
  if (MemberOf(item, "type") != "Feature") return Failure{"it is not of type Feature"};
  const Json& geometry = MemberOf(item, "geometry");
  if (geometry.is_null()) return {};
  if (MemberOf(geometry, "type") != "GeometryCollection") return ReadShape(geometry, feature);
  for (const Json& shape : MemberOf(geometry, "geometries")) {
    if (Result<void> read = ReadShape(shape, feature); !read) return read;
  }
  return {};
}

std::string TextOf(const Json& value) { return value.is_string() ? value.get<std::string>() : value.dump(); }

bool IsPlainValue(const Json& value) { return value.is_primitive() && !value.is_null(); }

SourceFeature Identify(const Json& item, std::size_t number) {
  SourceFeature feature{.description = Format("feature %zu", number)};
  for (const auto& [key, value] : MemberOf(item, "properties").items()) {
    if (IsPlainValue(value)) feature.tags[key] = TextOf(value);
  }
  if (feature.tags.contains("name")) {
    feature.description += " (" + feature.tags["name"] + ")";
  } else if (const Json& id = MemberOf(item, "id"); IsPlainValue(id)) {
    feature.description += " (id " + TextOf(id) + ")";
  }
  return feature;
}

Result<Json> ParseJson(std::string_view text) {
  try {
    return Result<Json>(Json::parse(text));
  } catch (const Json::exception& error) {
    const std::string_view message = error.what();  // "[json.exception.kind.number] what is wrong"
    return Failure{std::string(TrimLeft(message.substr(message.find(']') + 1)))};
  }
}

}  // namespace

Result<std::vector<SourceFeature>> ParseGeoJson(std::string_view text) {
  const Result<Json> document = ParseJson(text);
  if (!document) return document.Error();
  const Json& items = MemberOf(*document, "features");
  if (!items.is_array()) return Failure{"not a GeoJSON FeatureCollection"};

  std::vector<SourceFeature> features;
  for (const Json& item : items) {
    SourceFeature& feature = features.emplace_back(Identify(item, features.size() + 1));
    if (const Result<void> read = ReadGeometry(item, feature); !read) {
      return Failure{feature.description + ": " + read.Error().message};
    }
  }
  return features;
}

}  // namespace plotvista::mkmap
