#include "engine/streams/intake/rtcm_service.h"

#include <utility>

#include "engine/streams/intake/epoch_reduction.h"
#include "engine/streams/intake/take_message.h"
#include "engine/streams/intake/z_count.h"

namespace plotvista::engine {

RTCMsrv::RTCMsrv(RTCM30MessageStore& store, RawDataSource& source, const EngineConfiguration& configuration,
                 BaseSbasMonitor* sbasMonitor, EngineLog log)
    : store_(store),
      source_(source),
      sbasMonitor_(sbasMonitor),
      log_(log),
      station_(configuration.supp.maxDataHole, log),
      assembler_(configuration.extra, log) {}

void RTCMsrv::HandOverSingleMessages() {
  const GpsTime roverTime = source_.GetLastRoverTime();
  if (!epochCameAt_.IsValid() || !store_.FirstPending23()) epochCameAt_ = roverTime;
  if (const auto full = Take23<Rtcm23Corrections>(store_, rtcm2::kCorrections)) {
    source_.AddType1(*full, ResolveHour(roverTime, full->header.zCount));
  }
  if (const auto partial = Take23<Rtcm23Corrections>(store_, rtcm2::kPartialCorrections)) {
    source_.AddType9(*partial, ResolveHour(roverTime, partial->header.zCount));
  }
  const CoordinateUpdate update = station_.UpdateBaseCoordinate(store_, roverTime);
  if (update == CoordinateUpdate::None) return;
  if (update == CoordinateUpdate::Replaced) source_.ForgetBaseStation();
  source_.AddBaseCoord(station_.Coordinate()->position, station_.Coordinate()->stationId);
}

void RTCMsrv::Step() {
  const GpsTime cameAt = std::exchange(epochCameAt_, {});
  if (station_.UpdateAntenna(store_)) {
    source_.AddBaseCoord(station_.Coordinate()->position, station_.Coordinate()->stationId);
  }
  ProcessEpoch(cameAt);
  UpdateType59(cameAt);
}

void RTCMsrv::ProcessEpoch(GpsTime cameAt) {
  const GpsTime roverTime = source_.GetLastRoverTime();
  const int stationId = station_.Coordinate().value_or(BaseCoordinate{}).stationId;
  std::optional<AssembledEpoch> assembled = assembler_.AssembleEpoch(store_, cameAt, stationId);
  if (!assembled) return;
  if (sbasMonitor_) ReportBaseSbas(assembled->epoch, *sbasMonitor_, log_);

  const GpsTime time = ResolveWeek(roverTime, ToSeconds(assembled->epoch.time));
  station_.HearAt(time);
  if (!CheckEpoch(*assembled, time, roverTime)) return;
  source_.AddBaseData(assembled->epoch, assembled->stationId);
  source_.AddType1a(buildType1aRecord(assembled->epoch, time, assembled->stationId));
}

/// Makes the epoch observed minus computed. False while the station has told no coordinate, or none since its ranges
/// have shown that it was carried elsewhere.
bool RTCMsrv::CheckEpoch(AssembledEpoch& assembled, GpsTime time, GpsTime now) {
  const bool hasRanges = assembled.values != BaseValues::Residuals;
  if (hasRanges && !station_.TrustRanges(assembled.epoch, now)) return false;
  const std::optional<BaseCoordinate>& coordinate = station_.Coordinate();
  if (!coordinate) {
    log_.EngineLogRtcm("Not valid position\n");
    return false;
  }

  assembled.epoch.stationPosition = coordinate->position;
  const EpochReduction reduction(source_.Ephemerides(), coordinate->position, time, log_);
  if (assembled.values == BaseValues::RangesWithinMillisecond) reduction.RestoreMilliseconds(assembled.epoch);
  if (hasRanges) {
    BaseEpoch asBefore = assembled.epoch;
    reduction.SubtractRanges(assembled.epoch);
    if (const Vector3 before = station_.LastPosition(); before == coordinate->position) {
      asBefore = assembled.epoch;
    } else {
      EpochReduction(source_.Ephemerides(), before, time, log_).SubtractRanges(asBefore);
    }
    if (station_.NoticeRestart(asBefore, now)) assembler_.CountLossOfAll(assembled.epoch);
    if (!station_.ConfirmCoordinate(assembled.epoch, now)) return false;
  }
  reduction.ApplyAntennaCalibration(assembled.epoch, station_.Antenna());
  return true;
}

void RTCMsrv::UpdateType59(GpsTime roverTime) {
  const auto area = Take23<Rtcm23AreaCorrections>(store_, rtcm2::kProprietary, log_);
  if (!area) return;
  const double hourStart = StartOfHour(roverTime.seconds);
  const double seconds = hourStart + area->header.zCount;
  log_.EngineLogRtcm("\nI update RTCMType59\n------------------------\nGetRoughTime %d , %f ", roverTime.week,
                     roverTime.seconds);
  log_.EngineLogRtcm("\nbias hours %d \nbase_sec %f \ndelta %d \n------------------------",
                     static_cast<int>(hourStart / kSecondsPerHour), seconds,
                     static_cast<int>(seconds - roverTime.seconds));
  source_.AddType59(*area, ResolveHour(roverTime, area->header.zCount), area->header.stationId);
}

}  // namespace plotvista::engine
