#pragma once

namespace plotvista {

/// Whether a GPS satellite can be used: by its ephemeris while there is a current one, else by its almanac.
bool IsSatelliteHealthy(int prn);

}  // namespace plotvista
