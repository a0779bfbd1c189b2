#pragma once

#include "base/singleton.h"
#include "engine/host/positioning_engine.h"
#include "receiver/engine_connection.h"
#include "receiver/solution/solution_intake.h"

namespace plotvista {

/// The application's positioning engine, and what joins it to the receiver link. Any thread may use it, but for
/// starting and stopping, which are the main thread's.
class EngineInterface final : public EngineConnection, public Singleton<EngineInterface> {
 public:
  /// In lock-step, the receiver's thread runs the engine after each piece of input.
  explicit EngineInterface(SolutionIntake& intake, engine::Scheduling scheduling = engine::Scheduling::Threads);

  /// A `ReceiverLink` must exist from now until the stop. When the card has a file "vqk.ini", the engine logs beside
  /// it.
  void StartPositionEngine();
  /// No solution arrives once it has returned.
  void StopPositionEngine();

  engine::PositioningEngine& Engine() { return engine_; }

  void FeedEngineRoverData(ByteSpan bytes) override;
  void FeedEngineBaseData(ByteSpan bytes) override { engine_.WriteBaseData(bytes); }
  void ResetPositionEngine() override { engine_.RequestReset(); }
  SolutionQuality LatestSolutionQuality() const override;

 private:
  void RtkSolutionCallback(const engine::SolutionRecord& solution);

  SolutionIntake& intake_;
  const engine::Scheduling scheduling_;
  engine::PositioningEngine engine_;
};

/// For its modes, masks and base-station parameters. The base station is started through `BaseOutput`.
inline engine::PositioningEngine& TheEngine() { return EngineInterface::Instance().Engine(); }

}  // namespace plotvista
