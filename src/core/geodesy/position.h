#pragma once

namespace plotvista {

/// Radians, north and east positive. On WGS84 unless its user says otherwise.
struct LatLon {
  double latitude = 0;
  double longitude = 0;

  bool operator==(const LatLon&) const = default;
};

/// The two that are typed apart.
struct PartsOfPosition {
  bool place = false;
  bool elevation = false;

  bool Any() const { return place || elevation; }
  void Add(PartsOfPosition others) {
    place = place || others.place;
    elevation = elevation || others.elevation;
  }
  void Remove(PartsOfPosition others) {
    place = place && !others.place;
    elevation = elevation && !others.elevation;
  }
};

struct GeodeticPosition {
  LatLon latLon;
  float height = 0;  ///< Metres above the ellipsoid

  bool operator==(const GeodeticPosition&) const = default;
};

/// Earth-centred, earth-fixed metres: x towards 0 N 0 E, z towards the north pole.
struct Ecef {
  double x = 0;
  double y = 0;
  double z = 0;

  Ecef operator-(const Ecef& other) const { return {x - other.x, y - other.y, z - other.z}; }
  bool operator==(const Ecef&) const = default;
};

}  // namespace plotvista
