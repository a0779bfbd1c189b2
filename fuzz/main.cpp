// plotvista-fuzz                                lists the targets
// plotvista-fuzz TARGET [OPTION...] [FOLDER]    fuzzes, with libFuzzer's options and a folder for the corpus
// plotvista-fuzz TARGET FILE...                 replays inputs
// plotvista-fuzz TARGET --check                 tries a fixed series of mutations

#include <cstdio>
#include <cstdlib>

#include "base/checksums.h"
#include "fuzz/coverage.h"
#include "fuzz/targets/targets.h"
#include "tests/support/temp_folder.h"

extern "C" int LLVMFuzzerRunDriver(int* argc, char*** argv, int (*callback)(const std::uint8_t*, std::size_t));

extern "C" const char* __asan_default_options() { return "handle_abort=1"; }
extern "C" const char* __ubsan_default_options() { return "print_stacktrace=1"; }

namespace plotvista::fuzz {
namespace {

// libFuzzer takes plain functions, and ends the program itself.
const Target* target = nullptr;
std::vector<Bytes> startingInputs;
std::uint32_t digest = 0;

int RunGuided(const std::uint8_t* data, std::size_t size) {
  target->read({data, size});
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

int Fuzz(std::string program, const std::vector<std::string>& options) {
  std::vector<std::string> arguments{std::move(program), "-seed_inputs=" + WriteStartingInputs(), "-len_control=0"};
  const bool check = options == std::vector<std::string>{"--check"};
  if (check) {
    const std::size_t runs = startingInputs.size() + target->checkRuns;
    arguments.insert(arguments.end(), {"-seed=1", "-runs=" + std::to_string(runs), "-use_cmp=0", "-use_memmem=0",
                                       "-reduce_inputs=0", "-detect_leaks=0", "-report_slow_units=1000"});
    std::atexit([] { std::printf("Digest of the inputs: %08x\n", digest); });
  } else {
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
