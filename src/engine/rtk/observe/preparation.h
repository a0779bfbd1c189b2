#pragma once

#include <optional>

#include "engine/common/records/glonass_channels.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/common/settings/antenna_info.h"
#include "engine/orbits/atmosphere/klobuchar.h"
#include "engine/orbits/atmosphere/troposphere.h"
#include "engine/rtk/observe/base_rover_table.h"

// The passes that turn a rover and a base epoch into single differences with their modelled ranges. Positions are ECEF.

namespace plotvista::engine {

/// Applies the receiver's smoothing corrections.
void subtractCodeCorrections(RoverEpoch& rover);

/// Takes weaker signals out of their band's sets; a band that reports no level at all is left alone. `mask` is dB-Hz.
void applySnrMask(RoverEpoch& rover, int mask);
/// Takes lower satellites out of all sets.
void applyElevationMask(RoverEpoch& rover, int maskDegrees);

/// These two work on the satellites with an L1 code. The line of sight points from the satellite to the receiver.
void computeRanges(RoverEpoch& rover, const Vector3& receiver);
void addSagnacTerm(RoverEpoch& rover, const Vector3& receiver);

struct TroposphereModel {
  TropoCutoffs cutoffs = TropoMappingAtCutoff();
  bool wetCompensation = true;  ///< Otherwise only the dry delay is added to the ranges.
};

/// Adds the slant delays to the rover's ranges, fills the wet terms, and notes the delays in `table`.
void roverTroposphere(BaseRoverTable& table, RoverEpoch& rover, const LocalFrame& frame, const TroposphereModel& model);
/// The same for the base's geometry terms. `zenith` are the `StandardZenithDelays` at `basePosition`.
void baseTroposphere(BaseRoverTable& table, BaseEpoch& base, const RoverEpoch& rover, const Vector3& basePosition,
                     const DryWet& zenith, const TroposphereModel& model);

/// Corrects the rover's observations for the difference between the two antennas' phase centres.
void applyAntennaCorrections(RoverEpoch& rover, const std::optional<AntennaInfoRecord>& roverAntennaInfo,
                             const std::optional<AntennaInfoRecord>& baseAntennaInfo, const GlonassChannels& channels);

// The differences replace the rover's values. Both epochs must have a record of each of `satellites`.

/// L1 code, range and wet delay.
void differenceCode1AndGeometry(RoverEpoch& rover, const BaseEpoch& base);
void differenceCode2(RoverEpoch& rover, const BaseEpoch& base, SvSet satellites);
/// A GLONASS difference is also multiplied by the GPS L1 frequency over the satellite's L1 frequency. `satellites`
/// become the rover's carrier set.
void differenceCarrier(RoverEpoch& rover, const BaseEpoch& base, Band band, SvSet satellites,
                       const GlonassChannels& channels);

/// The broadcast model's L1 delay straight above `position`, metres.
double zenithKlobucharDelay(const KlobucharParams& parameters, WeekMs time, const Llh& position);

}  // namespace plotvista::engine
