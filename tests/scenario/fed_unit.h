#pragma once

#include "forms/form_screen.h"
#include "receiver/solution/solution_intake.h"
#include "tests/scenario/unit.h"
#include "tests/support/core/test_core.h"
#include "tests/support/receiver/test_positioning.h"

namespace plotvista::test {

/// The whole program, handed solutions in place of a receiver: it is where the test says, at once.
struct FedUnit : Unit {
  /// Metres from where the day begins.
  static LatLon At(double north, double east) { return Offset(Degrees(43.735, 7.42), north, east); }

  /// With the antenna there, and a solution each second.
  void StandAt(const GeodeticPosition& antenna, std::chrono::seconds time = std::chrono::seconds(1),
               engine::SolutionIndicator indicator = engine::SolutionIndicator::RtkFixed) {
    for (; time.count() > 0; --time) {
      Screen().Advance(std::chrono::seconds(1));
      engine::SolutionRecord solution = MakeSolution(antenna, indicator);
      solution.speedOverGround = speedOverGround;
      solution.courseOverGround = courseOverGround;
      SolutionIntake::Instance().Accept(solution);
      Screen().Settle();
    }
  }

  /// From a page and back to it.
  void Change(std::initializer_list<std::string_view> rows) {
    OpenFromMenu("Setup");
    Choose(rows);
    while (Screen().Front<FormScreen>()) Screen().Press(Key::Escape);
  }

  double speedOverGround = 0;   ///< m/s
  double courseOverGround = 0;  ///< Radians clockwise from true north
};

}  // namespace plotvista::test
