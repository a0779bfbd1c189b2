#pragma once

#include <gtest/gtest.h>

#include <functional>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "tests/support/simulated_input/simulated_input.h"
#include "tools/solve/solver.h"

// RTK as its user meets it: receiver messages and RTCM go into the whole engine, and its solutions are scored.

namespace plotvista::test {

/// One solved epoch against the truth, in metres.
struct ScoredEpoch {
  bool fixed = false;
  double horizontal = 0;
  double vertical = 0;
  int satellites = 0;
  int fixedAmbiguities = 0;
  double hrms = 0;  ///< As stated.
  double vrms = 0;

  bool IsWrongFix() const { return fixed && (horizontal > 0.10 || vertical > 0.20); }
};

struct Figures {
  int epochs = 0;
  double horizontalRms = 0;
  double verticalRms = 0;
  double largestError = 0;  ///< In three dimensions.
};

struct Score {
  /// By the number of the epoch in the input, from 0. Those without a solution or a truth are absent.
  std::map<int, ScoredEpoch> epochs;

  Figures Of(bool fixed) const;
  int WrongFixes() const;
  std::optional<int> FirstFix(int from = 0) const;
  /// Every epoch from `from` up to, but not including, `until` is there and fixed.
  bool FixedThroughout(int from, int until) const;
};

/// An engine's input with its truth, and what else the engine is given.
struct Trial {
  solve::EngineInput input;
  std::vector<std::optional<sky::Ecef>> truth;  ///< For each epoch of the input.
  solve::Options options = {.elevationMask = 10};
  std::map<std::string, std::string> files;  ///< Parameter files, by their bare names.
  /// Called once the engine runs.
  std::function<void(engine::PositioningEngine&)> setUp;

  Score Run() const;
};

Trial SimulatedTrial(const sky::SimulatedSky& sky, const sky::Station& rover, const sky::Station& base, int epochCount);

/// A set of the field data. `edit` may change the rover's recording, and cut it short at either end.
Trial RecordedTrial(const std::string& set, const std::function<void(sky::Recording&)>& edit = {});

/// A base station under the simulated sky, and a rover that has yet to be given its track.
class SimulatedSite : public testing::Test {
 protected:
  /// At the start, by elevation; 0 is the highest.
  int Prn(int rank) const;

  const sky::Horizon horizon_{sky::PlaceAt(48, 11, 500)};
  sky::SimulatedSky sky_;
  sky::Station base_{.track = sky::StandAt(horizon_.Offset({})), .seed = 2};
  sky::Station rover_;
};

}  // namespace plotvista::test
