#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/common/records/dgps_corrections.h"
#include "engine/filter/models/satellite_models.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"

namespace plotvista::engine {

/// A solution counts as corrected from this many corrected satellites.
inline constexpr int kMinCorrectedSatellites = 4;

/// Replaces the modelled corrections by those of the reference station, moved to the rover by the models. Satellites
/// that the station does not see get the mean of the others, which is the station's clock. False, with the modelled
/// corrections left in place, when too few satellites have one.
bool KfpDgps(KfpSvTable& table, const DgpsSelection& selection, const EphemerisContainer& ephemerides,
             const AtmosphereModels& models, EngineLog log);

}  // namespace plotvista::engine
