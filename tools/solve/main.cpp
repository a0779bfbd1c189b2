#include <iostream>
#include <map>

#include "tools/command_line.h"
#include "tools/sky/text_file.h"
#include "tools/solve/report.h"
#include "tools/solve/solver.h"

namespace plotvista::solve {
namespace {

constexpr const char* kProgram = "plotvista-solve";

const std::map<std::string, Mode> kModes = {{"autonomous", Mode::Autonomous}, {"dgps", Mode::Dgps}, {"rtk", Mode::Rtk}};

struct Arguments {
  std::string roverFile;
  std::string navigationFile;
  std::string baseFile;
  std::string sbasFile;
  std::string mode;
  Options options;
};

Result<EngineInput> ReadInput(const Arguments& arguments) {
  const Result<sky::Recording> rover =
      sky::ReadRecording(arguments.roverFile, arguments.navigationFile, arguments.sbasFile);
  if (!rover) return rover.Error();
  if (arguments.baseFile.empty()) return EncodeInput(*rover);
  const Result<std::string> base = sky::ReadWholeFile(arguments.baseFile);
  if (!base) return base.Error();
  return EncodeInput(*rover, Bytes(base->begin(), base->end()));
}

Result<void> Run(Arguments arguments) {
  const bool withBase = !arguments.baseFile.empty();
  if (arguments.mode.empty()) arguments.mode = withBase ? "rtk" : "autonomous";
  arguments.options.mode = kModes.at(arguments.mode);
  const bool needsBase = arguments.options.mode != Mode::Autonomous;
  if (needsBase && !withBase) return Failure{"--mode " + arguments.mode + " needs --base"};
  if (arguments.options.fast && arguments.options.mode == Mode::Dgps) {
    return Failure{"--fast gives the best solution there is, so it cannot go with --mode dgps"};
  }

  const Result<EngineInput> input = ReadInput(arguments);
  if (!input) return input.Error();
  const std::vector<engine::SolutionRecord> solutions = Solve(*input, arguments.options);
  if (solutions.empty()) {
    return Failure{"no epoch of " + arguments.roverFile + " could be solved with " + arguments.navigationFile +
                   (needsBase ? " and " + arguments.baseFile : "")};
  }
  if (!(std::cout << FormatCsv(solutions) << std::flush)) return Failure{"cannot write to standard output"};
  std::cerr << FormatSummary(solutions, input->size()) << '\n';
  return {};
}

int Main(int argc, char** argv) {
  Arguments arguments;
  CommandLine app(kProgram,
                  "Runs the positioning engine over a recording, and writes its solutions as CSV in ECEF metres.");
  app.add_option("--rover", arguments.roverFile, "The rover's observations, RINEX 3")->type_name("OBS")->required();
  app.add_option("--nav", arguments.navigationFile, "The ephemerides, RINEX 3")->type_name("NAV")->required();
  app.add_option("--base", arguments.baseFile, "The base station's RTCM 3 stream")->type_name("RTCM");
  app.add_option("--sbas", arguments.sbasFile, "A log of SBAS messages")->type_name("SBS");
  app.add_option("--mode", arguments.mode, "By default rtk with a base, else autonomous")->check(CLI::IsMember(kModes));
  app.add_flag("--static", arguments.options.stationary, "The rover does not move");
  app.add_option("--mask", arguments.options.elevationMask, "The elevation mask; by default 5")
      ->type_name("DEGREES")
      ->check(CLI::Range(0, 90));
  app.add_flag("--fast", arguments.options.fast,
               "Every rover epoch, with the best solution there is, as the application shows it");
  app.footer(
      "The engine warms up for one epoch per satellite. RTK needs messages 1001 to 1004 with 1005 or 1006, and solves\n"
      "the whole seconds at which both stations have measured. With --fast it is carried forward between them.");
  CLI11_PARSE(app, argc, argv);

  const Result<void> done = Run(std::move(arguments));
  if (!done) std::cerr << kProgram << ": " << done.Error().message << '\n';
  return done ? EXIT_SUCCESS : EXIT_FAILURE;
}

}  // namespace
}  // namespace plotvista::solve

int main(int argc, char** argv) { return plotvista::solve::Main(argc, argv); }
