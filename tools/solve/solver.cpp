#include "tools/solve/solver.h"

#include "engine/common/records/dynamics_model.h"
#include "engine/source/input/engine_input_ring.h"

namespace plotvista::solve {

void Configure(engine::PositioningEngine& engine, const Options& options) {
  if (!options.fast) {
    engine.SetTtFstMode(false);
    engine.SetPvtMode(options.mode == Mode::Rtk ? engine::PvtMode::RtkOnly : engine::PvtMode::FilterOnly);
    engine.SetUnifixMode(options.mode == Mode::Dgps ? engine::UnifixMode::DgpsOnly : engine::UnifixMode::Any);
  }
  if (options.stationary) engine.SetDynamic(static_cast<int>(engine::DynamicsModel::Static));
  if (options.elevationMask) engine.SetPem(*options.elevationMask);
}

void Feed(engine::PositioningEngine& engine, ByteSpan rover, ByteSpan base) {
  // A base that started long before the rover has more to say than the engine's ring holds.
  constexpr std::size_t kLargestWrite = engine::EngineInputRing::kCapacity / 2;
  for (; base.size() > kLargestWrite; base = base.subspan(kLargestWrite)) {
    engine.WriteBaseData(base.first(kLargestWrite));
    engine.RunUntilIdle();
  }
  engine.WriteRoverData(rover);
  engine.WriteBaseData(base);
  engine.RunUntilIdle();
}

bool IsSolved(const engine::SolutionRecord& solution) {
  const bool rtk = solution.posSolIndicator >= engine::SolutionIndicator::RtkFloat;
  return solution.valid && (rtk || solution.numSvUsed >= engine::kFewestForPosition);
}

std::vector<engine::SolutionRecord> Solve(std::span<const EpochBytes> input, const Options& options,
                                          engine::ReadTextFile readFile) {
  std::vector<engine::SolutionRecord> solutions;
  solutions.reserve(input.size());
  const ManualClock clock;
  engine::PositioningEngine engine(clock, std::move(readFile), engine::Scheduling::LockStep);
  engine.SetSolutionCallback([&](const engine::SolutionRecord& solution) {
    if (IsSolved(solution)) solutions.push_back(solution);
  });
  engine.Start();
  Configure(engine, options);
  for (const EpochBytes& epoch : input) {
    Feed(engine, epoch.rover, options.mode == Mode::Autonomous ? ByteSpan() : ByteSpan(epoch.base));
  }
  return solutions;
}

}  // namespace plotvista::solve
