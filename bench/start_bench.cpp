// The real program, from its exec until the X server holds the map page with the demo town. Files come from the
// system's cache.

#include <benchmark/benchmark.h>

#include "bench/demo_unit.h"
#include "bench/measured_process.h"
#include "mapview/screens/map_page.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {
namespace {

void StartToFirstPage(benchmark::State& state) {
  DemoUnit unit;
  unit.PrepareStart();
  const Surface firstPage = unit.Start().Picture();
  if (!unit.Screen().Front<MapPage>()) return state.SkipWithError("the first page is not the map");
  unit.Exit();

  const WindowDesktop desktop;
  if (!desktop.IsRunning()) return state.SkipWithError("Xvfb did not start");
  const auto pageIsUp = [&] { return desktop.UnitScreen() == firstPage; };
  double slowest = 0;
  for (auto _ : state) {
    unit.PrepareStart();
    if (!Eventually(std::not_fn(pageIsUp))) return state.SkipWithError("the last window did not close");
    const SystemClock sinceExec;
    const MeasuredProcess program({BuildPath("bin/plotvista")});
    if (!Eventually(pageIsUp)) return state.SkipWithError("the map page did not appear");
    const double seconds = ToSeconds(sinceExec.Now());
    state.SetIterationTime(seconds);
    slowest = std::max(slowest, seconds);
    state.counters["program_cpu_ms"].value += program.CpuSeconds() * 1000 / static_cast<double>(state.max_iterations);
  }
  state.counters["slowest_ms"] = slowest * 1000;
}

BENCHMARK(StartToFirstPage)->UseManualTime()->Iterations(20)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace plotvista::test
