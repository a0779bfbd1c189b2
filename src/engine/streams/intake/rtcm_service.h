#pragma once

#include "engine/corrections/message_store.h"
#include "engine/source/raw_data_source.h"
#include "engine/streams/intake/base_sbas.h"
#include "engine/streams/intake/epoch_assembler.h"
#include "engine/streams/intake/station_tracker.h"

namespace plotvista::engine {

/// Takes decoded messages of either standard from the store, and gives the data source what they amount to: DGPS
/// corrections, the station's coordinate, base epochs as observed minus computed, and area corrections.
class RTCMsrv {
 public:
  /// `sbasMonitor` may be null.
  RTCMsrv(RTCM30MessageStore& store, RawDataSource& source, const EngineConfiguration& configuration,
          BaseSbasMonitor* sbasMonitor, EngineLog log);

  /// Types 1 and 9 and the station's coordinate, which need not wait for the end of their epoch.
  void HandOverSingleMessages();
  /// All else, after the above, once the store holds a whole epoch.
  void Step();

 private:
  void ProcessEpoch(GpsTime cameAt);
  bool CheckEpoch(AssembledEpoch& assembled, GpsTime time, GpsTime now);
  void UpdateType59(GpsTime roverTime);

  RTCM30MessageStore& store_;
  RawDataSource& source_;
  BaseSbasMonitor* sbasMonitor_;
  EngineLog log_;
  StationTracker station_;
  EpochAssembler assembler_;
  /// The rover's time when the first message of the epoch came. One of RTCM 2.3 tells no hour, and ends only when the
  /// next begins, maybe hours later.
  GpsTime epochCameAt_;
};

}  // namespace plotvista::engine
