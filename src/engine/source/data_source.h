#pragma once

#include <variant>

#include "engine/common/records/rover_raw_epoch.h"
#include "engine/orbits/atmosphere/klobuchar.h"
#include "engine/orbits/ephemeris/ephemeris_container.h"
#include "wire/text_messages.h"

namespace plotvista::engine {

struct EphemerisRecord {
  SvNumber satellite;
  std::variant<GpsEphemeris, GloEphemeris, SbasEphemeris> orbit;
};

/// What the engine uses of the receiver's ION message.
struct IonoUtcBlock {
  KlobucharCoefficients klobuchar;
  int leapSeconds = kDefaultLeapSeconds;  ///< GPS time less UTC.

  /// What a receiver sends before it has heard the parameters. The last alpha takes no part.
  bool IsEmpty() const { return klobuchar == KlobucharCoefficients{.alpha = {0, 0, 0, klobuchar.alpha.back()}}; }
};

/// Takes what the raw decoder makes of the receiver's messages.
class DataSource {
 public:
  virtual ~DataSource() = default;

  /// The epoch as it was measured: without its week, the satellites' states and the event counters.
  virtual void AddRawData(const RoverRawEpoch& epoch) = 0;
  virtual void AddEphemeris(const EphemerisRecord& ephemeris) = 0;
  virtual void SetIonoUtc(const IonoUtcBlock& parameters) = 0;
  virtual void AddSbasInf(const SbaInfMessage& message) = 0;
  virtual void AddSbasDat(const SbaDatMessage& message) = 0;
};

}  // namespace plotvista::engine
