#pragma once

#include <optional>
#include <variant>

#include "core/geodesy/ellipsoid.h"
#include "core/geodesy/position.h"
#include "core/geodesy/user_grid.h"

// Map projections on an ellipsoid, after J. P. Snyder, "Map Projections: A Working Manual" (USGS, 1987), whose symbols
// the sources use. Angles are radians. Call them through `Project` and `Unproject`, which refuse what is no result.

namespace plotvista {

/// Metres from a projection's own origin, without any false easting or northing.
struct GridPoint {
  double easting = 0;
  double northing = 0;
};

/// Good to a micrometre up to 30 degrees from the central meridian.
struct TransverseMercator {
  LatLon origin;
  double scale = 1;

  GridPoint Forward(LatLon position, const Ellipsoid& ellipsoid) const;
  LatLon Inverse(GridPoint point, const Ellipsoid& ellipsoid) const;
};

/// Equal parallels give the cone that touches that parallel.
struct LambertConformalConic {
  LatLon origin;
  double firstParallel = 0;
  double secondParallel = 0;
  double scale = 1;

  GridPoint Forward(LatLon position, const Ellipsoid& ellipsoid) const;
  LatLon Inverse(GridPoint point, const Ellipsoid& ellipsoid) const;
};

/// Polar when the origin is within 0.1 degree of a pole. At either pole the origin's meridian runs towards increasing
/// northing, which in the north is 180 degrees from the usual convention.
struct Stereographic {
  LatLon origin;
  double scale = 1;
  std::optional<double> trueScaleLatitude;  ///< Polar only; it takes the place of `scale`

  GridPoint Forward(LatLon position, const Ellipsoid& ellipsoid) const;
  LatLon Inverse(GridPoint point, const Ellipsoid& ellipsoid) const;
};

/// Hotine's form: coordinates count from the natural origin, and are turned by the central line's azimuth.
struct ObliqueMercator {
  struct TwoPoints {
    LatLon first;
    LatLon second;
  };

  LatLon centre;
  double scale = 1;
  double azimuth = 0;                    ///< Of the central line, at the centre
  std::optional<TwoPoints> centralLine;  ///< Takes the place of the azimuth and the centre's longitude

  GridPoint Forward(LatLon position, const Ellipsoid& ellipsoid) const;
  LatLon Inverse(GridPoint point, const Ellipsoid& ellipsoid) const;
};

/// The American polyconic. The scale applies to the whole easting and northing.
struct Polyconic {
  LatLon origin;
  double scale = 1;

  GridPoint Forward(LatLon position, const Ellipsoid& ellipsoid) const;
  LatLon Inverse(GridPoint point, const Ellipsoid& ellipsoid) const;
};

/// The Swiss double projection, centred on Bern, by swisstopo's rigorous formulas. Always on Bessel's ellipsoid.
struct SwissGrid {
  static GridPoint Forward(LatLon position);
  static LatLon Inverse(GridPoint point);
};

using Projection =
    std::variant<TransverseMercator, LambertConformalConic, Stereographic, ObliqueMercator, Polyconic, SwissGrid>;

/// Nothing where the projection, or its constants, give no finite result.
std::optional<GridPoint> Project(const Projection& projection, LatLon position, const Ellipsoid& ellipsoid);

/// Nothing when the point stands for no position. The longitude is within [-pi, pi].
std::optional<LatLon> Unproject(const Projection& projection, GridPoint point, const Ellipsoid& ellipsoid);

/// Nothing for a kind or variant that does not exist.
std::optional<Projection> ProjectionOf(const UserGridRecord& grid);

}  // namespace plotvista
