#pragma once

#include <optional>
#include <span>
#include <vector>

#include "engine/host/positioning_engine.h"
#include "tools/solve/engine_input.h"

namespace plotvista::solve {

enum class Mode {
  Autonomous,  ///< Ignores the base station; SBAS corrections are applied where the receiver passes them on.
  Dgps,        ///< Only solutions with the base station's code corrections.
  Rtk,         ///< Only RTK solutions, each computed for its own epoch.
};

struct Options {
  Mode mode = Mode::Rtk;
  bool stationary = false;           ///< The static dynamics model in place of the adaptive one.
  std::optional<int> elevationMask;  ///< Degrees.
  /// The engine's factory modes, as in the application: each rover epoch gets the best solution there is, and RTK is
  /// carried forward between the base's epochs. Only `Autonomous` still counts then.
  bool fast = false;
};

/// For an engine that has been started.
void Configure(engine::PositioningEngine& engine, const Options& options);

/// Takes an engine in lock-step through one epoch.
void Feed(engine::PositioningEngine& engine, ByteSpan rover, ByteSpan base);

/// False for an empty record, and for a position that the filter only coasts on or has taken from the receiver.
bool IsSolved(const engine::SolutionRecord& solution);

/// Runs a new engine over the input, and gives the solved epochs. `readFile` serves its configuration files.
std::vector<engine::SolutionRecord> Solve(std::span<const EpochBytes> input, const Options& options,
                                          engine::ReadTextFile readFile = {});

}  // namespace plotvista::solve
