// RTK over ten minutes of a moving rover at 1 Hz. The budget is a quarter of the CPU time that
// RTKLIB's rnx2rtkp takes for the same data and the same job: kinematic, L1 only, a mask of 10 degrees.

#include <benchmark/benchmark.h>
#include <fcntl.h>
#include <spawn.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include "platform/files/file.h"
#include "tests/support/test_paths.h"
#include "tools/solve/solver.h"

namespace plotvista::test {
namespace {

constexpr int kMaskDegrees = 10;

std::string DataFile(std::string_view name) { return FieldDataPath("gnss/simulator-moving") / name; }

/// The user and system time of one run, without a shell and with the output thrown away. Nothing when it fails.
std::optional<double> CpuSecondsOf(std::vector<std::string> command) {
  std::vector<char*> arguments;
  for (std::string& word : command) arguments.push_back(word.data());
  arguments.push_back(nullptr);

  posix_spawn_file_actions_t silence;
  posix_spawn_file_actions_init(&silence);
  for (const int stream : {STDOUT_FILENO, STDERR_FILENO}) {
    posix_spawn_file_actions_addopen(&silence, stream, "/dev/null", O_WRONLY, 0);
  }
  pid_t child = 0;
  const int error = posix_spawnp(&child, arguments[0], &silence, nullptr, arguments.data(), environ);
  posix_spawn_file_actions_destroy(&silence);

  int status = 0;
  rusage usage{};
  if (error != 0 || wait4(child, &status, 0, &usage) != child || status != 0) return std::nullopt;
  const auto seconds = [](timeval time) { return static_cast<double>(time.tv_sec) + time.tv_usec * 1e-6; };
  return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

/// Both programs from start to end, in turns. Ours also turns the recording into the receiver's messages, and runs
/// the position filter beside RTK.
void RtkProgramAgainstRtklib(benchmark::State& state) {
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
    const std::optional<double> our = CpuSecondsOf(ours);
    const std::optional<double> their = CpuSecondsOf(theirs);
    if (!our || !their) return state.SkipWithError("needs the field data and rnx2rtkp");
    state.SetIterationTime(*our);
    ourTotal += *our;
    theirTotal += *their;
  }
  state.counters["rnx2rtkp_ms"] = benchmark::Counter(theirTotal * 1000, benchmark::Counter::kAvgIterations);
  state.counters["ratio"] = ourTotal / theirTotal;
}

/// The engine alone, from the bytes of its two ports to the solutions.
void RtkEngine(benchmark::State& state) {
  const Result<sky::Recording> rover = sky::ReadRecording(DataFile("rover.obs"), DataFile("nav.rnx"));
  const Result<Bytes> base = ReadWholeFile(DataFile("base.rtcm3"));
  if (!rover || !base) return state.SkipWithError("no field data");

  const solve::EngineInput input = solve::EncodeInput(*rover, *base);
  for (auto _ : state) benchmark::DoNotOptimize(solve::Solve(input, {.elevationMask = kMaskDegrees}));
  state.SetItemsProcessed(state.iterations() * std::ssize(input));
}

BENCHMARK(RtkProgramAgainstRtklib)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);
BENCHMARK(RtkEngine)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace plotvista::test
