#include "engine/source/raw_data_source.h"

#include <utility>

// Construction and the consumers' side. rover_intake.cpp and base_intake.cpp hold the two decoders' sides.

namespace plotvista::engine {

RawDataSource::RawDataSource(EngineSharedSettings& shared, EngineLog log, BadCodeHandler onBadCodes)
    : shared_(shared), log_(log), onBadCodes_(std::move(onBadCodes)), dynamics_(log) {}

void RawDataSource::Configure(const EngineConfiguration& configuration) {
  sbas_.SetAllowed(configuration.kfp.allowedSbasSatellites);
  const auto lock = Lock();
  network_.Configure(configuration.extra);
}

bool RawDataSource::HasWork(EpochReader reader) const {
  const auto lock = Lock();
  return roverQueue_.Waiting(reader) > 0 && (reader != EpochReader::Main || baseQueue_.Waiting() > 0);
}

bool RawDataSource::WaitForWork(EpochReader reader, const std::stop_token& stop) const {
  auto lock = Lock();
  queued_.wait(lock, stop,
               [&] { return HasWork(reader) && (reader != EpochReader::Main || FilterHasTakenRtksNext()); });
  return !stop.stop_requested();
}

bool RawDataSource::FilterHasTakenRtksNext() const {
  return roverQueue_.Waiting(EpochReader::Filter) < roverQueue_.Waiting(EpochReader::Main);
}

std::optional<IonoUtcBlock> RawDataSource::GetIonoUtc() const {
  const auto lock = Lock();
  return ionoUtc_.IsEmpty() ? std::nullopt : std::optional(ionoUtc_);
}

DynamicsModel RawDataSource::GetDynamicsIndex(GpsTime time) const {
  const auto lock = Lock();
  for (int age = 0; age < kRoverSlotCount; ++age) {
    if (const RoverRecord& record = roverQueue_.Newest(age); record.epoch.time == time) return record.dynamics;
  }
  log_.Print("\n\nERROR!!!!!!!!!! There is no valid Dyn Index!!!!!!!!\n\n");
  return roverQueue_.FirstSlot().dynamics;
}

DynamicsModel RawDataSource::TakeFastestDynamics() {
  const auto lock = Lock();
  return std::exchange(fastestDynamics_, DynamicsModel::Static);
}

std::optional<RawDataSource::FrontTimes> RawDataSource::Fronts() const {
  if (!HasWork(EpochReader::Main)) return std::nullopt;
  return FrontTimes{roverQueue_.Front()->epoch.time, ResolveWeek(referenceTime_, ToSeconds(baseQueue_.Front()->time))};
}

GpsTime RawDataSource::EarliestFrontTime() {
  const auto lock = Lock();
  if (const auto fronts = Fronts()) earliestFrontTime_ = fronts->RoverIsDue() ? fronts->rover : fronts->base;
  return earliestFrontTime_;
}

bool RawDataSource::CopyRoverFront(RoverRawEpoch& epoch) const {
  const auto lock = Lock();
  const auto fronts = Fronts();
  if (!fronts || !fronts->RoverIsDue()) return false;
  epoch = roverQueue_.Front()->epoch;
  return true;
}

bool RawDataSource::CopyBaseFront(BaseEpoch& epoch) const {
  const auto lock = Lock();
  const auto fronts = Fronts();
  if (!fronts || !fronts->BaseIsDue()) return false;
  epoch.CopyFrom(*baseQueue_.Front());
  return true;
}

void RawDataSource::PopEarliest() {
  const auto lock = Lock();
  const auto fronts = Fronts();
  if (!fronts) return;
  if (fronts->RoverIsDue()) roverQueue_.Advance();
  if (fronts->BaseIsDue()) baseQueue_.Advance();
}

void RawDataSource::DiscardAll() {
  const auto lock = Lock();
  roverQueue_.Discard();
  baseQueue_.Discard();
}

int RawDataSource::BaseStationId() const {
  const auto lock = Lock();
  return baseStationId_;
}

bool RawDataSource::TakeRover(EpochReader reader, RoverRawEpoch& epoch) {
  const auto lock = Lock();
  const RoverRecord* record = roverQueue_.Front(reader);
  if (!record) return false;
  epoch = record->epoch;
  roverQueue_.Advance(reader);
  if (reader == EpochReader::Filter) queued_.notify_all();
  return true;
}

SbasResult RawDataSource::ComputeSbasCorrections(const SbasRequest& request) {
  return sbas_.Compute(request, GetIonoUtc().value_or(IonoUtcBlock{}).klobuchar);
}

void RawDataSource::SetIonoModelEpoch(GpsTime time) {
  const auto lock = Lock();
  ionoModel_.SetEpoch(time.seconds);
}

void RawDataSource::SetIonoModelSvValue(SvIndex sv, double elevation) {
  const auto lock = Lock();
  ionoModel_.SetSvElevation(sv, elevation);
}

void RawDataSource::SetRoverPosition(const Vector3& position) {
  const auto lock = Lock();
  ionoModel_.SetRoverPosition(position);
  network_.SetRoverPosition(position);
}

}  // namespace plotvista::engine
