// RTK over ten minutes of a moving rover at 1 Hz. The budget is a quarter of the CPU time that
// RTKLIB's rnx2rtkp takes for the same data and the same job: kinematic, L1 only, a mask of 10 degrees.

#include <benchmark/benchmark.h>

#include "bench/measured_process.h"
#include "platform/files/file.h"
#include "tests/support/heap/allocation_count.h"
#include "tests/support/test_paths.h"
#include "tools/solve/solver.h"

namespace plotvista::test {
namespace {

constexpr int kMaskDegrees = 10;

std::string DataFile(std::string_view name) { return FieldDataPath("gnss/simulator-moving") / name; }

/// Both programs from start to end, in turns. Ours also turns the recording into the receiver's messages, and runs
/// the position filter beside RTK.
void RtkProgramAgainstRtklib(benchmark::State& state) {
  if (!std::filesystem::exists(DataFile(""))) return state.SkipWithError("no field data");
  const std::string mask = std::to_string(kMaskDegrees);
  const std::vector<std::string> ours = {BuildPath("bin/plotvista-solve"),
                                         "--mask",
                                         mask,
                                         "--rover",
                                         DataFile("rover.obs"),
                                         "--base",
                                         DataFile("base.rtcm3"),
                                         "--nav",
                                         DataFile("nav.rnx")};
  // The base's position is that of the header of base.obs.
  const std::vector<std::string> theirs = {"rnx2rtkp",
                                           "-p",
                                           "2",
                                           "-f",
                                           "1",
                                           "-m",
                                           mask,
                                           "-e",
                                           "-r",
                                           "4157177.0658",
                                           "671230.4766",
                                           "4774767.0311",
                                           DataFile("rover.obs"),
                                           DataFile("base.obs"),
                                           DataFile("nav.rnx")};
  double ourTotal = 0;
  double theirTotal = 0;
  for (auto _ : state) {
    const std::optional<double> our = MeasuredProcess(ours).CpuSecondsAtEnd();
    const std::optional<double> their = MeasuredProcess(theirs).CpuSecondsAtEnd();
    if (!our || !their) return state.SkipWithError(our ? "rnx2rtkp failed" : "plotvista-solve failed");
    state.SetIterationTime(*our);
    ourTotal += *our;
    theirTotal += *their;
  }
  state.counters["rnx2rtkp_ms"] = benchmark::Counter(theirTotal * 1000, benchmark::Counter::kAvgIterations);
  state.counters["ratio"] = ourTotal / theirTotal;
}

std::size_t AllocationsOnceStarted(const solve::EngineInput& input, const solve::Options& options) {
  const ManualClock clock;
  engine::PositioningEngine engine(clock, {}, engine::Scheduling::LockStep);
  engine.Start();
  solve::Configure(engine, options);
  const std::size_t before = AllocationCount();
  for (const solve::EpochBytes& epoch : input) solve::Feed(engine, epoch.rover, epoch.base);
  return AllocationCount() - before;
}

/// The engine alone, from the bytes of its two ports to the solutions.
void RtkEngine(benchmark::State& state) {
  const Result<sky::Recording> rover = sky::ReadRecording(DataFile("rover.obs"), DataFile("nav.rnx"));
  const Result<Bytes> base = ReadWholeFile(DataFile("base.rtcm3"));
  if (!rover || !base) return state.SkipWithError("no field data");

  const solve::EngineInput input = solve::EncodeInput(*rover, *base);
  const solve::Options options{.elevationMask = kMaskDegrees};
  for (auto _ : state) benchmark::DoNotOptimize(solve::Solve(input, options));
  state.counters["epochs"] = static_cast<double>(input.size());
  state.counters["allocations"] = static_cast<double>(AllocationsOnceStarted(input, options));
}

BENCHMARK(RtkProgramAgainstRtklib)->UseManualTime()->Iterations(40)->Unit(benchmark::kMillisecond);
BENCHMARK(RtkEngine)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace plotvista::test
