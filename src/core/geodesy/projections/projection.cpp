#include "core/geodesy/projections/projection.h"

#include <cmath>

#include "base/angles.h"

namespace plotvista {
namespace {

template <typename Kind>
constexpr bool kHasOwnEllipsoid = std::is_same_v<Kind, SwissGrid>;

std::optional<Projection> StereographicOf(const UserGridRecord& grid) {
  const auto centredAt = [&](double latitude, std::optional<double> trueScaleLatitude = std::nullopt) {
    return Stereographic{{latitude, grid.origin.longitude}, grid.scale, trueScaleLatitude};
  };
  switch (static_cast<StereographicVariant>(grid.variant)) {
    case StereographicVariant::NorthPolar: return centredAt(kHalfPi);
    case StereographicVariant::SouthPolar: return centredAt(-kHalfPi);
    case StereographicVariant::PolarWithTrueScale:
      return centredAt(grid.origin.latitude < 0 ? -kHalfPi : kHalfPi, grid.origin.latitude);
    case StereographicVariant::Oblique: return centredAt(grid.origin.latitude);
    case StereographicVariant::Equatorial: return centredAt(0);
  }
  return std::nullopt;
}

}  // namespace

std::optional<GridPoint> Project(const Projection& projection, LatLon position, const Ellipsoid& ellipsoid) {
  const GridPoint point = std::visit(
      [&]<typename Kind>(const Kind& kind) {
        if constexpr (kHasOwnEllipsoid<Kind>) {
          return kind.Forward(position);
        } else {
          return kind.Forward(position, ellipsoid);
        }
      },
      projection);
  if (!std::isfinite(point.easting) || !std::isfinite(point.northing)) return std::nullopt;
  return point;
}

std::optional<LatLon> Unproject(const Projection& projection, GridPoint point, const Ellipsoid& ellipsoid) {
  const LatLon position = std::visit(
      [&]<typename Kind>(const Kind& kind) {
        if constexpr (kHasOwnEllipsoid<Kind>) {
          return kind.Inverse(point);
        } else {
          return kind.Inverse(point, ellipsoid);
        }
      },
      projection);
  if (!(std::abs(position.latitude) <= kHalfPi) || !std::isfinite(position.longitude)) return std::nullopt;
  return LatLon{position.latitude, WrapToPi(position.longitude)};
}

std::optional<Projection> ProjectionOf(const UserGridRecord& grid) {
  switch (grid.kind) {
    case ProjectionKind::TransverseMercator: return TransverseMercator{grid.origin, grid.scale};
    case ProjectionKind::LambertConformalConic: {
      const bool two = static_cast<LambertVariant>(grid.variant) == LambertVariant::TwoParallels;
      return LambertConformalConic{grid.origin, grid.first.latitude, (two ? grid.second : grid.first).latitude,
                                   grid.scale};
    }
    case ProjectionKind::Stereographic: return StereographicOf(grid);
    case ProjectionKind::ObliqueMercator: {
      ObliqueMercator projection{grid.origin, grid.scale, grid.azimuth};
      if (static_cast<ObliqueMercatorVariant>(grid.variant) != ObliqueMercatorVariant::CentreAndAzimuth) {
        projection.centralLine = {grid.first, grid.second};
      }
      return projection;
    }
    case ProjectionKind::Polyconic: return Polyconic{grid.origin, grid.scale};
  }
  return std::nullopt;
}

}  // namespace plotvista
