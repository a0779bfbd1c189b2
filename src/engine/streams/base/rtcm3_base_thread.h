#pragma once

#include <functional>

#include "engine/source/raw_data_source.h"
#include "engine/streams/base/diff_gen.h"
#include "engine/streams/base/gpp_preproc.h"
#include "engine/streams/base/rtcm3_maintain.h"

namespace plotvista::engine {

/// Sends a block of at most 1023 bytes to the rovers.
using Rtcm3Callback = std::function<void(ByteSpan bytes)>;

/// One run of the unit as a base station: its own epochs in, RTCM 3 out. It starts with the stored settings.
///
/// It is the state and the loop body of one thread, and never waits or allocates:
/// `while (source.WaitForWork(EpochReader::BaseStation, stop)) base.Step();`
class RTCM3BaseThread {
 public:
  /// `output` is called from `Step`, and may be empty.
  RTCM3BaseThread(RTCM3Maintain& maintain, RawDataSource& source, Rtcm3Callback output, EngineLog log = {});
  RTCM3BaseThread(const RTCM3BaseThread&) = delete;
  RTCM3BaseThread& operator=(const RTCM3BaseThread&) = delete;
  ~RTCM3BaseThread();

  /// Sends what is due for the source's next epoch. False when none waits.
  bool Step();

 private:
  void Send(ByteSpan frames) const;

  RTCM3Maintain& maintain_;
  RawDataSource& source_;
  Rtcm3Callback output_;
  EngineLog log_;
  GppPreproc preproc_;
  DiffGen diffGen_;
  RoverRawEpoch taken_;
};

}  // namespace plotvista::engine
