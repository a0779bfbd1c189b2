#pragma once

#include <string>

#include "base/result.h"

namespace plotvista::mkmap {

/// Fails unless `system` has longitude and latitude within two metres of WGS 84, by PROJ's database. It may be a name,
/// a code, or an identifier or link with a code in it, as "urn:ogc:def:crs:OGC:1.3:CRS84" or
/// "https://epsg.io/4326.wkt".
Result<void> CheckIsNearWgs84(const std::string& system);

}  // namespace plotvista::mkmap
