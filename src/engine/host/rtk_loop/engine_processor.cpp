#include "engine/host/rtk_loop/engine_processor.h"

#include <algorithm>
#include <cmath>

#include "engine/host/rtk_loop/network_corrections.h"
#include "engine/host/tick_timer.h"

namespace plotvista::engine {

EngineProcessor::EngineProcessor(const EngineConfiguration& configuration, RawDataSource& source, const Clock& clock,
                                 EngineLog log)
    : configuration_(configuration),
      source_(source),
      clock_(clock),
      log_(log),
      preparation_(configuration, source.Ephemerides()),
      basePosition_(configuration.basePosition) {
  log_.Print("\nLOADING WAAS INTO DATA SCOURCE...\n");
  source_.Configure(configuration);
  log_.Print("WAAS LOADED INTO DATA SCOURCE\n");
  source_.DiscardAll();
  CreateSmoothers();
}

void EngineProcessor::CreateSmoothers() {
  const SuppSettings& supp = configuration_.supp;
  if (supp.smoothingAlgorithm > 0) smoothers_.resize(supp.smoothBaseData ? 2 : 1);
  for (CodeSmoother& smoother : smoothers_) {
    smoother.SetIntervals(supp.secondOrderSmoothingTime, supp.firstOrderSmoothingTime, supp.smoothingAlgorithm == 1);
  }
  if (supp.caP1CombinationFactor != 0 && supp.caP1CombinationFactor != 1) calibrators_.resize(2);
  for (CaP1Calibrator& calibrator : calibrators_) {
    calibrator.SetIntervals(supp.caP1ReceiverBiasTime, supp.caP1SatelliteBiasTime);
  }
}

bool EngineProcessor::AcquireEpoch(RtkEpoch& pair) {
  const auto lock = source_.Lock();
  do {
    if (!source_.HasWork(EpochReader::Main)) return false;
    currentTime_ = source_.EarliestFrontTime();
    if (!startTime_.IsValid() && currentTime_.IsValid()) startTime_ = configuration_.StartTime(currentTime_);
    if (configuration_.ppTst.roverOnly) {
      PrepareRoverOnlyEpoch(pair);
    } else {
      PreparePairedEpoch(pair);
    }
    source_.PopEarliest();
  } while (!IsOnPeriod(pair.rover.time, configuration_.dataIn.epochInterval));

  Decimate(pair.base, pair.rover.time);
  if (!pair.IsComplete()) return true;
  // While there were no pairs, the rover may have moved and come to rest again.
  pair.dynamics = std::max(pair.dynamics, source_.TakeFastestDynamics());
  AttachNetwork(pair);
  return true;
}

void EngineProcessor::PreparePairedEpoch(RtkEpoch& pair) {
  const TickTimer timer(clock_);
  if (!source_.CopyBaseFront(pair.base)) pair.base.Clear();
  if (const Vector3& position = pair.base.stationPosition; !position.IsZero() && position != basePosition_) {
    basePosition_ = position;
    baseChanged_ = true;
  }
  pair.baseId = source_.BaseStationId();
  TakeRover(pair);
  if (pair.IsComplete()) log_.Print("MeasProcTime: %.6f ticks.\n", timer.Ticks());
}

void EngineProcessor::PrepareRoverOnlyEpoch(RtkEpoch& pair) {
  TakeRover(pair);
  if (!roverSpeed_) log_.Print("-----------NO ROVER--------------\n");
  pair.MirrorRoverHeaderToBase();
}

void EngineProcessor::TakeRover(RtkEpoch& pair) {
  if (source_.CopyRoverFront(raw_)) {
    pair.dynamics = source_.GetDynamicsIndex(raw_.time);
    roverSpeed_ = Norm(raw_.velocity);
  } else {
    raw_.time = currentTime_;
    raw_.satellites.clear();
    roverSpeed_.reset();
  }
  preparation_.PrepareRoverEpoch(raw_, pair.base, pair.rover);
}

void EngineProcessor::Decimate(BaseEpoch& base, WeekMs time) const {
  if (!IsOnPeriod(time, configuration_.ppTst.codeDecimation)) base.sets.code = {};
  if (!IsOnPeriod(time, configuration_.ppTst.l2Decimation)) base.sets.code.l2 = base.sets.carrier.l2 = {};
}

void EngineProcessor::AttachNetwork(RtkEpoch& pair) const {
  const TickTimer timer(clock_);
  AttachNetworkCorrections(pair, source_.GetNetworkRtkStore(), source_.GetIonoModel(), log_);
  log_.Print("NetEpochTime: %.6f ticks.\n", timer.Ticks());
}

std::optional<ResetType> EngineProcessor::CheckAutoReset() {
  const std::optional<ResetType> type = configuration_.AutoReset();
  const int interval = configuration_.ppTst.autoResetInterval;
  if (!type || interval == 0 || !startTime_.IsValid()) return std::nullopt;
  const double period = std::floor((currentTime_ - startTime_) / interval);
  if (std::exchange(resetPeriod_, period) == period) return std::nullopt;
  baseChanged_ = baselineChanged_ = true;
  return type;
}

}  // namespace plotvista::engine
