#include "engine/streams/intake/rtcm3_dec_proc.h"

namespace plotvista::engine {

RTCM3DecProc::RTCM3DecProc(RawDataSource& source, const EngineConfiguration& configuration,
                           BaseSbasMonitor* sbasMonitor, EngineLog log)
    : log_(log), store_(&source), service_(store_, source, configuration, sbasMonitor, log) {
  log_.EngineLogRtcm("In RTCM3DecProc Thread\n");
}

RTCM3DecProc::~RTCM3DecProc() {
  log_.EngineLogRtcm("eER_STREAM %s\n", StandardName());
  log_.EngineLogRtcm("\nRTCM 2.3 dec Terminated");
}

void RTCM3DecProc::Push(ByteSpan bytes) {
  while (!bytes.empty()) {
    bytes = bytes.subspan(stream_.Push(bytes));
    while (RunPass()) {
    }
  }
}

bool RTCM3DecProc::Step(EngineInputRing& ring) {
  EngineInputRing::Block buffer;
  const ByteSpan bytes = ring.ReadBlock(buffer);
  Push(bytes);
  return !bytes.empty();
}

bool RTCM3DecProc::RunPass() {
  const DecodeStatus status = recognised_ ? DecodeEpoch() : SearchHeader();
  if (status == DecodeStatus::NeedInput) {
    // What a station says about itself between two epochs counts from now, not from the next epoch.
    service_.HandOverSingleMessages();
    return false;
  }
  recognised_ = status == DecodeStatus::Done;
  if (!recognised_) standard_ = IsRtcm30() ? CorrectionFormat::Rtcm23 : CorrectionFormat::Rtcm30;
  return true;
}

DecodeStatus RTCM3DecProc::SearchHeader() {
  const DecodeStatus status = IsRtcm30() ? rtcm30_.NextHeader() : rtcm23_.NextHeader();
  if (status == DecodeStatus::Done && IsRtcm30()) log_.EngineLogRtcm("Next Header  OK! RTCM 3.0");
  if (status == DecodeStatus::WrongFormat) {
    log_.EngineLogRtcm("%sNext Header error %s", IsRtcm30() ? "\n" : "", StandardName());
  }
  return status;
}

DecodeStatus RTCM3DecProc::DecodeEpoch() {
  const DecodeStatus status = IsRtcm30() ? rtcm30_.DecodeEpoch(store_) : rtcm23_.DecodeEpoch(store_);
  if (status != DecodeStatus::NeedInput && IsRtcm30()) log_.EngineLogRtcm("\nDec Epoch 3.0 Acomplished");
  if (status == DecodeStatus::WrongFormat) log_.EngineLogRtcm("eER_FORMAT %s\n", StandardName());
  if (status != DecodeStatus::Done) return status;

  if (!IsRtcm30()) log_.EngineLogRtcm("\nRTCM 2.3 decEpoch OK");
  service_.HandOverSingleMessages();
  if (IsRtcm30() || rtcm23_.State() == RTCM23Decoder::EpochState::EndedByNextEpoch) service_.Step();
  return status;
}

}  // namespace plotvista::engine
