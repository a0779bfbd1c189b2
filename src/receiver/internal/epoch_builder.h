#pragma once

#include <optional>

#include "receiver/internal/measurement_epoch.h"
#include "receiver/stores/receiver_status.h"

namespace plotvista {

/// Gathers the messages of one epoch: a POS, then an MCA for each satellite, counting down to 0, then a PBN. A message
/// out of that order abandons the epoch.
class EpochBuilder {
 public:
  void Begin();
  void Add(const McaMessage& message);
  /// False when no epoch was under way.
  bool Finish(const PbnMessage& message, int week);

  /// Every satellite of the epoch has been added.
  bool HasAllMeasurements() const { return stage_ == Stage::AwaitingSolution; }

  // As far as they have come.
  const MeasurementEpoch& Epoch() const { return epoch_; }
  const ReceiverStatusRecord& Satellites() const { return satellites_; }

 private:
  enum class Stage { Idle, Measuring, AwaitingSolution };

  void ListSatellite(const McaMessage& message);

  Stage stage_ = Stage::Idle;
  std::optional<int> remaining_;
  MeasurementEpoch epoch_;
  ReceiverStatusRecord satellites_;
};

}  // namespace plotvista
