#pragma once

#include <optional>

#include "engine/source/data_source.h"
#include "wire/binary_messages.h"

namespace plotvista::engine {

/// The time of a GLONASS message, whose day counts from 1 within a period of four years: in the period that lies
/// nearest to `near` or, when that is invalid, in the one from 2000. No leap seconds are applied.
GpsTime GlonassDayToGpsTime(int day, double secondsOfDay, GpsTime near);

/// Converts the receiver's navigation messages, and holds each back until the next ephemeris or the end of the epoch.
/// A message that names no satellite of its system is ignored.
class RawEphemerisSet {
 public:
  explicit RawEphemerisSet(DataSource& output) : output_(output) {}

  void Add(const SnvMessage& message);
  void Add(const SngMessage& message);
  void Add(const SnwMessage& message);
  void Add(const IonMessage& message);

  /// Hands on what is pending.
  void Deliver();

 private:
  DataSource& output_;
  std::optional<EphemerisRecord> ephemeris_;
  std::optional<IonoUtcBlock> ionoUtc_;
  GpsTime lastSnvTime_;  ///< Dates the other systems' messages.
  int leapSeconds_ = kDefaultLeapSeconds;
};

}  // namespace plotvista::engine
