#pragma once

#include <array>
#include <optional>
#include <string>

#include "core/store/fix_record.h"
#include "receiver/engine_connection.h"
#include "receiver/stores/receiver_status.h"

// NMEA 0183 sentences, each with its checksum and CR LF. Times are UTC; positions are on the datum of the primary
// display, with six decimals of a minute, which can make a GGA longer than the standard's 82 characters.

namespace plotvista {

/// What the sentences of one instant tell.
struct NmeaEpoch {
  std::optional<FixRecord> fix;     ///< nothing while no position is available
  std::optional<WeekTime> gpsTime;  ///< for the sentences without a position
  VelocityRecord velocity;
  SolutionQuality quality;
  bool simulated = false;
};

std::string BuildGllSentence(const NmeaEpoch& epoch);
std::string BuildGgaSentence(const NmeaEpoch& epoch);
std::string BuildGsaSentence(const NmeaEpoch& epoch);
std::string BuildRmcSentence(const NmeaEpoch& epoch);
/// In the order in which they are sent, before the GSVs.
inline constexpr std::array kFixSentences{BuildGllSentence, BuildGgaSentence, BuildGsaSentence, BuildRmcSentence};

/// One to four sentences. The SBAS satellites count in the total even when they are not listed.
std::string BuildGsvSentences(const ReceiverStatusRecord& satellites, bool listSbas);

}  // namespace plotvista
