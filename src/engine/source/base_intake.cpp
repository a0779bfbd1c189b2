#include "engine/corrections/rtcm2/dgps_set.h"
#include "engine/source/raw_data_source.h"

// The correction decoder's side of the data source.

namespace plotvista::engine {
namespace {

/// The log's name for the base queue.
constexpr int kBaseQueueNumber = 0;

}  // namespace

GpsTime RawDataSource::GetLastRoverTime() const {
  const auto lock = Lock();
  const GpsTime newest = roverQueue_.Newest().epoch.time;
  return newest.IsValid() ? newest : referenceTime_;
}

void RawDataSource::AddBaseCoord(const Vector3& position, int stationId) {
  const auto lock = Lock();
  log_.Print("Add baseCoord: %.3f %.3f %.3f Id: %d\n", position.x, position.y, position.z, stationId);
  if (stationId != baseStationId_) {
    baseQueue_.Discard();
    ionoModel_.ClearSvData();
  }
  baseStationId_ = stationId;
  dgps_.SetReference(position, stationId);
  ionoModel_.SetReferenceEcef(position);
  network_.SetMasterStation(stationId, position);
}

void RawDataSource::ForgetBaseStation() {
  const auto lock = Lock();
  baseStationId_ = kNoBaseStation;
  baseQueue_.Discard();
  dgps_.Clear();
}

void RawDataSource::AddBaseData(const BaseEpoch& epoch, int stationId) {
  const auto lock = Lock();
  const int wholeSeconds = static_cast<int>(epoch.time / 1000);
  log_.Print("Add baseData (%d): %d.0  num: %d Id=%d (coord: %d)\n", kBaseQueueNumber, wholeSeconds,
             epoch.satellites.Count(), stationId, baseStationId_);
  if (stationId != baseStationId_) return;
  shared_.baseTime = wholeSeconds;
  if (epoch.satellites.Empty()) return;
  baseQueue_.Push().CopyFrom(epoch);
  queued_.notify_all();
}

void RawDataSource::AddType1(const Rtcm23Corrections& message, GpsTime time) {
  LogCorrections("1", time, message.header.stationId);
  if (IsSoundHeader(message.header)) dgps_.AddType1(ToDgpsSet(message, time));
}

void RawDataSource::AddType9(const Rtcm23Corrections& message, GpsTime time) {
  LogCorrections("9", time, message.header.stationId);
  if (IsSoundHeader(message.header)) dgps_.AddType9(ToDgpsSet(message, time));
}

void RawDataSource::AddType1a(const DgpsCorrectionSet& set) {
  LogCorrections("1a", set.time, set.stationId);
  if (!set.corrections.empty()) dgps_.AddType1a(set);
}

void RawDataSource::AddType59(const Rtcm23AreaCorrections& message, GpsTime time, int stationId) {
  LogCorrections("59", time, stationId);
  const auto lock = Lock();
  baseStationId_ = stationId;
  if (stationId != 0) ionoModel_.LoadCorrections(message, time.seconds);
}

void RawDataSource::LogCorrections(const char* type, GpsTime time, int stationId) const {
  log_.Print("Add type%s message %d %.1f baseId: %d\n", type, time.week, time.seconds, stationId);
}

void RawDataSource::AddNetworkAuxStation(const Rtcm3AuxStation& message) {
  const auto lock = Lock();
  network_.AddAuxStation(message);
}

void RawDataSource::AddNetworkCorrections(const Rtcm3NetworkCorrections& message) {
  const auto lock = Lock();
  network_.AddCorrections(message);
}

}  // namespace plotvista::engine
