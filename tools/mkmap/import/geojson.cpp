#include "tools/mkmap/import/geojson.h"

#include <nlohmann/json.hpp>

#include <cmath>
#include <functional>
#include <optional>
#include <set>

#include "base/text.h"
#include "tools/mkmap/import/coordinate_systems.h"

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

std::string TextOf(const Json& value) { return value.is_string() ? value.get<std::string>() : value.dump(); }

bool IsPlainValue(const Json& value) { return value.is_primitive() && !value.is_null(); }

/// Empty when `crs` names none.
std::string NameOfCrs(const Json& crs) {
  for (const char* key : {"name", "code", "href"}) {
    const Json& name = MemberOf(MemberOf(crs, "properties"), key);
    if (IsPlainValue(name)) return TextOf(name);
  }
  return IsPlainValue(crs) ? TextOf(crs) : "";
}

/// GeoJSON is in WGS 84 unless it has a member "crs", which RFC 7946 has dropped but many programs write: on the whole,
/// a feature or a geometry.
class CrsCheck {
 public:
  Result<void> operator()(const Json& object) {
    const std::string name = NameOfCrs(MemberOf(object, "crs"));
    if (name.empty() || accepted_.contains(name)) return {};
    if (Result<void> checked = CheckIsNearWgs84(name); !checked) return checked;
    accepted_.insert(name);
    return {};
  }

 private:
  std::set<std::string> accepted_;  ///< Looking one up takes a while, and each feature may name it.
};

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
    const Json& part = several ? coordinates[i] : coordinates;
    if (part.is_array() && part.empty()) continue;  // So GIS programs write an empty geometry.
    Result<T> item = read(part);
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

Result<void> ReadGeometry(const Json& item, CrsCheck& checkCrs, SourceFeature& feature) {
  if (MemberOf(item, "type") != "Feature") return Failure{"it is not of type Feature"};
  const Json& geometry = MemberOf(item, "geometry");
  for (const Json* object : {&item, &geometry}) {
    if (Result<void> checked = checkCrs(*object); !checked) return checked;
  }
  if (geometry.is_null()) return {};
  if (MemberOf(geometry, "type") != "GeometryCollection") return ReadShape(geometry, feature);
  for (const Json& shape : MemberOf(geometry, "geometries")) {
    if (Result<void> read = ReadShape(shape, feature); !read) return read;
  }
  return {};
}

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

/// Takes each feature out of the document as soon as it is parsed: a parsed document needs many times the memory of its
/// text, and that of a country would not fit.
class FeatureIntake {
 public:
  explicit FeatureIntake(const std::function<void(const SourceFeature&)>& take) : take_(take) {}

  /// As nlohmann::json's callback: whether the value stays in the document.
  bool operator()(int depth, Json::parse_event_t event, const Json& value) {
    using Event = Json::parse_event_t;
    constexpr int kDepthOfMembers = 1, kDepthOfFeatures = 2;
    if (event == Event::key && depth == kDepthOfMembers) isAmongFeatures_ = value == "features";
    const bool isWhole = event == Event::object_end || event == Event::array_end || event == Event::value;
    if (!isWhole || !isAmongFeatures_ || depth != kDepthOfFeatures) return true;
    if (!failure) Take(value);
    return false;
  }

  CrsCheck checkCrs;
  std::optional<Failure> failure;  ///< Of the first feature that has one, which ends the intake.

 private:
  void Take(const Json& item) {
    SourceFeature feature = Identify(item, ++count_);
    if (const Result<void> read = ReadGeometry(item, checkCrs, feature); !read) {
      failure = Failure{feature.description + ": " + read.Error().message};
    } else {
      take_(feature);
    }
  }

  const std::function<void(const SourceFeature&)>& take_;
  std::size_t count_ = 0;
  bool isAmongFeatures_ = false;
};

/// `message` is "[json.exception.kind.number] place: what is wrong".
Failure InPlainWords(std::string_view message) {
  message = TrimLeft(message.substr(message.find(']') + 1));
  if (message.find("ill-formed UTF-8") == std::string_view::npos) return {std::string(message)};
  return {std::string(message.substr(0, message.find(':'))) +
          ": the text is not in UTF-8. GDAL must be told the encoding of its source: -oo ENCODING=CP1252 for a DBF. "
          "Save a CSV in UTF-8 first"};
}

/// What `intake` leaves of the document.
Result<Json> ParseJson(std::istream& file, FeatureIntake& intake) {
  try {
    return Result<Json>(Json::parse(file, std::ref(intake)));
  } catch (const std::exception& error) {
    return InPlainWords(error.what());
  }
}

}  // namespace

Result<void> ReadGeoJson(std::istream& file, const std::function<void(const SourceFeature&)>& take) {
  FeatureIntake intake(take);
  const Result<Json> rest = ParseJson(file, intake);
  if (!rest) return rest.Error();
  if (!MemberOf(*rest, "features").is_array()) return Failure{"not a GeoJSON FeatureCollection"};
  if (Result<void> checked = intake.checkCrs(*rest); !checked) return checked;
  if (intake.failure) return *std::move(intake.failure);
  return {};
}

}  // namespace plotvista::mkmap
