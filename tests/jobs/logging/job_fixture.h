#pragma once

#include <gtest/gtest.h>

#include "core/store/settings.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/logging/job_store.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/office_job_reader.h"
#include "tests/support/jobs/recording_surroundings.h"

namespace plotvista::test {

/// The job "JOB1", made from the tutorial library, taking a vertex from every fix.
class JobFixture : public testing::Test, protected TestCore {
 protected:
  enum TutorialType { kLight, kRoad, kPark, kSoilGrid };

  JobFixture() {
    WriteSettings(setting::LogIntervalKind, LogIntervalKind::Time);
    WriteSettings(setting::LogIntervalTime, 1);
    EXPECT_TRUE(CreateBuiltInLibraries());
    EXPECT_EQ(store_.NewJob("JOB1", "TUTORIAL.QPF", JobMode::RealTime), JobOutcome::Opened);
    WalkTo(0, 0);
  }

  ActiveJob& Job() { return *store_.Job(); }
  JobLogger& Logger() { return Job().logger; }
  const FeatureIndexEntry& Feature(int number) { return Job().container.features.Entries()[number]; }
  std::vector<OfficeFeature> InTheOffice() { return ReadJobInTheOffice(PathOf("JOB1.QPJ")); }

  /// A second later, so many metres from the origin.
  void WalkTo(double north, double east) {
    Advance(Milliseconds(1000));
    DeliverFix(Offset(origin_, north, east));
    store_.LogFix();
  }

  void Begin(TutorialType type, bool nested = false) {
    ASSERT_TRUE(Logger().StartFeature(type, nested));
    ASSERT_TRUE(Logger().StartLogging());
  }

  void LogLight(double north, double east) {
    Begin(kLight);
    WalkTo(north, east);
    ASSERT_TRUE(Logger().EndFeature());
  }

  void Reopen() {
    ASSERT_EQ(store_.OpenJob("JOB1.QPJ"), JobOutcome::Opened);
    ASSERT_TRUE(store_.ReopenForAppend());
  }

  LatLon origin_ = Degrees(49.2, 9.9);
  RecordingSurroundings surroundings_;
  JobStore store_{surroundings_};
};

}  // namespace plotvista::test
