#pragma once

#include <optional>

#include "engine/host/output/solution_output.h"
#include "engine/host/rtk_loop/arrow_calibrator.h"
#include "engine/host/rtk_loop/dynamics_hysteresis.h"
#include "engine/host/rtk_loop/engine_processor.h"
#include "engine/host/tick_timer.h"
#include "engine/rtk/epoch/rtk_context.h"

namespace plotvista::engine {

/// The engine's main loop: it takes rover and base epochs of the same time through the RTK core to the solution output,
/// and applies settings and resets between them. It belongs to one thread.
class EngineMain {
 public:
  /// Publishes the configured dynamics, masks and fixing confidence in `shared`. All references outlive the loop.
  EngineMain(const EngineConfiguration& configuration, RawDataSource& source, EngineSharedSettings& shared,
             SolutionOutput& output, const Clock& clock, EngineLog log = {});

  /// One pass, for the earliest epoch of the source. False when none waits.
  bool Step();

  /// The hardware biases found and the time that the run took.
  void LogSummary() const;

 private:
  void UpdateSettings();
  void RunAutomaticResets();
  void RunRequestedReset();
  void TakeKnownBaseline();
  void TakeBaseCoordinates();
  void AdaptDynamics();

  void ProcessAtOnce();
  void ProcessOverSimulatedLink();
  RtkEpochResult Process(const RtkEpoch& pair);
  void Report(const RtkEpochResult& result, int baseId);

  const EngineConfiguration& configuration_;
  const RawDataSource& source_;
  EngineSharedSettings& shared_;
  SolutionOutput& output_;
  const Clock& clock_;
  EngineLog log_;
  TickTimer runTimer_;

  EngineProcessor processor_;
  RtkWorkingSettings working_;
  RtkContext context_;
  ArrowCalibrator calibrator_;
  DynamicsHysteresis hysteresis_;

  RtkEpoch pair_;
  RtkEpochQueue delayed_;
  std::optional<int> lastBaseId_;
  bool onKnownPoint_ = false;  ///< The core's known baseline is a surveyed point that the application gave.
};

}  // namespace plotvista::engine
