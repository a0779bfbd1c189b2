#pragma once

#include <cmath>

// WGS 84 geometry. The simulated sky keeps its own, so that it cannot share a mistake with the program it tests.

namespace plotvista::sky {

inline constexpr double kSpeedOfLight = 299792458;             ///< m/s
inline constexpr double kEarthRotationRate = 7.2921151467e-5;  ///< rad/s

/// Earth-centred and earth-fixed, in metres or m/s.
struct Ecef {
  double x = 0;
  double y = 0;
  double z = 0;

  bool operator==(const Ecef&) const = default;
};

constexpr Ecef operator+(Ecef a, Ecef b) { return {a.x + b.x, a.y + b.y, a.z + b.z}; }
constexpr Ecef operator-(Ecef a, Ecef b) { return {a.x - b.x, a.y - b.y, a.z - b.z}; }
constexpr Ecef operator*(Ecef a, double factor) { return {a.x * factor, a.y * factor, a.z * factor}; }
constexpr double Dot(Ecef a, Ecef b) { return a.x * b.x + a.y * b.y + a.z * b.z; }
inline double Length(Ecef a) { return std::sqrt(Dot(a, a)); }

struct Geodetic {
  double latitude = 0;   ///< radians
  double longitude = 0;  ///< radians
  double height = 0;     ///< metres above the ellipsoid
};

struct Enu {
  double east = 0;
  double north = 0;
  double up = 0;
};

struct LookAngles {
  double elevation = 0;  ///< radians
  double azimuth = 0;    ///< radians from true north, within [0, 2 pi)
};

Ecef ToEcef(const Geodetic& place);
/// Latitude and longitude in degrees, height in metres above the ellipsoid.
Ecef PlaceAt(double latitude, double longitude, double height);
/// Good to a micrometre near the earth's surface.
Geodetic ToGeodetic(Ecef position);

/// The horizon of a place.
class Horizon {
 public:
  explicit Horizon(Ecef origin);

  const Geodetic& Place() const { return place_; }
  /// Turns a difference of positions, or a velocity.
  Enu ToLocal(Ecef vector) const { return {Dot(vector, east_), Dot(vector, north_), Dot(vector, up_)}; }
  /// The position that lies `offset` from the origin.
  Ecef Offset(Enu offset) const { return origin_ + east_ * offset.east + north_ * offset.north + up_ * offset.up; }
  LookAngles LookAt(Ecef target) const;

 private:
  Ecef origin_;
  Geodetic place_;
  Ecef east_;
  Ecef north_;
  Ecef up_;
};

}  // namespace plotvista::sky
