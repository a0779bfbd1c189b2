#include "engine/host/engine_run.h"

#include <functional>

namespace plotvista::engine {

EngineRun::EngineRun(const EngineLinks& links, EngineConfiguration configuration, SolutionOutput::Deliver deliver)
    : links_(links),
      configuration_(std::move(configuration)),
      output_(links.shared, links.source, std::move(deliver), links.log),
      rawDecoder_(links.source),
      correctionDecoder_(links.source, configuration_, &links.sbasMonitor, links.log),
      filter_(links.source, configuration_, links.log),
      engineMain_(configuration_, links.source, links.shared, output_, links.clock, links.log) {}

EngineRun::~EngineRun() {
  for (std::optional<Thread>& thread : threads_) {
    if (thread) thread->Stop();
  }
  for (std::optional<Thread>& thread : threads_) thread.reset();
  engineMain_.LogSummary();
}

void EngineRun::StartThreads() {
  auto& [corrections, raw, filter, rtk] = threads_;
  corrections.emplace("engine rtcm", std::bind_front(&EngineRun::Rtcm3DecThreadProc, this));
  raw.emplace("engine raw", std::bind_front(&EngineRun::RawDecodeThreadProc, this));
  filter.emplace("engine filter", std::bind_front(&EngineRun::KfpThreadProc, this));
  rtk.emplace("engine rtk", std::bind_front(&EngineRun::EngineThreadProc, this));
}

void EngineRun::Rtcm3DecThreadProc(const std::stop_token& stop) {
  links_.log.EngineLogRtcm("Begin RTCM3DecProc Thread\n");
  while (links_.correctionRing.WaitForData(stop)) StepCorrectionDecoder();
  links_.log.EngineLogRtcm("End RTCM3DecProc Thread\n");
}

void EngineRun::RawDecodeThreadProc(const std::stop_token& stop) {
  while (links_.roverRing.WaitForData(stop)) StepRawDecoder();
}

void EngineRun::KfpThreadProc(const std::stop_token& stop) {
  while (links_.source.WaitForWork(EpochReader::Filter, stop)) StepFilter();
}

void EngineRun::EngineThreadProc(const std::stop_token& stop) {
  while (links_.source.WaitForWork(EpochReader::Main, stop)) engineMain_.Step();
}

/// In this order each stage has what it needs of the same epoch: the correction decoder the rover's time and
/// ephemerides, the filter the corrections, and the RTK loop the filter's week and elevations.
void EngineRun::RunUntilIdle() {
  while (StepRawDecoder() || StepCorrectionDecoder() || StepFilter() || engineMain_.Step()) {
  }
}

bool EngineRun::StepFilter() {
  const std::optional<KfpEpochResult> result = filter_.Step(links_.shared);
  if (result) output_.OutputKfpSolution(*result);
  return result.has_value();
}

}  // namespace plotvista::engine
