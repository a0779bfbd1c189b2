#include <algorithm>
#include <utility>

#include "engine/orbits/geodesy/coordinates.h"
#include "engine/source/raw_data_source.h"

// The raw decoder's side of the data source.

namespace plotvista::engine {
namespace {

/// The log's name for the rover queue.
constexpr int kRoverQueueNumber = 1;

/// The receiver's SBAS ranges are 44 m shorter than its GPS ranges.
constexpr double kSbasRangeBias = 44 / kSpeedOfLight;

/// No GPS signal reaches the earth faster or slower, in seconds.
constexpr double kShortestTravelTime = 0.04003461427972281;
constexpr double kLongestTravelTime = 0.1100692285594456;

/// RTK gets no epoch later than this, in seconds, unless it is one of the newest few. Its result would be too old to be
/// carried forward.
constexpr double kLongestRtkDelay = 9;
constexpr int kFewestForRtk = 9;

/// The smoothing count stops here, in seconds.
constexpr double kLongestSmoothing = 255;

bool HasBadCode(const RoverSatMeasurement& satellite) {
  const double seconds = satellite.ca.travelTime;
  return satellite.number.IsGps() && seconds != 0 && (seconds < kShortestTravelTime || seconds > kLongestTravelTime);
}

void ComputeSatellite(RoverSatMeasurement& satellite, GpsTime time, const EphemerisContainer& ephemerides) {
  std::optional<SatelliteState> state;
  if (satellite.elevationDegrees >= 0) {
    if (satellite.number.IsSbas() && satellite.ca.travelTime != 0) satellite.ca.travelTime += kSbasRangeBias;
    state = ephemerides.ComputeSatellite(satellite.number, time.Minus(satellite.ca.travelTime));
  }
  satellite.state = state.value_or(SatelliteState{});
  if (state) return;
  for (RawSignal* signal : {&satellite.ca, &satellite.l1p, &satellite.l2p}) {
    signal->travelTime = signal->carrierPhase = 0;
  }
}

}  // namespace

void RawDataSource::AddRawData(const RoverRawEpoch& epoch) {
  auto lock = Lock();
  const GpsTime time = ResolveWeek(referenceTime_, epoch.time.seconds);
  NoteRoverTime(epoch);
  sbas_.SetSbasTime(time);
  if (!PassesWarmUp(static_cast<int>(epoch.satellites.size())) || epoch.satellites.empty()) return;
  const auto badCodes = std::ranges::count_if(PushRover(epoch, time).satellites, HasBadCode);
  lock.unlock();

  queued_.notify_all();
  if (onBadCodes_) onBadCodes_(static_cast<int>(badCodes));
}

void RawDataSource::NoteRoverTime(const RoverRawEpoch& epoch) {
  const double baseSeconds = shared_.baseTime;
  log_.Print("Add rawData (%d): %.1f num: %zu\n", kRoverQueueNumber, epoch.time.seconds, epoch.satellites.size());
  log_.EngineLogDyn("\n%f\t\t%f\t\t%f", lastRoverSeconds_, baseSeconds, lastRoverSeconds_ - baseSeconds);
  lastRoverSeconds_ = epoch.time.seconds;
  shared_.SetRoverTime(epoch.time.seconds);
}

bool RawDataSource::PassesWarmUp(int satelliteCount) {
  if (warmUpCount_ != 0 && satelliteCount >= kFewestForPosition) {
    warmUpCount_ = satelliteCount < warmUpCount_ ? 0 : warmUpCount_ + 1;
  }
  return warmUpCount_ == 0;
}

const RoverRawEpoch& RawDataSource::PushRover(const RoverRawEpoch& measured, GpsTime time) {
  RoverRecord& record = roverQueue_.Push();
  record.epoch = measured;
  record.epoch.time = time;
  for (RoverSatMeasurement& satellite : record.epoch.satellites) {
    MarkUntoldLosses(satellite, time.seconds);
    CountEvents(satellite);
    ComputeSatellite(satellite, time, ephemerides_);
  }
  EstimateDynamics(record);
  fastestDynamics_ = std::max(fastestDynamics_, record.dynamics);
  LimitRtkDelay(time);
  return record.epoch;
}

void RawDataSource::LimitRtkDelay(GpsTime now) {
  while (roverQueue_.Waiting() > kFewestForRtk && now - roverQueue_.Front()->epoch.time >= kLongestRtkDelay) {
    roverQueue_.Advance();
  }
}

/// The epoch that told of a loss may never have arrived: a receiver tracks again before its port is found.
void RawDataSource::MarkUntoldLosses(RoverSatMeasurement& satellite, double seconds) {
  for (const Band band : kBands) {
    RawSignal& signal = band == Band::L1 ? satellite.ca : satellite.l2p;
    if (signal.carrierPhase == 0) continue;
    const int count = signal.smoothingCount;
    const CarrierLock last = std::exchange(locks_[ToSvIndex(satellite.number)][band], {seconds, count});
    const double elapsed = std::min(FoldIntoHalfWeek(seconds - last.seconds), kLongestSmoothing);
    const bool isYounger = count < last.smoothingCount || count + 1 < elapsed;
    if (last.smoothingCount > 0 && isYounger) signal.warnings.SetLossOfLock();
  }
}

void RawDataSource::CountEvents(RoverSatMeasurement& satellite) {
  EventCounts& counts = eventCounts_[ToSvIndex(satellite.number)];
  for (const Band band : kBands) {
    const SignalWarnings warnings = (band == Band::L1 ? satellite.ca : satellite.l2p).warnings;
    if (warnings.LossOfLock()) ++counts.slips[band];
    if (warnings.PossibleSlip()) ++counts.warnings[band];
  }
  satellite.slipCount = counts.slips;
  satellite.warnCount = counts.warnings;
}

/// A rover that stood may have walked off while no epoch tells its motion.
void RawDataSource::EstimateDynamics(RoverRecord& record) {
  const RoverRawEpoch& epoch = record.epoch;
  const bool usable = std::ssize(epoch.satellites) >= kFewestForPosition && IsNearEarth(epoch.position);
  if (const std::optional<Vector3> moved = usable ? dynamics_.Update(epoch) : std::nullopt) {
    log_.Print("RovDyn: %u %.4f %.4f %.4f\n", ToWeekMs(epoch.time.seconds), moved->x, moved->y, moved->z);
    record.dynamics = dynamics_.Model();
  } else {
    if (usable) log_.Print("RovDyn: is not valid.....\n");
    record.dynamics = std::max(dynamics_.Model(), DynamicsEstimator::kInitialModel);
  }
}

void RawDataSource::AddEphemeris(const EphemerisRecord& ephemeris) {
  std::visit([&](const auto& orbit) { ephemerides_.AddEphemeris(ephemeris.satellite, orbit); }, ephemeris.orbit);
  if (const auto* gps = std::get_if<GpsEphemeris>(&ephemeris.orbit)) {
    const auto lock = Lock();
    referenceTime_ = {gps->week, static_cast<double>(gps->timeOfWeek)};
  }
}

void RawDataSource::SetIonoUtc(const IonoUtcBlock& parameters) {
  const auto lock = Lock();
  if (!parameters.IsEmpty()) ionoUtc_ = parameters;
}

void RawDataSource::AddSbasDat(const SbaDatMessage& message) {
  sbas_.Add(message, GetLastRoverTime(), GetIonoUtc().value_or(IonoUtcBlock{}).leapSeconds);
}

}  // namespace plotvista::engine
