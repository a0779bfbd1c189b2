#include "engine/streams/intake/station_tracker.h"

#include <utility>

#include "engine/streams/intake/take_message.h"

namespace plotvista::engine {

bool StationTracker::UpdateBaseCoordinate(RTCM30MessageStore& store) {
  std::optional<BaseCoordinate> taken;
  for (const int number : {rtcm3::kStation, rtcm3::kStationWithHeight}) {
    if (const auto station = Take30<Rtcm3Station>(store, number)) {
      taken = {antenna_.CorrectToL1Phase(station->position), station->stationId};
    }
  }
  if (const auto phaseCenter = TakeType3(store)) taken = phaseCenter;
  if (const auto point = Take23<Rtcm23ReferencePoint>(store, rtcm2::kReferencePoint, log_)) {
    taken = {antenna_.CorrectToL1Phase(point->position), point->header.stationId};
  }
  if (taken) coordinate_ = taken;
  return taken.has_value();
}

/// Type 3 gives the phase centre to a centimetre, and type 22 the rest.
std::optional<BaseCoordinate> StationTracker::TakeType3(RTCM30MessageStore& store) {
  const auto station = Take23<Rtcm23Station>(store, rtcm2::kStation, log_);
  const auto offsets = Take23<Rtcm23StationOffsets>(store, rtcm2::kStationOffsets, log_);
  if (station) type3_ = station;
  if (offsets) type22_ = offsets;
  if (!type3_) return std::nullopt;

  const bool refined = type22_ && type22_->header.stationId == type3_->header.stationId;
  if (!station && !(offsets && refined)) return std::nullopt;
  return BaseCoordinate{type3_->position + (refined ? type22_->l1Offset : Vector3{}), type3_->header.stationId};
}

void StationTracker::UpdateAntenna(RTCM30MessageStore& store) {
  for (const int number : {rtcm3::kAntenna, rtcm3::kAntennaWithSerial}) {
    if (const auto antenna = Take30<Rtcm3Antenna>(store, number)) newDescriptor_ = antenna->descriptor;
  }
  const auto type23 = Take23<Rtcm23Antenna>(store, rtcm2::kAntenna, log_);
  if (type23 && type23->referencePointFollows) newDescriptor_ = type23->descriptor;

  if (coordinate_ && newDescriptor_) antenna_.SetByName(*std::exchange(newDescriptor_, std::nullopt));
}

}  // namespace plotvista::engine
