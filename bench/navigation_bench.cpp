// The walk of ./run through the demo town, with RTK at 1 Hz, a go-to running and the map page in front.

#include <benchmark/benchmark.h>
#include <malloc.h>
#include <unistd.h>

#include "base/text.h"
#include "bench/demo_unit.h"
#include "bench/measured_process.h"
#include "core/store/waypoint_store.h"
#include "platform/display/png.h"
#include "receiver/solution/solution_intake.h"
#include "tests/support/test_paths.h"
#include "tools/demo/demo_device.h"
#include "tools/receiver/feed_options.h"

namespace plotvista::test {
namespace {

using namespace std::chrono_literals;

constexpr std::string_view kWalkFile = "data/maps/demo_walk.txt";
constexpr std::string_view kBaseStation = "49.203148,9.903441,490";

/// A listener on the NMEA output: the one way to tell from outside what the program's solution is.
class FixListener {
 public:
  explicit FixListener(DemoUnit& unit) : line_(unit.PlugInDataPort(kLinkPortName)) {
    unit.WithStoredData([] {
      WriteSettings(setting::NmeaOutputOn, true);
      WriteSettings(setting::NmeaPortName, std::string(kLinkPortName));
    });
  }

  bool NextEpochIsFixed() {
    constexpr std::size_t kQualityField = 6;
    ReadUntil(line_, "$GPGGA");
    const std::string sentence = ReadUntil(line_);
    const std::vector<std::string_view> fields = Split(sentence, ',');
    return fields.size() > kQualityField && fields[kQualityField] == "4";
  }

  bool WaitForFix(Duration limit) {
    for (const SystemClock sinceStart; sinceStart.Now() < limit;) {
      if (NextEpochIsFixed()) return true;
    }
    return false;
  }

 private:
  PseudoTerminal line_;
};

/// The keys are found on the program in this process, where the screen can be read.
std::vector<Key> RehearseGoTo() {
  DemoUnit unit;
  unit.PrepareStart();
  unit.Start();
  return unit.GoToTheWaypoint();
}

bool EndedWithAGoToOnTheMap(DemoUnit& unit) {
  bool found = false;
  unit.WithStoredData(
      [&] { found = GetWaypoint(kGoToStartSlot) && ReadSettings(setting::CurrentPage) == PageId::Map; });
  return found;
}

/// The real program in its window for a minute of fixed solutions. The receiver and the X server are other processes,
/// and do not count.
void NavigateInRealTime(benchmark::State& state) {
  const std::vector<Key> goTo = RehearseGoTo();
  DemoUnit unit;
  FixListener listener(unit);
  unit.PrepareStart();
  const WindowDesktop desktop;
  if (!desktop.IsRunning()) return state.SkipWithError("Xvfb did not start");

  const MeasuredProcess receiver({BuildPath("bin/plotvista-receiver"), "--port", demo::ReceiverLinkIn(unit.Root()),
                                  "--corrections", demo::CorrectionsLinkIn(unit.Root()), "--walk",
                                  SourcePath(kWalkFile), "--loop", "--base", std::string(kBaseStation), "--start",
                                  "2026-12-26T12:00:00"});
  if (!Eventually([&] { return exists(demo::ReceiverLinkIn(unit.Root())); })) return state.SkipWithError("no receiver");
  MeasuredProcess program({BuildPath("bin/plotvista")});
  if (!listener.WaitForFix(3min)) return state.SkipWithError("no fixed solution");
  desktop.Press(goTo);

  for (auto _ : state) {
    const SystemClock sinceStart;
    const double cpuBefore = program.CpuSeconds();
    while (sinceStart.Now() < 1min) {
      if (!listener.NextEpochIsFixed()) return state.SkipWithError("the fix was lost");
    }
    state.counters["cpu_percent"] = 100 * (program.CpuSeconds() - cpuBefore) / ToSeconds(sinceStart.Now());
  }
  state.counters["peak_resident_kB"] = MemoryKilobytes(program.Id(), "VmHWM");
  const Result<void> saved = SavePng(desktop.UnitScreen(), BuildPath("bench/navigating.png"));
  if (!saved) return state.SkipWithError(saved.Error().message.c_str());
  if (!program.End() || !EndedWithAGoToOnTheMap(unit)) state.SkipWithError("no go-to on the map page");
}

double HeapInUseKilobytes() {
  const struct mallinfo2 heap = mallinfo2();
  return static_cast<double>(heap.uordblks + heap.hblkhd) / 1000;
}

/// The whole program in this process and in driven time, so the figures include the stand-in receiver.
void NavigateForEightHours(benchmark::State& state) {
  constexpr int kHours = 8;
  DemoUnit unit;
  unit.PrepareStart();
  const sky::Station rover{
      .track = sky::WalkAlong(*standin::ReadWalk(SourcePath(kWalkFile)), standin::FeedOptions().walkSpeed, true)};
  const sky::Station base{.track = sky::StandAt(standin::ParsePoint(kBaseStation)->position), .seed = 2};
  unit.PlugInReceiver(rover, base);
  unit.Start();
  const auto isFixed = [] { return GetSolutionTypeLabel() == Text(TextId::Fixed); };
  if (!unit.RunUntil(isFixed, 10min)) return state.SkipWithError("no fixed solution");
  unit.GoToTheWaypoint();

  std::array<double, kHours> heap{}, resident{};
  int fixedMinutes = 0;
  for (auto _ : state) {
    for (int hour = 0; hour < kHours; ++hour) {
      for (auto time = 0min; time < 1h; ++time) {
        unit.RunFor(1min);
        if (!unit.IsNavigatingOnTheMap()) return state.SkipWithError("the go-to or the map page went away");
        fixedMinutes += isFixed();
      }
      heap[hour] = HeapInUseKilobytes();
      resident[hour] = MemoryKilobytes(getpid(), "VmRSS");
    }
  }
  if (1min * fixedMinutes < 1h * kHours / 2) return state.SkipWithError("mostly without a fixed solution");
  state.counters["fixed_minutes"] = fixedMinutes;
  for (int hour = 0; hour < kHours; ++hour) {
    state.counters[Format("heap_kB_%dh", hour + 1)] = heap[hour];
    state.counters[Format("resident_kB_%dh", hour + 1)] = resident[hour];
  }
}

BENCHMARK(NavigateInRealTime)->Iterations(1)->Unit(benchmark::kMillisecond);
BENCHMARK(NavigateForEightHours)->Iterations(1)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace plotvista::test
