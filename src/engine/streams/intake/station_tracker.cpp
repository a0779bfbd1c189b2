#include "engine/streams/intake/station_tracker.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/orbits/geodesy/coordinates.h"
#include "engine/streams/intake/take_message.h"

namespace plotvista::engine {
namespace {

using Changes = BoundedVector<double, kMaxEpochSatellites>;

/// 0 for none.
double Median(Changes values) {
  if (values.empty()) return 0;
  double* const middle = values.begin() + values.size() / 2;
  std::nth_element(values.begin(), middle, values.end());
  return *middle;
}

/// Between two epochs of a station that stands still, the reduced codes change by what its clock does, and each by a
/// metre or two of noise and atmosphere. An antenna that was carried changes each by another part of its way.
bool ShowsMove(const BaseEpoch& before, const BaseEpoch& after) {
  constexpr double kLargestDeviation = 5;  // metres
  Changes changes;
  for (const SvIndex sv : before.sets.code.l1& after.sets.code.l1) {
    changes.push_back(after.satellites[sv].signal.l1.code - before.satellites[sv].signal.l1.code);
  }
  const double clock = Median(changes);
  // Ranges that were sent without their milliseconds may have them restored differently.
  for (double& change : changes) change = std::abs(std::remainder(change - clock, kMetresPerMillisecond));
  return Median(changes) > kLargestDeviation;
}

/// While carriers are held, the reduced ones change by what the station's clock does, and each by what the atmosphere
/// and the satellite's clock do meanwhile.
bool ShowsLossOfAll(const BaseEpoch& before, const BaseEpoch& after) {
  constexpr std::size_t kFewest = 4;
  constexpr double kNoise = 0.5;   // cycles
  constexpr double kDrift = 1e-4;  // cycles per millisecond: 2 cm/s
  Changes changes;
  for (const SvIndex sv : before.sets.carrier.l1& after.sets.carrier.l1) {
    const BaseSatellite& was = before.satellites[sv];
    const BaseSatellite& is = after.satellites[sv];
    if (is.issue == was.issue) changes.push_back(is.signal.l1.carrier - was.signal.l1.carrier);
  }
  if (changes.size() < kFewest) return false;
  const double clock = Median(changes);
  for (double& change : changes) change = std::abs(change - clock);
  return Median(changes) > kNoise + kDrift * std::abs(DifferenceMs(after.time, before.time));
}

}  // namespace

bool StationTracker::UpdateBaseCoordinate(RTCM30MessageStore& store, GpsTime now) {
  ForgetAfterSilence(now);
  bool taken = false;
  const auto take = [&](const BaseCoordinate& coordinate, AntennaPoint point) {
    SetCoordinate(coordinate, point);
    taken = true;
  };
  for (const int number : {rtcm3::kStation, rtcm3::kStationWithHeight}) {
    if (const auto station = Take30<Rtcm3Station>(store, number)) {
      take({station->position, station->stationId}, AntennaPoint::ReferencePoint);
    }
  }
  if (const auto station = TakeType3(store)) take(*station, AntennaPoint::PhaseCenter);
  if (const auto station = Take23<Rtcm23ReferencePoint>(store, rtcm2::kReferencePoint)) {
    take({station->position, station->header.stationId}, AntennaPoint::ReferencePoint);
  }
  // The rover's time stands still while its receiver is silent.
  if (taken && now.Later(lastHeard_)) lastHeard_ = now;
  return taken && coordinate_;
}

void StationTracker::HearAt(GpsTime time) {
  ForgetAfterSilence(time);
  lastHeard_ = time;
}

void StationTracker::ForgetAfterSilence(GpsTime now) {
  if (lastHeard_.IsValid() && now - lastHeard_ > longestSilence_) ForgetCoordinate();
}

bool StationTracker::TrustRanges(const BaseEpoch& received, GpsTime time) {
  constexpr int kLongestDoubt = 10;  // seconds
  // One station measures once at a time.
  if (lastReceived_ && lastReceived_->time == received.time && ShowsMove(*lastReceived_, received)) {
    lastDoubt_ = time;
    severalSend_ = true;
  }
  lastReceived_ = received;
  if (!lastDoubt_) return true;
  if (std::abs(time - *lastDoubt_) > kLongestDoubt) {
    lastDoubt_.reset();
    ForgetCoordinate();
  }
  return false;
}

bool StationTracker::HasStartedAgain(const BaseEpoch& epoch) const {
  return lastReduced_ && lastReduced_->stationPosition == epoch.stationPosition && ShowsLossOfAll(*lastReduced_, epoch);
}

bool StationTracker::ConfirmCoordinate(const BaseEpoch& epoch, GpsTime time) {
  const bool moved =
      lastReduced_ && lastReduced_->stationPosition == epoch.stationPosition && ShowsMove(*lastReduced_, epoch);
  lastReduced_ = epoch;
  if (moved) {
    lastDoubt_ = time;
    severalSend_ = false;
  } else {
    antennaIsNew_ = false;
  }
  return !moved;
}

void StationTracker::ForgetCoordinate() {
  coordinate_.reset();
  lastReduced_.reset();
  type3_.reset();
  type22_.reset();
}

void StationTracker::SetCoordinate(BaseCoordinate coordinate, AntennaPoint point) {
  if (!IsNearEarth(coordinate.position)) return ForgetCoordinate();
  const bool sameId = coordinate_ && coordinate_->stationId == coordinate.stationId;
  coordinate.replacesNamesake = sameId && Distance(coordinate_->position, coordinate.position) > kLongestBaseCorrection;
  // A station that was carried elsewhere may say so only after its first observations from there.
  if (coordinate.replacesNamesake && !severalSend_) lastDoubt_.reset();
  const bool toldByNamesake = coordinate.replacesNamesake && !antennaIsNew_;
  if (std::exchange(antennaOwner_, coordinate.stationId) != coordinate.stationId || toldByNamesake) antenna_.Clear();

  // Between a phase centre and the reference point of an unknown antenna the coordinate would go up and down.
  const bool knowsPhaseCenter = sameId && !coordinate.replacesNamesake && !referencePoint_;
  if (point == AntennaPoint::ReferencePoint && knowsPhaseCenter && !antenna_.IsSet()) return;
  referencePoint_.reset();
  if (point == AntennaPoint::ReferencePoint) {
    referencePoint_ = coordinate.position;
    coordinate.position = antenna_.CorrectToL1Phase(coordinate.position);
  }
  coordinate_ = coordinate;
}

/// Type 3 gives the phase centre to a centimetre, and type 22 the rest.
std::optional<BaseCoordinate> StationTracker::TakeType3(RTCM30MessageStore& store) {
  const auto station = Take23<Rtcm23Station>(store, rtcm2::kStation);
  const auto offsets = Take23<Rtcm23StationOffsets>(store, rtcm2::kStationOffsets);
  if (station) type3_ = station;
  if (offsets) type22_ = offsets;
  if (!type3_) return std::nullopt;

  const bool refined = type22_ && type22_->header.stationId == type3_->header.stationId;
  if (!station && !(offsets && refined)) return std::nullopt;
  return BaseCoordinate{type3_->position + (refined ? type22_->l1Offset : Vector3{}), type3_->header.stationId};
}

bool StationTracker::UpdateAntenna(RTCM30MessageStore& store) {
  for (const int number : {rtcm3::kAntenna, rtcm3::kAntennaWithSerial}) {
    if (const auto antenna = Take30<Rtcm3Antenna>(store, number)) {
      newDescriptor_ = {antenna->stationId, antenna->descriptor};
    }
  }
  const auto type23 = Take23<Rtcm23Antenna>(store, rtcm2::kAntenna, log_);
  if (type23 && type23->referencePointFollows) newDescriptor_ = {type23->header.stationId, type23->descriptor};

  if (!coordinate_ || !newDescriptor_ || newDescriptor_->stationId != coordinate_->stationId) return false;
  antennaIsNew_ = antenna_.SetByName(std::exchange(newDescriptor_, std::nullopt)->text);
  if (!antennaIsNew_ || !referencePoint_) return false;
  const Vector3 position = antenna_.CorrectToL1Phase(*referencePoint_);
  return std::exchange(coordinate_->position, position) != position;
}

}  // namespace plotvista::engine
