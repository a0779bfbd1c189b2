#pragma once

#include <string_view>

#include "receiver/internal/measurement_epoch.h"

namespace plotvista {

/// Raw-data recording as the receiver's thread drives it. No lock is held during a call.
class RawDataSink {
 public:
  virtual ~RawDataSink() = default;

  /// Recording is switched on; a file need not be open yet.
  virtual bool IsRecording() const = 0;

  /// For every complete epoch, also while recording is off. `due` says that its measurements belong in the file:
  /// recording is on, the epoch is the first of a second on the recording interval, and an external antenna is
  /// connected.
  virtual void RunRecordingCycle(const MeasurementEpoch& epoch, bool due) = 0;

  // These two come only while recording is on.

  /// The orbit of an SBAS satellite; `identifier` is "A" for PRN 120, and so on.
  virtual void RecordReceiverEphemeris(std::uint8_t identifier, const EphemerisFileBlock& block) = 0;
  /// `tag` is "SBAS" or "IREC"; `payload` is the message without its header and CR LF, but with its checksum.
  virtual void WriteRawReceiverRecord(std::string_view tag, ByteSpan payload, int week) = 0;
};

}  // namespace plotvista
