#pragma once

#include <optional>
#include <utility>
#include <vector>

#include "engine/corrections/smoothing/ca_p1_calibrator.h"
#include "engine/corrections/smoothing/code_smoother.h"
#include "engine/host/rtk_loop/rover_preparation.h"
#include "engine/source/raw_data_source.h"
#include "platform/time/clock.h"

namespace plotvista::engine {

/// Brings the RTK loop its epochs from the data source, and tells it what has changed around them.
class EngineProcessor {
 public:
  /// Drops the epochs that an earlier run left in `source`. The first three outlive it.
  EngineProcessor(const EngineConfiguration& configuration, RawDataSource& source, const Clock& clock,
                  EngineLog log = {});

  /// Takes the earliest epoch from the source; a half that has no epoch of that time stays empty. False when nothing
  /// waits but epochs between the configured intervals.
  bool AcquireEpoch(RtkEpoch& pair);

  /// The receiver's own, in m/s; nothing when the last pair had no rover epoch.
  std::optional<double> RoverSpeed() const { return roverSpeed_; }
  const GlonassChannels& Channels() const { return preparation_.Channels(); }

  /// The configured reset, once in each of its periods but the first. What follows is then handed out again.
  std::optional<ResetType> CheckAutoReset();
  /// These hand out each new value once.
  std::optional<Vector3> TakeBaseCoordinates() {
    return std::exchange(baseChanged_, false) ? basePosition_ : std::nullopt;
  }
  std::optional<KnownBaseline> TakeKnownBaseline() {
    return std::exchange(baselineChanged_, false) ? configuration_.knownBaseline : std::nullopt;
  }

 private:
  void CreateSmoothers();
  void PreparePairedEpoch(RtkEpoch& pair);
  void PrepareRoverOnlyEpoch(RtkEpoch& pair);
  void TakeRover(RtkEpoch& pair);
  void Decimate(BaseEpoch& base, WeekMs time) const;
  void AttachNetwork(RtkEpoch& pair) const;

  const EngineConfiguration& configuration_;
  RawDataSource& source_;
  const Clock& clock_;
  EngineLog log_;

  RoverPreparation preparation_;
  RoverRawEpoch raw_;
  std::optional<double> roverSpeed_;

  GpsTime currentTime_;
  GpsTime startTime_;
  double resetPeriod_ = 0;  ///< The number of the period that the last epoch lay in.

  std::optional<Vector3> basePosition_;
  bool baseChanged_ = true;
  bool baselineChanged_ = true;

  // The rover's, then the base's. They are set up as configured but not fed: the receiver smooths its codes itself.
  std::vector<CodeSmoother> smoothers_;
  std::vector<CaP1Calibrator> calibrators_;
};

}  // namespace plotvista::engine
