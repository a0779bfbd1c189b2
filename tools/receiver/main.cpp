// plotvista-receiver: the GNSS receiver, on a pseudo-terminal.

#include <csignal>
#include <iostream>

#include "tools/command_line.h"
#include "tools/receiver/feed_options.h"
#include "tools/receiver/terminal_server.h"

namespace plotvista::standin {
namespace {

constexpr const char* kProgram = "plotvista-receiver";

struct Options {
  FeedOptions feed;
  StandInReceiver::Settings receiver;
  TerminalServer::Pace pace;
  std::string portLink;
  std::string correctionsLink;
  bool verbose = false;
};

volatile std::sig_atomic_t interrupted = 0;

void DescribeLine(CLI::App& app, Options& options) {
  app.add_option("--port", options.portLink, "Make this symbolic link to the receiver's terminal");
  app.add_option("--corrections", options.correctionsLink, "Make this symbolic link to the base station's terminal");
  app.add_option("--baud", options.receiver.baudRate, "The receiver's line speed at power-on")
      ->check(CLI::IsMember({300, 600, 1200, 2400, 4800, 9600, 19200, 38400, 57600, 115200}));
  app.add_option("--speed", options.pace.speed, "Seconds of data in each second")->check(CLI::Range(0.01, 10000.0));
  app.add_flag("--wait", options.pace.waitForHost, "Hold time until measurements are switched on, as a recording does");
  app.add_flag("!--internal-antenna", options.receiver.externalAntenna, "Report that no external antenna is connected");
  app.add_flag("--verbose", options.verbose, "Print the commands that arrive");
}

void DescribeFeed(CLI::App& app, FeedOptions& feed) {
  CLI::App* simulated = app.add_option_group("Simulated sky",
                                             "A POINT is latitude,longitude,height[,pause] in degrees, "
                                             "metres above the ellipsoid and seconds");
  auto* at = simulated->add_option("--at", feed.points, "Stand here; given more than once, walk from point to point");
  at->type_name("POINT")->default_str("")->allow_extra_args(false);
  simulated->add_option("--walk", feed.walkFile, "Walk along this file's points, one on each line")->excludes(at);
  simulated->add_option("--walk-speed", feed.walkSpeed, "Metres a second")->check(CLI::Range(0.01, 250.0));
  simulated->add_flag("--loop", feed.loop, "Go on from the last point to the first");
  simulated->add_option("--base", feed.basePoint, "A base station here sends RTCM 3")->type_name("POINT");
  simulated->add_option("--station", feed.stationId, "The base station's id")->check(CLI::Range(0, 4095));
  simulated->add_option("--start", feed.start, "UTC as YYYY-MM-DDThh:mm:ss; by default now");
  simulated->add_option("--duration", feed.duration, "End after this many seconds of data")->check(CLI::PositiveNumber);
  simulated->add_option("--seed", feed.seed, "Of noise, ambiguities and the receiver's clock");
  simulated->add_option("--noise", feed.noise, "Times that of a good antenna in the open")
      ->check(CLI::Range(0.0, 100.0));

  CLI::App* recorded = app.add_option_group("Recording")->excludes(simulated);
  auto* rover = recorded->add_option("--rover", feed.observationFile, "RINEX 3 observations");
  rover->needs(recorded->add_option("--nav", feed.navigationFile, "RINEX 3 navigation data")->needs(rover));
  recorded->add_option("--sbas", feed.sbasFile, "A log of SBAS messages")->needs(rover);
  recorded->add_option("--base-rtcm", feed.baseFile, "A base station's RTCM 3 stream")->needs(rover);
  recorded->add_option("--shift-weeks", feed.shiftWeeks, "Date the recording this many weeks later")
      ->check(CLI::Range(0, 5000));
}

Result<PseudoTerminal> OpenTerminal(std::string_view purpose, const std::string& link) {
  Result<PseudoTerminal> terminal = PseudoTerminal::Create(link);
  if (terminal) std::cout << purpose << ": " << terminal->Path().native() << std::endl;
  return terminal;
}

Result<void> Serve(Options options) {
  const SystemClock clock;
  const auto nextSecond = std::chrono::ceil<std::chrono::seconds>(clock.UtcNow());
  const sky::Instant now = sky::FromUtc(ToCalendarTime(nextSecond.time_since_epoch().count() - kGpsEpochInUnixTime));
  Result<std::unique_ptr<Feed>> feed = MakeFeed(options.feed, now);
  if (!feed) return feed.Error();

  const bool withBase = !options.feed.basePoint.empty() || !options.feed.baseFile.empty();
  if (!withBase && !options.correctionsLink.empty()) return Failure{"--corrections needs --base or --base-rtcm"};
  std::optional<PseudoTerminal> corrections;
  if (withBase) {
    Result<PseudoTerminal> terminal = OpenTerminal("corrections", options.correctionsLink);
    if (!terminal) return terminal.Error();
    corrections.emplace(std::move(*terminal));
  }
  Result<PseudoTerminal> port = OpenTerminal("receiver", options.portLink);
  if (!port) return port.Error();

  if (options.verbose) options.receiver.onCommand = [](std::string_view line) { std::cout << line << std::endl; };
  options.pace.waitForHost |= !options.feed.observationFile.empty();
  // A waiting receiver leaves its host time for the rest of the set-up; any other keeps step with the machine's clock.
  options.pace.delay = options.pace.waitForHost ? std::chrono::seconds(1) : nextSecond - clock.UtcNow();
  StandInReceiver receiver(std::move(*feed), options.receiver);
  TerminalServer server(receiver, clock, options.pace, std::move(*port), std::move(corrections));
  while (!interrupted && server.Poll()) {
  }
  if (!interrupted) clock.Sleep(Milliseconds(500));  // Closing a terminal discards what its reader has not yet taken.
  return {};
}

int Main(int argc, char** argv) {
  Options options;
  CommandLine app(kProgram,
                  "Stands in for the GNSS receiver, with measurements from a simulated sky or from RINEX files.");
  app.option_defaults()->always_capture_default();
  DescribeLine(app, options);
  DescribeFeed(app, options.feed);
  CLI11_PARSE(app, argc, argv);

  // Ending in order removes the links.
  for (const int signal : {SIGINT, SIGTERM, SIGHUP}) std::signal(signal, [](int) { interrupted = 1; });
  const Result<void> served = Serve(std::move(options));
  if (!served) std::cerr << kProgram << ": " << served.Error().message << '\n';
  return served ? EXIT_SUCCESS : EXIT_FAILURE;
}

}  // namespace
}  // namespace plotvista::standin

int main(int argc, char** argv) { return plotvista::standin::Main(argc, argv); }
