#pragma once

#include <optional>

#include "platform/time/week_time.h"
#include "receiver/engine_connection.h"
#include "receiver/internal/epoch_builder.h"
#include "receiver/internal/raw_data_sink.h"
#include "wire/message_reader.h"

namespace plotvista {

/// Turns the receiver's messages into the time, the satellite stores and the epochs of raw-data recording. Positions
/// are not its business: the engine computes them from the same bytes. It belongs to the reader's thread.
class ReceiverDataDecoder {
 public:
  /// Registers with `reader`, which must not dispatch once the decoder is gone.
  ReceiverDataDecoder(ReceiverMessageReader& reader, EngineConnection& engine, RawDataSink& recorder);
  ReceiverDataDecoder(const ReceiverDataDecoder&) = delete;
  ReceiverDataDecoder& operator=(const ReceiverDataDecoder&) = delete;

  /// For when the receiver is told to do the same.
  void ResetObiRecord();
  /// An unplugged or silent receiver cannot say that it has no position and no satellites, and the engine only speaks
  /// when it is fed. So this says it in their place.
  void ReportReceiverLost();
  /// For a receiver that may have been restarted. It flags a loss of lock in one epoch only, which is gone before its
  /// outputs are on again; with the old ambiguities the engine would give "fixed" positions that are metres off.
  void ForgetCarriers() { engine_.ResetPositionEngine(); }

 private:
  void OnZda(const ReceiverMessage& message);
  void OnPos(const ReceiverMessage& message);
  void OnMca(const ReceiverMessage& message);
  void OnPbn(const ReceiverMessage& message);
  void OnAlm(const ReceiverMessage& message);
  void OnSnv(const ReceiverMessage& message);
  void OnSnw(const ReceiverMessage& message);
  void OnSba(const ReceiverMessage& message);
  void OnIon(const ReceiverMessage& message);
  void OnObi(const ReceiverMessage& message);
  void OnA2d(const ReceiverMessage& message);

  void ResetEngineWhenDue();
  void PublishEpoch();
  void UpdateStationarySince() const;
  void KeepSystemClock() const;
  bool IsRecordable() const;
  void RecordEpoch();
  void RecordMessage(std::string_view tag, ByteSpan payload);

  EngineConnection& engine_;
  RawDataSink& recorder_;

  /// GPS time in whole seconds, of the last ZDA. Until there is one, epochs have no week and are ignored.
  std::optional<WeekTime> receiverTime_;
  EpochBuilder builder_;
  std::optional<int> publishedWeek_;
  std::optional<int> publishedSecond_;
  bool standing_ = true;
  int epochsSinceEngineReset_ = 0;
  bool skipNextObi_ = false;
  double receiverRange_ = 0;  ///< The observation range in km as the receiver has it, recorded or not.
};

}  // namespace plotvista
