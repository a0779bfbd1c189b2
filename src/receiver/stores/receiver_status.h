#pragma once

#include <array>

#include "base/bounded_vector.h"
#include "base/singleton.h"
#include "wire/binary_messages.h"

// What the receiver tracks, for the satellite page and for the sentences that list satellites. Satellites are numbered
// 1 to 32 (GPS) and from 33 (SBAS: the PRN less `kSbasPrnOffset`). Any thread may call these functions.

namespace plotvista {

inline constexpr int kGpsSatelliteCount = 32;
constexpr bool IsGpsPrn(int number) { return number >= 1 && number <= kGpsSatelliteCount; }

struct SatelliteInView {
  int number = 0;
  int azimuth = 0;    ///< degrees clockwise from north
  int elevation = 0;  ///< degrees

  bool operator==(const SatelliteInView&) const = default;
};

enum class ChannelState {
  Idle = 0,
  Tracking = 3,
  Used = 5,  ///< in the receiver's own position
};

struct ChannelRecord {
  ChannelState state = ChannelState::Idle;
  int satellite = 0;
  int signalToNoise = 0;  ///< dB-Hz

  bool operator==(const ChannelRecord&) const = default;
};

using ChannelStatusTable = std::array<ChannelRecord, kReceiverChannelCount>;

/// The two lists are those of the last epoch with four satellites or more, in the receiver's order, and are empty
/// while it has no position. The channels follow every epoch.
struct ReceiverStatusRecord {
  BoundedVector<SatelliteInView, kReceiverChannelCount> gps;
  BoundedVector<SatelliteInView, 2> sbas;
  ChannelStatusTable channels;

  /// The first channel that tracks the satellite; null when none does.
  const ChannelRecord* FindChannelByPrn(int satellite) const;
};

/// The progress of a static survey since `RequestReceiverObiReset`.
struct ObiRecord {
  double observationRange =
      0;  ///< km: the longest baseline that the recorded data can resolve, by the receiver's reckoning
  int recordedSeconds = 0;
};

ReceiverStatusRecord GetReceiverStatusRecord();
ObiRecord GetObiRecord();
/// Also while the receiver has no position. False within seconds of its last message.
bool IsReceiverSending();

/// The state behind the functions above, under the global data lock. The receiver's thread writes it.
struct ReceiverStatus : Singleton<ReceiverStatus> {
  ReceiverStatusRecord record;
  ObiRecord obi;
  bool sending = false;
};

}  // namespace plotvista
