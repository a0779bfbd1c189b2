#pragma once

#include <gmock/gmock.h>

#include "core/store/settings.h"
#include "jobs/logging/job_store.h"
#include "tests/support/app/test_app.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"

namespace plotvista::test {

/// The whole program, in metric units on the map page, worked by keys alone. Fixes enter where the engine's do.
class JobAppTest : public testing::Test, protected TestApp {
 protected:
  JobAppTest();

  static LatLon At(double north, double east) { return Offset(Degrees(49.2, 9.9), north, east); }
  static ActiveJob& Job() { return *JobStore::Instance().Job(); }
  std::vector<OfficeFeature> InTheOffice() { return ReadJobInTheOffice(PathOf("JOB1.QPJ")); }

  /// A second later, the unit is so many metres from where it started.
  void WalkTo(double north, double east);

  void Menu(std::string_view line);
  /// Moves the focus to the button, and presses Enter.
  void Button(std::string_view text);
  void Option(std::string_view line);
  /// Takes the focus back to the screen's list first.
  void Row(std::string_view text);
  void TypeAndEnter(std::string_view text);
  /// Into the masked fields of a screen, one below the other.
  void FillIn(std::initializer_list<std::string_view> texts);

  /// "JOB1" from the tutorial library, up to the choice of its first feature.
  void NewJob(std::string_view mode = "Real-time");
  void OpenJob();
};

}  // namespace plotvista::test
