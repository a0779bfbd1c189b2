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

// Ways of a station, in metres.
constexpr double kShortestShown = 5;  ///< Less is lost in the noise of the codes.
constexpr double kToAnotherStation = 2 * kWgs84SemiMajorAxis;
constexpr double kEndless = 2 * kToAnotherStation;

/// Between two epochs of a station that stands still, the reduced codes change by what its clock does, and each by a
/// metre or two of noise and atmosphere. An antenna that was carried changes each by another part of its way.
bool ShowsMove(const BaseEpoch& before, const BaseEpoch& after) {
  Changes changes;
  for (const SvIndex sv : before.sets.code.l1& after.sets.code.l1) {
    changes.push_back(after.satellites[sv].signal.l1.code - before.satellites[sv].signal.l1.code);
  }
  const double clock = Median(changes);
  // Ranges that were sent without their milliseconds may have them restored differently.
  for (double& change : changes) change = std::abs(std::remainder(change - clock, kMetresPerMillisecond));
  return Median(changes) > kShortestShown;
}

/// While carriers are held, the reduced ones change by what the station's clock does, and each by what the atmosphere
/// and the satellite's clock do meanwhile. One alone does not show it.
bool ShowsLossOfAll(const BaseEpoch& before, const BaseEpoch& after) {
  constexpr double kNoise = 0.5;   // cycles
  constexpr double kDrift = 1e-4;  // cycles per millisecond: 2 cm/s
  int held = 0;
  Changes changes;
  for (const SvIndex sv : before.sets.carrier.l1& after.sets.carrier.l1) {
    const BaseSatellite& was = before.satellites[sv];
    const BaseSatellite& is = after.satellites[sv];
    if (is.signal.l1.slipped) continue;
    ++held;
    if (is.issue == was.issue) changes.push_back(is.signal.l1.carrier - was.signal.l1.carrier);
  }
  if (held < 2) return true;
  const double clock = Median(changes);
  for (double& change : changes) change = std::abs(change - clock);
  return Median(changes) > kNoise + kDrift * std::abs(DifferenceMs(after.time, before.time));
}

/// A phase centre is at most so far above its antenna's reference point, and hardly beside it.
bool IsBelow(const Vector3& referencePoint, const Vector3& phaseCenter) {
  constexpr double kHighest = 0.2, kFarthestBeside = 0.03;  // metres
  const Vector3 way = phaseCenter - referencePoint;
  const double up = Vec3Dot(way, referencePoint) / Norm(referencePoint);
  return up > -kFarthestBeside && up < kHighest && SquaredNorm(way) - Square(up) < Square(kFarthestBeside);
}

}  // namespace

const StationTracker::Doubt StationTracker::kStartedAgain{.wayToEnd = 0, .longest = 30, .forgets = false};
const StationTracker::Doubt StationTracker::kCarried{.wayToEnd = kShortestShown, .longest = 10, .forgets = true};
const StationTracker::Doubt StationTracker::kSeveralSend{.wayToEnd = kEndless, .longest = 10, .forgets = true};

CoordinateUpdate StationTracker::UpdateBaseCoordinate(RTCM30MessageStore& store, GpsTime now) {
  ForgetAfterSilence(now);
  CoordinateUpdate update = CoordinateUpdate::None;
  const auto take = [&](const BaseCoordinate& coordinate, AntennaPoint point) {
    update = std::max(update, SetCoordinate(coordinate, point));
    coordinateToldAt_ = now;
    // The rover's time stands still while its receiver is silent.
    if (now.Later(lastHeard_)) lastHeard_ = now;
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
  return coordinate_ ? update : CoordinateUpdate::None;
}

void StationTracker::HearAt(GpsTime time) {
  ForgetAfterSilence(time);
  lastHeard_ = time;
}

void StationTracker::ForgetAfterSilence(GpsTime now) {
  if (lastHeard_.IsValid() && now - lastHeard_ > longestSilence_) ForgetCoordinate();
}

void StationTracker::BeginDoubt(const Doubt& doubt, GpsTime now) {
  doubt_ = &doubt;
  doubtSince_ = now;
}

bool StationTracker::TrustRanges(const BaseEpoch& received, GpsTime now) {
  // One station measures once at a time.
  if (lastReceived_ && lastReceived_->time == received.time && ShowsMove(*lastReceived_, received)) {
    BeginDoubt(kSeveralSend, now);
  }
  lastReceived_ = received;
  if (!doubt_) return true;
  const bool forgets = doubt_->forgets;
  if (std::abs(now - doubtSince_) > doubt_->longest) {
    doubt_ = nullptr;
    if (forgets) ForgetCoordinate();
  }
  // Those of a station that has started again may show that it does so once more.
  return !forgets;
}

Vector3 StationTracker::LastPosition() const {
  return lastReduced_ ? lastReduced_->stationPosition : coordinate_.value_or(BaseCoordinate{}).position;
}

bool StationTracker::NoticeRestart(const BaseEpoch& epoch, GpsTime now) {
  constexpr int kTogether = 5;          // Seconds between the position and the ranges of one epoch.
  constexpr int kShortestStart = 5000;  // Milliseconds without ranges.
  if (!lastReduced_ || epoch.sets.carrier.l1.Empty() || !ShowsLossOfAll(*lastReduced_, epoch)) return false;
  const bool wasOff = DifferenceMs(epoch.time, lastReduced_->time) > kShortestStart;
  if (wasOff && now - coordinateToldAt_ > kTogether) BeginDoubt(kStartedAgain, now);
  return true;
}

bool StationTracker::ConfirmCoordinate(const BaseEpoch& epoch, GpsTime now) {
  if (lastReduced_ && lastReduced_->stationPosition == epoch.stationPosition && ShowsMove(*lastReduced_, epoch)) {
    BeginDoubt(kCarried, now);
  }
  // Damaged messages may leave an epoch without carriers, which does not show whether they go on.
  if (!lastReduced_ || lastReduced_->sets.carrier.l1.Empty() || epoch.sets.carrier.l1.Any()) lastReduced_ = epoch;
  if (doubt_) return false;
  if (announcedAntenna_ && announcedAntenna_->stationId == coordinate_->stationId) announcedAntenna_.reset();
  return true;
}

void StationTracker::ForgetCoordinate() {
  // The station may come back.
  if (coordinate_ && antenna_.IsSet() && !announcedAntenna_) announcedAntenna_ = {coordinate_->stationId, antenna_};
  coordinate_.reset();
  lastReduced_.reset();
  type3_.reset();
  type22_.reset();
}

CoordinateUpdate StationTracker::SetCoordinate(BaseCoordinate coordinate, AntennaPoint point) {
  if (!IsNearEarth(coordinate.position)) {
    ForgetCoordinate();
    return CoordinateUpdate::None;
  }
  const bool sameId = coordinate_ && coordinate_->stationId == coordinate.stationId;
  const double way = sameId ? Distance(coordinate_->position, coordinate.position) : kToAnotherStation;
  if (doubt_ && way >= doubt_->wayToEnd) doubt_ = nullptr;

  const bool sameStation = way <= kLongestBaseCorrection;
  if (!sameStation) {
    lastReduced_.reset();
    const bool announced = announcedAntenna_ && announcedAntenna_->stationId == coordinate.stationId;
    antenna_ = announced ? announcedAntenna_->calibration : AntennaCalibration(log_);
  }
  const bool knowsPhaseCenter = sameStation && !referencePoint_ && !antenna_.IsSet();
  if (point == AntennaPoint::ReferencePoint && knowsPhaseCenter &&
      IsBelow(coordinate.position, coordinate_->position)) {
    return CoordinateUpdate::Told;
  }
  referencePoint_.reset();
  if (point == AntennaPoint::ReferencePoint) {
    referencePoint_ = coordinate.position;
    coordinate.position = antenna_.CorrectToL1Phase(coordinate.position);
  }
  coordinate_ = coordinate;
  return sameId && !sameStation ? CoordinateUpdate::Replaced : CoordinateUpdate::Told;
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
  const auto announce = [this](int stationId, std::string_view name) {
    AntennaCalibration calibration(log_);
    if (calibration.SetByName(name)) announcedAntenna_ = {stationId, calibration};
  };
  for (const int number : {rtcm3::kAntenna, rtcm3::kAntennaWithSerial}) {
    if (const auto antenna = Take30<Rtcm3Antenna>(store, number)) announce(antenna->stationId, antenna->descriptor);
  }
  const auto type23 = Take23<Rtcm23Antenna>(store, rtcm2::kAntenna, log_);
  if (type23 && type23->referencePointFollows) announce(type23->header.stationId, type23->descriptor);

  if (!coordinate_ || !announcedAntenna_ || announcedAntenna_->stationId != coordinate_->stationId) return false;
  antenna_ = announcedAntenna_->calibration;
  if (!referencePoint_) return false;
  const Vector3 position = antenna_.CorrectToL1Phase(*referencePoint_);
  return std::exchange(coordinate_->position, position) != position;
}

}  // namespace plotvista::engine
