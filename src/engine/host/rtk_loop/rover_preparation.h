#pragma once

#include "engine/common/records/glonass_channels.h"
#include "engine/common/records/rtk_epoch.h"
#include "engine/common/settings/configuration.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"

namespace plotvista::engine {

/// Turns the receiver's epochs into those of the RTK core: metres and cycles, free of the satellites' clocks, and by
/// the ephemerides that the base station used.
class RoverPreparation {
 public:
  /// Both outlive it.
  RoverPreparation(const EngineConfiguration& configuration, const EphemerisContainer& ephemerides)
      : configuration_(configuration), ephemerides_(ephemerides) {}

  /// Leaves out the satellites of a system that is switched off, without the ephemeris, or without a code on L1.
  void PrepareRoverEpoch(const RoverRawEpoch& raw, const BaseEpoch& base, RoverEpoch& rover);

  /// As the ephemerides of the satellites seen so far tell them.
  const GlonassChannels& Channels() const { return channels_; }

 private:
  bool IsWanted(const RoverSatMeasurement& measured) const;
  std::optional<SatelliteState> StateLikeBase(const RoverSatMeasurement& measured, GpsTime time,
                                              const BaseEpoch& base) const;
  void AddSatellite(const RoverSatMeasurement& measured, const SatelliteState& state, RoverEpoch& rover) const;
  RoverSignal ConvertSignal(const RoverSatMeasurement& measured, const SatelliteState& state, Band band) const;
  const RawSignal& CodeSource(const RoverSatMeasurement& measured, Band band) const;

  const EngineConfiguration& configuration_;
  const EphemerisContainer& ephemerides_;
  GlonassChannels channels_;
};

}  // namespace plotvista::engine
