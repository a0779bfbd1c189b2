#include <benchmark/benchmark.h>

#include "core/store/settings.h"
#include "jobs/format/built_in_libraries.h"
#include "jobs/logging/job_store.h"
#include "tests/support/core/test_core.h"
#include "tests/support/jobs/recording_surroundings.h"

namespace plotvista::test {
namespace {

constexpr int kFeatures = 1000;

/// A long day: street lights of 10 fixes each, and as every fifth feature a road or a park of 100 vertices.
void LogFeatures(TestCore& core, JobStore& store) {
  enum TutorialType { kLight, kRoad, kPark };
  WriteSettings(setting::LogIntervalTime, 1);
  CreateBuiltInLibraries();
  store.NewJob("JOB1", "TUTORIAL.QPF", JobMode::RealTime);
  JobLogger& logger = store.Job()->logger;
  for (int feature = 0; feature < kFeatures; ++feature) {
    const TutorialType type = feature % 5 != 0 ? kLight : feature % 10 == 0 ? kRoad : kPark;
    logger.StartFeature(type);
    logger.StartLogging();
    for (int fix = 0; fix < (type == kLight ? 10 : 100); ++fix) {
      core.Advance(Milliseconds(1000));
      DeliverFix(Offset(Degrees(49.2, 9.9), feature * 5, fix * 2));
      store.LogFix();
    }
    logger.EndFeature();
  }
}

void OpenJobOf1000Features(benchmark::State& state) {
  TestCore core;
  RecordingSurroundings surroundings;
  JobStore store(surroundings);
  LogFeatures(core, store);
  store.CloseJob();
  for ([[maybe_unused]] auto iteration : state) {
    if (store.OpenJob("JOB1.QPJ") != JobOutcome::Opened || store.Job()->container.features.Count() != kFeatures) {
      state.SkipWithError("JOB1.QPJ did not load whole");
      break;
    }
  }
  state.counters["file bytes"] = static_cast<double>(file_size(core.PathOf("JOB1.QPJ")));
}

BENCHMARK(OpenJobOf1000Features)->Unit(benchmark::kMillisecond)->MinTime(0.5);

}  // namespace
}  // namespace plotvista::test
