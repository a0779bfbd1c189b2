#pragma once

#include <optional>
#include <span>

#include "engine/source/data_source.h"
#include "engine/source/input/engine_input_ring.h"
#include "engine/source/input/raw_ephemeris_set.h"
#include "engine/source/input/raw_message_framer.h"
#include "wire/binary_messages.h"

namespace plotvista::engine {

/// Turns the receiver's output into rover epochs, ephemerides, ionosphere parameters and SBAS messages.
///
/// An epoch is a run of MCA, MPC or MBN messages, one for each satellite, and the PBN with its time and position. It is
/// delivered as soon as the PBN is read, and lost without one. A damaged message is dropped without a word.
///
/// One thread uses a decoder, for one run of the engine: `while (ring.WaitForData(stop)) decoder.Step(ring);`
class RawMessageDecoder {
 public:
  explicit RawMessageDecoder(DataSource& output) : output_(output), ephemerides_(output) {}

  /// The next piece of the stream, of any size.
  void Push(ByteSpan bytes);
  /// Decodes one block of the ring's bytes. False when there were none.
  bool Step(EngineInputRing& ring);

 private:
  struct DecoderEpochRecord {
    RoverRawEpoch record;
    bool hasTime = false;
    std::optional<int> timeTag;                   ///< Milliseconds within the half hour.
    std::optional<ReceiverMessageType> lastType;  ///< Of its latest message.
    bool lastOfType = false;                      ///< That message said that no more of its type follow.
  };

  void Handle(const RawMessage& message);
  void CheckEpochBoundary(ReceiverMessageType type);
  void DeliverEpoch();
  void Convert(const RawMessage& message);
  void ConvertMca(const McaMessage& message);
  void ConvertMpc(const MpcMessage& message);
  void ConvertMbn(const MbnMessage& message);
  void ConvertPbn(const PbnMessage& message);
  void HandleSbaText(std::string_view text);
  void CheckTimeTag(int tag);
  void AcceptSatellite(const MeasurementHeader& header, const SignalMeasurement& ca, const SignalMeasurement& l1p = {},
                       const SignalMeasurement& l2p = {});

  DataSource& output_;
  RawMessageFramer framer_;
  RawEphemerisSet ephemerides_;
  DecoderEpochRecord epoch_;
};

}  // namespace plotvista::engine
