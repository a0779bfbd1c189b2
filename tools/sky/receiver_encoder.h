#pragma once

#include <array>
#include <optional>
#include <span>
#include <vector>

#include "tools/sky/lock_tracker.h"
#include "tools/sky/recording.h"
#include "tools/sky/sky_view.h"
#include "wire/binary_messages.h"
#include "wire/text_messages.h"

namespace plotvista::sky {

/// What the receiver says about one epoch, in the order in which it says it. A test may change any field.
struct EpochMessages {
  std::optional<ZdaMessage> zda;
  std::optional<PosMessage> pos;
  std::vector<McaMessage> mca;  ///< for an epoch with L1 only
  std::vector<MpcMessage> mpc;  ///< for an epoch with L2
  std::optional<PbnMessage> pbn;
  std::vector<SnvMessage> snv;
  std::optional<IonMessage> ion;
  std::optional<SbaInfMessage> sbaInf;
  std::vector<SbaDatMessage> sbaDat;

  Bytes Encode() const;
};

/// Turns epochs into the receiver's messages. It keeps what a receiver keeps: channels, lock times, and which
/// ephemerides it has sent. A tracked satellite's ephemeris follows the epoch in which it becomes current, and all in
/// view are sent again every minute.
/// Of more than 14 satellites, the highest are reported.
class ReceiverEncoder {
 public:
  /// Takes every epoch, in order. Of `sbasMessages` (sorted by time) it reports those since the previous epoch.
  EpochMessages Compose(const Epoch& epoch, const Navigation& navigation,
                        std::span<const SbasMessage> sbasMessages = {});

  Bytes Encode(const Epoch& epoch, const Navigation& navigation, std::span<const SbasMessage> sbasMessages = {}) {
    return Compose(epoch, navigation, sbasMessages).Encode();
  }
  /// `epoch` is the next one of `recording`.
  Bytes Encode(const Epoch& epoch, const Recording& recording) {
    return Encode(epoch, recording.navigation, recording.sbasMessages);
  }

  /// Makes the next epoch repeat the ephemerides, the ionosphere and the SBAS satellites in use.
  void RepeatNavigation() { nextRepeat_ = {}; }

 private:
  void AssignChannels(std::span<const SeenSatellite> satellites);
  void AddMeasurements(EpochMessages& messages, Instant time, std::span<const SeenSatellite> satellites) const;
  void AddEphemerides(EpochMessages& messages, const Epoch& epoch, const Navigation& navigation,
                      std::optional<Ecef> position);
  void AddSbas(EpochMessages& messages, Instant time, std::span<const SbasMessage> sbasMessages);

  LockTracker locks_;
  std::array<int, kReceiverChannelCount> channelPrns_{};                         // 0 for a free channel
  std::array<std::optional<std::pair<Instant, int>>, kGpsSatelliteCount> sent_;  // toe and IODE
  SbaInfMessage sbasInUse_;
  Ecef lastPosition_;
  std::optional<Instant> lastTime_;
  Instant nextRepeat_;
};

/// `now` dates the message.
SnvMessage ToSnvMessage(const Ephemeris& ephemeris, Instant now);
/// All zero but the leap seconds and the time when the navigation data has no ionosphere model.
IonMessage ToIonMessage(const Navigation& navigation, Instant now);
/// One sentence for each satellite that has an ephemeris for `now`.
std::vector<AlmMessage> ToAlmanac(const Navigation& navigation, Instant now);

}  // namespace plotvista::sky
