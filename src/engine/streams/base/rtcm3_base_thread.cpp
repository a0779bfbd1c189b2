#include "engine/streams/base/rtcm3_base_thread.h"

#include <algorithm>
#include <utility>

namespace plotvista::engine {

RTCM3BaseThread::RTCM3BaseThread(RTCM3Maintain& maintain, RawDataSource& source, Rtcm3Callback output, EngineLog log)
    : maintain_(maintain),
      source_(source),
      output_(std::move(output)),
      log_(log),
      preproc_(source.Ephemerides(), log),
      diffGen_(maintain.GetSettings(), log) {
  log_.EngineLogRtcm("\nRTCM3BaseThread started\n");
  // What still waits was measured before the start, perhaps on the way to this mark.
  while (source_.TakeBaseStationEpoch(taken_)) {
  }
}

RTCM3BaseThread::~RTCM3BaseThread() { log_.EngineLogRtcm("\nRTCM3Ccontrol terminate\n"); }

bool RTCM3BaseThread::Step() {
  if (const auto settings = maintain_.GetChangedSettings()) diffGen_.Apply(*settings);
  if (!source_.TakeBaseStationEpoch(taken_)) return false;

  const GppEpoch epoch = preproc_.Preproc(taken_);
  log_.EngineLogRtcm("\nDiffgen Update start\n");
  const ByteSpan frames = diffGen_.Update(epoch);
  log_.EngineLogRtcm("\nDiffgen Update end\n");
  Send(frames);
  return true;
}

void RTCM3BaseThread::Send(ByteSpan frames) const {
  constexpr std::size_t kMaxBlockSize = 1023;
  while (!frames.empty()) {
    const ByteSpan block = frames.first(std::min(frames.size(), kMaxBlockSize));
    log_.EngineLogRtcm("\nData is %zu", block.size());
    log_.EngineLogBytes(LogChannel::BaseOutput, block);
    if (output_) output_(block);
    frames = frames.subspan(block.size());
  }
}

}  // namespace plotvista::engine
