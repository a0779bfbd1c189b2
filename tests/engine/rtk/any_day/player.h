#pragma once

#include <array>
#include <string>

#include "tests/engine/rtk/any_day/day.h"

namespace plotvista::test {

/// What a user would call wrong.
enum class Fault {
  WrongFix,   ///< "Fixed", but more than 10 cm off horizontally or 20 cm vertically
  FarOff,     ///< more than 10 m off with six satellites in view
  BeyondRms,  ///< off by more than four times the stated HRMS or VRMS, though not wrongly "Fixed"
  NotFixed,   ///< not "Fixed" after three good minutes
};
inline constexpr int kFaultCount = 4;

struct FaultRecord {
  int epochs = 0;
  double first = 0;  ///< seconds after the day's start
  double worst = 0;  ///< metres
};

/// How the engine did on a day.
struct Judgement {
  std::array<FaultRecord, kFaultCount> faults;
  int goodEpochs = 0;    ///< after three good minutes
  int rightlyFixed = 0;  ///< of these

  const FaultRecord& Of(Fault fault) const { return faults[static_cast<std::size_t>(fault)]; }
};

/// Plays the day on a new engine in its factory modes, in lock-step. With `trace`, each solution is printed.
Judgement Play(const Day& day, bool trace = false);

}  // namespace plotvista::test
