#pragma once

#include <cstddef>
#include <optional>

#include "engine/common/log/engine_log.h"
#include "engine/corrections/bits/bit_stream.h"
#include "engine/corrections/message_store.h"
#include "engine/corrections/rtcm2/framer.h"
#include "engine/corrections/rtcm2/message_reader.h"
#include "engine/corrections/rtcm2/sentence_filter.h"

namespace plotvista::engine {

/// Decodes an RTCM 2.3 stream and groups its messages into epochs. No operation waits: one that answers `NeedInput`
/// goes on where it stopped when it is called again.
///
/// Both operations answer `WrongFormat` after `kRtcmSearchLimit` bytes without a header, and give those bytes back to
/// the stream for the RTCM 3 decoder.
class RTCM23Decoder {
 public:
  enum class EpochState {
    NeverDecoded,
    Collecting,
    EndedByMessage,    ///< A type 1, 3 or 9 is in the store; more of the same time may follow.
    EndedByNextEpoch,  ///< A message of another time has come, so the measurements in the store are complete.
  };

  explicit RTCM23Decoder(RTCMBitStream& stream, EngineLog log = {}) : stream_(stream), log_(log), reader_(log) {}

  /// Recognises the stream: `Done` at a sound header of a known type. Its message is left for `DecodeEpoch`.
  DecodeStatus NextHeader();

  /// Puts messages into the store until there is something to hand over (`Done`); `State()` then says what.
  DecodeStatus DecodeEpoch(RTCM30MessageStore& store);

  EpochState State() const { return state_; }

 private:
  DecodeStatus Advance(Rtcm23Framer::State goal);
  DecodeStatus GiveUp();
  std::optional<Rtcm23Message> DecodeMessage();
  void BeginEpoch(RTCM30MessageStore& store);
  void Collect(const Rtcm23Message& message, RTCM30MessageStore& store);

  RTCMBitStream& stream_;
  EngineLog log_;
  Rtcm23SentenceFilter filter_;
  Rtcm23Framer framer_;
  Rtcm23MessageReader reader_;
  std::size_t searched_ = 0;  ///< bytes passed over since the last header

  EpochState state_ = EpochState::NeverDecoded;
  std::optional<double> epochTime_;  ///< seconds within the hour
  double timeOffset_ = 0;            ///< the last time of measurement, for the messages that have none
  std::optional<Rtcm23Message> held_;
};

}  // namespace plotvista::engine
