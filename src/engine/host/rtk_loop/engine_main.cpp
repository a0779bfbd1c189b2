#include "engine/host/rtk_loop/engine_main.h"

#include <cmath>
#include <utility>

#include "engine/host/rtk_loop/rtk_report.h"
#include "engine/rtk/epoch/process_epoch.h"

namespace plotvista::engine {
namespace {

constexpr const char* kResetMessage = "\n-------AUTO_RESET_MESSAGE--------\n";

/// The simulated link sends only some epochs, and is down at the start of each of its periods.
bool PassesLink(const PpTstSettings& link, WeekMs time) {
  const double period = WholeMs(link.dropoutPeriod);
  const bool down = period >= 1 && std::fmod(time, period) < WholeMs(link.dropoutInterval);
  return !down && IsOnPeriod(time, link.decimation);
}

}  // namespace

EngineMain::EngineMain(const EngineConfiguration& configuration, RawDataSource& source, EngineSharedSettings& shared,
                       SolutionOutput& output, const Clock& clock, EngineLog log)
    : configuration_(configuration),
      source_(source),
      shared_(shared),
      output_(output),
      clock_(clock),
      log_(log),
      runTimer_(clock),
      processor_(configuration, source, clock, log),
      working_(configuration.WorkingSettings()),
      context_(configuration, log),
      calibrator_(log),
      hysteresis_(configuration.extra) {
  shared_.PushToShared(working_);
  TakeBaseCoordinates();
  TakeKnownBaseline();
}

bool EngineMain::Step() {
  if (!processor_.AcquireEpoch(pair_)) return false;
  UpdateSettings();
  RunAutomaticResets();
  RunRequestedReset();
  TakeBaseCoordinates();
  AdaptDynamics();
  if (configuration_.ppTst.fastRtk) {
    ProcessOverSimulatedLink();
  } else if (pair_.IsComplete()) {
    ProcessAtOnce();
  }
  return true;
}

void EngineMain::UpdateSettings() {
  if (shared_.PullFromShared(working_, pair_.rover.time)) context_.ApplySettings(working_);
  const std::optional<DynamicsModel> model = ToDynamicsModel(working_.main.kinematicsModel);
  // Whoever has left the point must not be taken back to it by a later restart.
  if (model && !IsStationary(*model) && std::exchange(onKnownPoint_, false)) context_.baseline.disalbeKnownBaseLine();
  if (const auto ionoUtc = source_.GetIonoUtc()) context_.klobuchar.Update(ionoUtc->klobuchar);
  context_.rtkFilter.glonassChannels = processor_.Channels();
}

void EngineMain::RunAutomaticResets() {
  std::optional<ResetType> type = processor_.CheckAutoReset();
  if (type) {
    log_.Print("%s", kResetMessage);
    calibrator_.Reset();
  } else {
    type = calibrator_.ResetRequest();
  }
  if (!type) return;
  ResetRtk(context_, *type);
  TakeKnownBaseline();
}

void EngineMain::RunRequestedReset() {
  const std::optional<RequestedReset> reset = shared_.TakeReset(pair_.rover.time);
  if (!reset) return;
  log_.Print("%s", kResetMessage);
  ResetRtk(context_, reset->type);
  if (const std::optional<KnownPoint>& point = reset->knownPoint) {
    context_.baseline.setKnownBaseLine({LlhToEcef({point->latitude, point->longitude, point->height}), point->sigma});
    onKnownPoint_ = true;
  } else if (reset->clearKnownPoint) {
    context_.baseline.disalbeKnownBaseLine();
  }
}

void EngineMain::TakeKnownBaseline() {
  const std::optional<KnownBaseline> configured = processor_.TakeKnownBaseline();
  if (!configured) return;
  context_.baseline.setKnownBaseLine(*configured);
  onKnownPoint_ = false;
}

void EngineMain::TakeBaseCoordinates() {
  if (const auto position = processor_.TakeBaseCoordinates()) context_.BaseCoordinatesChanged(*position);
}

void EngineMain::AdaptDynamics() {
  const std::optional<double> speed = processor_.RoverSpeed();
  const std::optional<int> model = speed ? hysteresis_.Step(*speed, working_.main.kinematicsModel) : std::nullopt;
  if (!model) return;
  log_.Print("\nDYN: %d\n", *model);
  context_.workingSettings.main.kinematicsModel = *model;
  if (const auto known = ToDynamicsModel(*model)) context_.rtkFilter.changeDyn(*known);
}

void EngineMain::ProcessAtOnce() {
  const TickTimer timer(clock_);
  const RtkEpochResult result = Process(pair_);
  log_.Print("Ticker output!\n");
  log_.Print("ProcEpochTime: %.6f ticks.\n", timer.Ticks());
  Report(result, pair_.baseId);
  if (!configuration_.ppTst.arrowCalibration) return;
  calibrator_.Step(result);
  LogArrowEpochLine(log_, result, calibrator_.Length());
}

/// Tries fast RTK on a recording, by thinning out the base epochs and holding them back.
void EngineMain::ProcessOverSimulatedLink() {
  const PpTstSettings& link = configuration_.ppTst;
  if (pair_.IsComplete() && PassesLink(link, pair_.base.time)) delayed_.Push(pair_);
  const RtkEpoch* waiting = delayed_.Front();
  if (!waiting || DifferenceMs(pair_.rover.time, waiting->base.time) < WholeMs(link.latency)) return;
  delayed_.Pop();
  Report(Process(*waiting), waiting->baseId);
}

RtkEpochResult EngineMain::Process(const RtkEpoch& pair) {
  context_.rtkFilter.setAdapt(pair.dynamics);
  if (lastBaseId_ && *lastBaseId_ != pair.baseId) {
    log_.Print("RESET Kesta due to baseId change: %d -> %d\n", *lastBaseId_, pair.baseId);
    ResetRtk(context_, ResetType::WholeRtk);
  }
  lastBaseId_ = pair.baseId;
  RtkEpochResult result = processRtkEpoch(context_, pair);
  result.status = ClassifyRtkSolution(result);
  return result;
}

void EngineMain::Report(const RtkEpochResult& result, int baseId) {
  LogRtkEpochResult(log_, result, working_.main.flyingRtk);
  output_.EmitRtk(result, {context_.basePosition.frame.origin, baseId}, context_.baseline.frame.rotation);
}

void EngineMain::LogSummary() const {
  const HardwareBiases biases = ReportPhaseCenterAndCodeBias(context_.rtkFilter.states);
  log_.Print("\n\nPhaseCenterOffset: % 8.4f [meters]\nCodeBias:          % 8.4f [meters]\n", biases.phaseCenterOffset,
             biases.codeBias);
  log_.Print("\n\nExecution time is %.3f seconds.\n", runTimer_.Ticks() / 1000);
  log_.Print("\n\nExecution ticks is %.6f ticks.\n", runTimer_.Ticks());
}

}  // namespace plotvista::engine
