#pragma once

#include <gtest/gtest.h>

#include "core/store/status_word.h"
#include "shell/alarms/alarm_popup.h"
#include "tests/support/scenario/scenario.h"

namespace plotvista::test {

/// The phase centre: 1.931 m of pole, and the antenna's own 0.069 m.
inline sky::Ecef AntennaOver(sky::Ecef mark) { return sky::Horizon(mark).Offset({0, 0, 2}); }

/// The whole program, and the key sequences that many a day has in common.
struct Unit : Scenario {
  using Scenario::Scenario;

  void Choose(std::initializer_list<std::string_view> rows) {
    for (const std::string_view row : rows) Screen().Choose(row);
  }

  void Enter(std::string_view row, std::initializer_list<std::string_view> lines) {
    Screen().Choose(row);
    for (const std::string_view line : lines) {
      Screen().Type(line);
      Screen().Press(Key::Enter);
    }
  }

  void OpenFromMenu(std::string_view line) {
    Screen().Press(Key::Menu);
    Screen().Choose(line);
  }

  /// A new control point, up to its height.
  void EnterControlPoint(std::string_view id, std::initializer_list<std::string_view> position) {
    Screen().Press(Key::Survey);
    Choose({"Control Points"});
    Enter("New", {id});
    Choose({"Enter Coordinates"});
    Enter("Position", position);
  }

  void AnswerYes() { Screen().Press({Key::Left, Key::Enter}); }
  /// On the screen of a feature that is being logged.
  void PressDone() { Screen().Press({Key::Left, Key::Enter}); }

  /// "JOB1" from the tutorial library, up to the choice of its first feature.
  void NewJob(std::string_view mode) {
    OpenFromMenu("New Job");
    Screen().Press(Key::Enter);
    Choose({"TUTORIAL.QPF", mode});
  }

  void ChooseRealTimeMode() {
    OpenFromMenu("Receiver Mode");
    Choose({"Receiver Mode", "Real-time"});
    Screen().Press(Key::Escape);
  }

  [[nodiscard]] bool WaitForPosition() {
    return RunUntil([] { return HasStatus(Status::PositionAvailable); }, std::chrono::minutes(5));
  }

  [[nodiscard]] bool WaitForText(std::string_view text, std::chrono::seconds limit) {
    return RunUntil([&] { return Screen().Shows(text); }, limit);
  }
};

}  // namespace plotvista::test
