#include "engine/host/engine_run.h"

namespace plotvista::engine {

EngineRun::EngineRun(const EngineLinks& links, EngineConfiguration configuration, SolutionOutput::Deliver deliver)
    : links_(links),
      configuration_(std::move(configuration)),
      output_(links.shared, links.source, std::move(deliver), links.log),
      rawDecoder_(links.source),
      correctionDecoder_(links.source, configuration_.extra, &links.sbasMonitor, links.log),
      filter_(links.source, configuration_, links.log),
      rtkLoop_(configuration_, links.source, links.shared, output_, links.clock, links.log) {}

EngineRun::~EngineRun() {
  for (std::optional<Thread>& thread : threads_) {
    if (thread) thread->Stop();
  }
  for (std::optional<Thread>& thread : threads_) thread.reset();
  rtkLoop_.LogSummary();
}

void EngineRun::StartThreads() {
  auto& [corrections, raw, filter, rtk] = threads_;
  corrections.emplace("engine rtcm", [this](std::stop_token stop) {
    links_.log.PrintRtcm("Begin RTCM3DecProc Thread\n");
    while (links_.correctionRing.WaitForData(stop)) StepCorrectionDecoder();
    links_.log.PrintRtcm("End RTCM3DecProc Thread\n");
  });
  raw.emplace("engine raw", [this](std::stop_token stop) {
    while (links_.roverRing.WaitForData(stop)) StepRawDecoder();
  });
  filter.emplace("engine filter", [this](std::stop_token stop) {
    while (links_.source.WaitForWork(EpochReader::Filter, stop)) StepFilter();
  });
  rtk.emplace("engine rtk", [this](std::stop_token stop) {
    while (links_.source.WaitForWork(EpochReader::Main, stop)) rtkLoop_.Step();
  });
}

/// In this order each stage has what it needs of the same epoch: the correction decoder the rover's time and
/// ephemerides, the filter the corrections, and the RTK loop the filter's week and elevations.
void EngineRun::RunUntilIdle() {
  while (StepRawDecoder() || StepCorrectionDecoder() || StepFilter() || rtkLoop_.Step()) {
  }
}

bool EngineRun::StepFilter() {
  const std::optional<KfpEpochResult> result = filter_.Step(links_.shared);
  if (result) output_.OutputKfpSolution(*result);
  return result.has_value();
}

}  // namespace plotvista::engine
