// plotvista-fuzz                                lists the targets
// plotvista-fuzz TARGET [OPTION...] [FOLDER]    fuzzes, with libFuzzer's options and a folder for the corpus
//     --seconds=N                               as the first option: stops after so much CPU time
// plotvista-fuzz TARGET FILE...                 replays inputs
// plotvista-fuzz TARGET --check                 tries a fixed series of mutations

#include <csignal>
#include <cstdio>
#include <cstdlib>
#include <ctime>
#include <optional>

#include "base/checksums.h"
#include "base/text.h"
#include "fuzz/coverage.h"
#include "fuzz/targets/targets.h"
#include "tests/support/temp_folder.h"

extern "C" int LLVMFuzzerRunDriver(int* argc, char*** argv, int (*callback)(const std::uint8_t*, std::size_t));

// With the usual quarantine and call stacks, most of the time goes into fetching fresh pages and noting allocations.
extern "C" const char* __asan_default_options() { return "handle_abort=1:quarantine_size_mb=32:malloc_context_size=6"; }
// Without the abort, libFuzzer would not hear of undefined behaviour and the input would be lost.
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1:abort_on_error=1"; }

namespace plotvista::fuzz {
namespace {

// libFuzzer takes plain functions, and ends the program itself.
const Target* target = nullptr;
std::vector<Bytes> startingInputs;
std::uint32_t digest = 0;
std::optional<int> cpuSeconds;
long inputsTried = 0;
long inputsTaken = 0;

/// libFuzzer's own limit is in wall time, which says little on a busy machine.
void StopWhenTimeIsUsed() {
  if (!cpuSeconds || std::clock() / CLOCKS_PER_SEC < *cpuSeconds) return;
  std::fprintf(stderr, "Done: %d s of CPU, %ld inputs, %ld of them all the way in, %zu edges\n", *cpuSeconds,
               inputsTried, inputsTaken, EdgesSeen());
  cpuSeconds.reset();
  std::raise(SIGUSR1);  // Asks libFuzzer to end after this input.
}

int RunGuided(const std::uint8_t* data, std::size_t size) {
  ++inputsTried;
  inputsTaken += target->read({data, size});
  StopWhenTimeIsUsed();
  return 0;
}

/// libFuzzer learns only that the starting inputs are worth keeping. What it tries then depends on nothing but them:
/// not on the machine, the date, or a change somewhere in the code that is run.
int RunBlind(const std::uint8_t* data, std::size_t size) {
  const ByteSpan input(data, size);
  digest = digest * 31 + Crc24q(input);
  const auto known =
      std::ranges::find_if(startingInputs, [&](ByteSpan start) { return AsText(start) == AsText(input); });
  if (known != startingInputs.end()) Count(known - startingInputs.begin());
  target->read(input);
  return 0;
}

/// A list, since the order of a folder's files differs from one machine to the next.
std::string WriteStartingInputs() {
  static const test::TempFolder folder;
  startingInputs = target->makeSeeds();
  for (const auto& file : CaseFiles(*target)) startingInputs.push_back(test::ReadBytes(file));

  std::string list;
  for (std::size_t i = 0; i < startingInputs.size(); ++i) {
    test::WriteBytes(folder / std::to_string(i), startingInputs[i]);
    list += (i == 0 ? "" : ",") + (folder / std::to_string(i)).string();
  }
  return list;
}

int Fuzz(std::string program, std::vector<std::string> options) {
  std::vector<std::string> arguments{std::move(program), "-seed_inputs=" + WriteStartingInputs(), "-len_control=0"};
  const bool check = options == std::vector<std::string>{"--check"};
  if (check) {
    const std::size_t runs = startingInputs.size() + target->checkRuns;
    arguments.insert(arguments.end(), {"-seed=1", "-runs=" + std::to_string(runs), "-use_cmp=0", "-use_memmem=0",
                                       "-reduce_inputs=0", "-detect_leaks=0", "-report_slow_units=1000"});
    std::atexit([] { std::printf("Digest of the inputs: %08x\n", digest); });
  } else {
    constexpr std::string_view kSecondsOption = "--seconds=";
    if (!options.empty() && options.front().starts_with(kSecondsOption)) {
      cpuSeconds = ParseNumber<int>(options.front().substr(kSecondsOption.size()));
      options.erase(options.begin());
    }
    arguments.push_back("-entropic=0");  // With thousands of edges, its accounts take longer than the reader.
    arguments.insert(arguments.end(), options.begin(), options.end());
    CountEdges();
  }

  std::vector<char*> pointers;
  for (std::string& argument : arguments) pointers.push_back(argument.data());
  int count = static_cast<int>(pointers.size());
  pointers.push_back(nullptr);
  char** values = pointers.data();
  return LLVMFuzzerRunDriver(&count, &values, check ? RunBlind : RunGuided);
}

}  // namespace
}  // namespace plotvista::fuzz

int main(int argc, char** argv) {
  using namespace plotvista::fuzz;
  if (argc < 2) {
    for (const Target& each : AllTargets()) std::puts(std::string(each.name).c_str());
    return 0;
  }
  const auto found = std::ranges::find(AllTargets(), argv[1], &Target::name);
  if (found == AllTargets().end()) {
    std::fprintf(stderr, "There is no target \"%s\"; without arguments, the program lists them.\n", argv[1]);
    return 2;
  }
  target = &*found;
  return Fuzz(argv[0], {argv + 2, argv + argc});
}
