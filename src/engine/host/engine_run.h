#pragma once

#include <array>
#include <optional>

#include "engine/filter/kfp.h"
#include "engine/host/output/solution_output.h"
#include "engine/host/rtk_loop/engine_main.h"
#include "engine/source/input/engine_input_ring.h"
#include "engine/source/input/raw_message_decoder.h"
#include "engine/streams/intake/rtcm3_dec_proc.h"
#include "platform/threads/thread.h"

namespace plotvista::engine {

/// What the facade lends to a run. All of it outlives the run.
struct EngineLinks {
  EngineInputRing& roverRing;
  EngineInputRing& correctionRing;
  RawDataSource& source;
  EngineSharedSettings& shared;
  BaseSbasMonitor& sbasMonitor;
  const Clock& clock;
  EngineLog log;
};

/// The engine from one start to the next stop: its configuration and its four stages.
///
///     rover ring -------> raw decoder ---------+                +--> position filter --+
///                                              +--> data source |                      +--> solution output
///     correction ring --> correction decoder --+                +--> RTK loop ---------+
///
/// Each stage has a step, which does one piece of work or says that none waits. Either each stage gets a thread, which
/// sleeps between its steps, or the caller runs them all in a fixed order. The object is large: keep it on the heap.
class EngineRun {
 public:
  EngineRun(const EngineLinks& links, EngineConfiguration configuration, SolutionOutput::Deliver deliver);
  /// Waits for the threads, each of which finishes its step. What is still queued is not processed.
  ~EngineRun();

  void StartThreads();
  /// In place of the threads.
  void RunUntilIdle();

 private:
  void Rtcm3DecThreadProc(const std::stop_token& stop);
  void RawDecodeThreadProc(const std::stop_token& stop);
  void KfpThreadProc(const std::stop_token& stop);
  void EngineThreadProc(const std::stop_token& stop);

  bool StepRawDecoder() { return rawDecoder_.Step(links_.roverRing); }
  bool StepCorrectionDecoder() { return correctionDecoder_.Step(links_.correctionRing); }
  bool StepFilter();

  const EngineLinks links_;
  const EngineConfiguration configuration_;
  SolutionOutput output_;
  RawMessageDecoder rawDecoder_;
  RTCM3DecProc correctionDecoder_;
  Kfp filter_;
  EngineMain engineMain_;
  std::array<std::optional<Thread>, 4> threads_;
};

}  // namespace plotvista::engine
