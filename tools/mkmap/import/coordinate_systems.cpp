#include "tools/mkmap/import/coordinate_systems.h"

#include <proj.h>

#include <algorithm>
#include <cmath>
#include <memory>

#include "base/text.h"

namespace plotvista::mkmap {
namespace {

constexpr double kNear = 2;
constexpr double kSemiMajorAxisOfWgs84 = 6'378'137;
constexpr PJ_TYPE kGeographic[] = {PJ_TYPE_GEOGRAPHIC_2D_CRS, PJ_TYPE_GEOGRAPHIC_3D_CRS};

struct Release {
  void operator()(PJ_CONTEXT* context) const { proj_context_destroy(context); }
  void operator()(PJ* object) const { proj_destroy(object); }
  void operator()(PJ_OBJ_LIST* list) const { proj_list_destroy(list); }
};
template <typename T>
using Owned = std::unique_ptr<T, Release>;

Owned<PJ> FindByCode(PJ_CONTEXT* context, const char* authority, std::string_view code) {
  return Owned<PJ>(
      proj_create_from_database(context, authority, std::string(code).c_str(), PJ_CATEGORY_CRS, false, nullptr));
}

/// Only among those in degrees. PROJ takes the nearest spelling.
Owned<PJ> FindByName(PJ_CONTEXT* context, const std::string& name) {
  const Owned<PJ_OBJ_LIST> found(
      proj_create_from_name(context, nullptr, name.c_str(), kGeographic, std::size(kGeographic), true, 1, nullptr));
  return Owned<PJ>(found ? proj_list_get(context, found.get(), 0) : nullptr);
}

/// Null for one that PROJ does not know.
Owned<PJ> Find(PJ_CONTEXT* context, const std::string& system) {
  std::string parts = system;
  std::ranges::replace_if(
      parts, [](char c) { return c == '/' || c == '#' || c == '.'; }, ':');
  for (const std::string_view part : Split(parts, ':')) {
    for (const char* authority : {"EPSG", "OGC", "ESRI"}) {
      if (Owned<PJ> found = FindByCode(context, authority, part)) return found;
    }
  }
  const std::string name = system.substr(system.rfind(':') + 1);
  Owned<PJ> found = FindByName(context, name);
  constexpr std::string_view kPrefix = "GCS_";  // ESRI's. PROJ lacks some of those names.
  return found || !name.starts_with(kPrefix) ? std::move(found) : FindByName(context, name.substr(kPrefix.size()));
}

double SemiMajorAxisOf(PJ_CONTEXT* context, const PJ* system) {
  const Owned<PJ> ellipsoid(proj_get_ellipsoid(context, system));
  double axis = 0;
  proj_ellipsoid_get_parameters(context, ellipsoid.get(), &axis, nullptr, nullptr, nullptr);
  return axis;
}

/// In metres, in the middle of the area that `system` is meant for.
double DistanceBetween(PJ_CONTEXT* context, const PJ* system, const PJ* wgs84) {
  const Owned<PJ> inOwnAxisOrder(proj_create_crs_to_crs_from_pj(context, system, wgs84, nullptr, nullptr));
  const Owned<PJ> toWgs84(proj_normalize_for_visualization(context, inOwnAxisOrder.get()));
  double west = 0, south = 0, east = 0, north = 0;
  proj_get_area_of_use(context, system, &west, &south, &east, &north, nullptr);
  if (east < west) east += 360;
  const PJ_COORD middle = proj_coord(std::remainder((west + east) / 2, 360), (south + north) / 2, 0, HUGE_VAL);
  const PJ_COORD moved = proj_trans(toWgs84.get(), PJ_FWD, middle);
  const auto inRadians = [](const PJ_COORD& degrees) {
    return proj_coord(proj_torad(degrees.lp.lam), proj_torad(degrees.lp.phi), 0, 0);
  };
  return proj_lp_dist(wgs84, inRadians(middle), inRadians(moved));
}

bool IsNear(PJ_CONTEXT* context, const PJ* system, const PJ* wgs84) {
  // Where PROJ knows no way to WGS 84, it leaves the degrees as they are. This is right for a datum of the satellite
  // age, whose ellipsoid tells it from an older one.
  return system && std::ranges::find(kGeographic, proj_get_type(system)) != std::end(kGeographic) &&
         std::abs(SemiMajorAxisOf(context, system) - kSemiMajorAxisOfWgs84) <= kNear &&
         DistanceBetween(context, system, wgs84) <= kNear;
}

}  // namespace

Result<void> CheckIsNearWgs84(const std::string& system) {
  const Owned<PJ_CONTEXT> context(proj_context_create());
  proj_log_func(context.get(), nullptr, [](void*, int, const char*) {});
  const Owned<PJ> wgs84 = FindByCode(context.get(), "EPSG", "4326");
  if (!wgs84) return Failure{"its coordinates are in " + system + ", and PROJ lacks its database to look that up"};
  if (IsNear(context.get(), Find(context.get(), system).get(), wgs84.get())) return {};
  return Failure{"its coordinates are in " + system + ", not in WGS 84"};
}

}  // namespace plotvista::mkmap
