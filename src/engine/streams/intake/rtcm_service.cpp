#include "engine/streams/intake/rtcm_service.h"

#include "engine/streams/intake/epoch_reduction.h"
#include "engine/streams/intake/take_message.h"
#include "engine/streams/intake/z_count.h"

namespace plotvista::engine {

RTCMsrv::RTCMsrv(RTCM30MessageStore& store, RawDataSource& source, const ExtraParameters& extra,
                 BaseSbasMonitor* sbasMonitor, EngineLog log)
    : store_(store), source_(source), sbasMonitor_(sbasMonitor), log_(log), station_(log), assembler_(extra, log) {}

void RTCMsrv::HandOverSingleMessages() {
  const GpsTime roverTime = source_.GetLastRoverTime();
  if (const auto full = Take23<Rtcm23Corrections>(store_, rtcm2::kCorrections)) {
    source_.AddType1(*full, ResolveHour(roverTime, full->header.zCount));
  }
  if (const auto partial = Take23<Rtcm23Corrections>(store_, rtcm2::kPartialCorrections)) {
    source_.AddType9(*partial, ResolveHour(roverTime, partial->header.zCount));
  }
  if (station_.UpdateBaseCoordinate(store_)) {
    source_.AddBaseCoord(station_.Coordinate()->position, station_.Coordinate()->stationId);
  }
}

void RTCMsrv::Step() {
  const GpsTime roverTime = source_.GetLastRoverTime();
  station_.UpdateAntenna(store_);
  const int stationId = station_.Coordinate().value_or(BaseCoordinate{}).stationId;
  if (auto assembled = assembler_.AssembleEpoch(store_, roverTime, stationId)) ProcessEpoch(*assembled, roverTime);
  UpdateType59(roverTime);
}

void RTCMsrv::ProcessEpoch(AssembledEpoch& assembled, GpsTime roverTime) {
  BaseEpoch& epoch = assembled.epoch;
  if (sbasMonitor_) ReportBaseSbas(epoch, *sbasMonitor_, log_);

  const GpsTime time = ResolveWeek(roverTime, ToSeconds(epoch.time));
  if (const std::optional<BaseCoordinate>& coordinate = station_.Coordinate()) {
    const EpochReduction reduction(source_.Ephemerides(), coordinate->position, time, log_);
    if (assembled.values == BaseValues::RangesWithinMillisecond) reduction.RestoreMilliseconds(epoch);
    if (assembled.values != BaseValues::Residuals) reduction.SubtractRanges(epoch);
    reduction.ApplyAntennaCalibration(epoch, station_.Antenna());
  } else if (assembled.values != BaseValues::Residuals) {
    log_.PrintRtcm("Not valid position\n");
    return;
  }
  source_.AddBaseData(epoch, assembled.stationId);
  source_.AddType1a(buildType1aRecord(epoch, time, assembled.stationId));
}

void RTCMsrv::UpdateType59(GpsTime roverTime) {
  const auto area = Take23<Rtcm23AreaCorrections>(store_, rtcm2::kProprietary, log_);
  if (!area) return;
  const double hourStart = StartOfHour(roverTime.seconds);
  const double seconds = hourStart + area->header.zCount;
  log_.PrintRtcm("\nI update RTCMType59\n------------------------\nGetRoughTime %d , %f ", roverTime.week,
                 roverTime.seconds);
  log_.PrintRtcm("\nbias hours %d \nbase_sec %f \ndelta %d \n------------------------",
                 static_cast<int>(hourStart / kSecondsPerHour), seconds, static_cast<int>(seconds - roverTime.seconds));
  source_.AddType59(*area, ResolveHour(roverTime, area->header.zCount), area->header.stationId);
}

}  // namespace plotvista::engine
