#pragma once

#include "engine/corrections/rtcm2/decoder.h"
#include "engine/corrections/rtcm3/decoder.h"
#include "engine/source/input/engine_input_ring.h"
#include "engine/streams/intake/rtcm_service.h"

namespace plotvista::engine {

enum class CorrectionFormat { None, Rtcm23, Rtcm30 };

/// The correction decoder: bytes in, corrections and base epochs into the data source. It finds out by itself whether
/// a stream is RTCM 3 or RTCM 2.3, also when that changes; RTCM 2.3 is tried after 2047 bytes without an RTCM 3 frame.
///
/// One thread uses it, for one run of the engine, and it never waits or allocates:
/// `while (ring.WaitForData(stop)) decoder.Step(ring);`
class RTCM3DecProc {
 public:
  /// `sbasMonitor` may be null.
  RTCM3DecProc(RawDataSource& source, const EngineConfiguration& configuration, BaseSbasMonitor* sbasMonitor,
               EngineLog log = {});
  RTCM3DecProc(const RTCM3DecProc&) = delete;
  RTCM3DecProc& operator=(const RTCM3DecProc&) = delete;
  ~RTCM3DecProc();

  /// The next piece of the stream, of any size. All that it completes is handed over before the call returns.
  void Push(ByteSpan bytes);
  /// Decodes one block of the ring's bytes. False when there were none.
  bool Step(EngineInputRing& ring);

  /// `None` while it searches.
  CorrectionFormat Format() const { return recognised_ ? standard_ : CorrectionFormat::None; }

 private:
  /// False when the stream has run dry.
  bool RunPass();
  DecodeStatus SearchHeader();
  DecodeStatus DecodeEpoch();
  bool IsRtcm30() const { return standard_ == CorrectionFormat::Rtcm30; }
  const char* StandardName() const { return IsRtcm30() ? "RTCM 3.0" : "RTCM 2.3"; }

  EngineLog log_;
  RTCMBitStream stream_;
  RTCM30Decoder rtcm30_{stream_};
  RTCM23Decoder rtcm23_{stream_, log_};
  RTCM30MessageStore store_;
  RTCMsrv service_;
  CorrectionFormat standard_ = CorrectionFormat::Rtcm30;  ///< That is being searched for or decoded.
  bool recognised_ = false;
};

}  // namespace plotvista::engine
