#pragma once

#include "engine/common/log/engine_log.h"
#include "engine/common/records/rover_raw_epoch.h"
#include "engine/filter/satellite_table.h"
#include "engine/orbits/atmosphere/klobuchar.h"
#include "engine/orbits/atmosphere/troposphere.h"

namespace plotvista::engine {

/// The models of the ionosphere and the troposphere.
struct AtmosphereModels {
  KlobucharParams klobuchar;
  TropoCutoffs cutoffs = TropoMappingAtCutoff();
};

/// The modelled atmosphere above one receiver at one time.
class ReceiverSky {
 public:
  ReceiverSky(const AtmosphereModels& models, const Vector3& receiver, double secondsOfWeek);

  AzimuthElevation DirectionOf(const Vector3& satellite) const;
  SlantDelays DelaysOf(const Vector3& satellite) const;

 private:
  double KlobucharSlantDelay(AzimuthElevation direction) const;
  double KfpTroposphere(const Vector3& satellite) const;

  const AtmosphereModels& models_;
  double secondsOfWeek_;
  LocalFrame frame_;
  DryWet zenith_;
};

struct KfpMasks {
  int kfpElevationMask = 5;  ///< Degrees.
  int kfpSnrMask = 26;       ///< dB-Hz
};

/// The epoch's GPS satellites that pass the masks and have a code and an orbit.
int CountUsableSatellites(const RoverRawEpoch& epoch, const KfpMasks& masks);

/// The table of the usable satellites, corrected by the models.
KfpSvTable KfpSatelliteModels(const RoverRawEpoch& epoch, const Vector3& receiver, const KfpMasks& masks,
                              const AtmosphereModels& models);

/// Gives each satellite that was there in the last epoch its `delayRate`. A change of the ionosphere's coefficients is
/// no change of the ionosphere, so `sameKlobuchar` must be false then.
void DeriveDelayRates(KfpSvTable& table, const KfpSvTable& previous, bool sameKlobuchar);

/// One line for each satellite.
void LogCorrections(const KfpSvTable& table, EngineLog log);

}  // namespace plotvista::engine
