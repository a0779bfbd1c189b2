#include "tests/engine/rtk/any_day/field.h"

#include <algorithm>

#include "tools/sky/seeded_noise.h"

namespace plotvista::test {
namespace {

/// From then on the base is somewhere else.
bool MovesBase(Action action) { return action >= Action::BaseCarried && action <= Action::OtherBase; }

/// Metres covered `time` seconds into a motion that takes `duration` and gains its speed smoothly within `ramp`.
double Covered(double time, double duration, double speed, double ramp) {
  const auto started = [&](double t) { return speed * (t - ramp / kPi * std::sin(kPi * t / ramp)) / 2; };
  if (time <= 0) return 0;
  const double whole = speed * (duration - ramp);
  if (time >= duration) return whole;
  if (time < ramp) return started(time);
  if (time > duration - ramp) return whole - started(duration - time);
  return speed * (time - ramp / 2);
}

/// The way of the antenna during a motion.
sky::Enu Displacement(const Event& event, sky::Enu direction, double seconds) {
  const double time = seconds - event.at;
  const double duration = std::max(1, event.seconds);
  const auto along = [&](double metres) { return sky::Enu{direction.east * metres, direction.north * metres, 0}; };
  const auto travel = [&](double speed, double acceleration) {
    return Covered(time, duration, speed, std::min(duration / 2, std::max(1.0, std::abs(speed) / acceleration)));
  };
  switch (event.action) {
    case Action::Climb: {
      sky::Enu slope = along(travel(1, 1));
      slope.up = travel(event.size, 1);
      return slope;
    }
    case Action::RaisePole: return {0, 0, Covered(time, duration, 2 * event.size / duration, duration / 2)};
    case Action::TiltPole: {
      const double out = Covered(time, duration / 3, 6 * event.size / duration, duration / 6);
      return along(out - Covered(time - duration * 2 / 3, duration / 3, 6 * event.size / duration, duration / 6));
    }
    case Action::Drive: return along(travel(event.size, 3));
    default: return along(travel(event.size, 1));
  }
}

}  // namespace

Field::Field(const Day& day) : day_(day) {
  sky.start = sky::kSaturdayNoon + std::chrono::seconds(std::lround(3600 * day.hour));
  sky.broadcastError = 0.7;
  rover.seed = 10 * day.seed;
  rover.noise = {0.2, 0.001, day.code, day.phase, day.pace};
  rover.positionError = {3, 3, 3};
  rover.clockDrift = 1e-6 * day.drift;
  MoveRover();
  LoseSignals();
  PlaceBases();
  ChangeEphemerides();
}

sky::Enu Field::Direction(const Event& event) const {
  const double azimuth = sky::SeededNoise{day_.seed, event.at, 1}.Within(kPi);
  return {std::sin(azimuth), std::cos(azimuth), 0};
}

std::vector<int> Field::Chosen(const Event& event) const {
  const sky::Epoch epoch = sky.Observe(
      sky::Station{.track = sky::StandAt(horizon_.Offset({})), .elevationMask = ToRadians(10)}, TimeAt(event.at));
  std::vector<int> prns;
  for (const sky::Observation& observation : epoch.observations) prns.push_back(observation.prn);
  std::ranges::sort(prns, {}, [&](int prn) { return sky::SeededNoise{day_.seed, event.at, 2, prn}.Uniform(0, 1); });
  const bool single = event.action == Action::Manoeuvre || event.action == Action::Slip;
  const auto count = static_cast<std::size_t>(single ? 1 : event.size);
  prns.resize(std::min(prns.size(), count));
  return prns;
}

void Field::MoveRover() {
  const double azimuth = sky::SeededNoise{day_.seed, 3}.Within(kPi);
  const sky::Enu start{day_.distance * std::sin(azimuth), day_.distance * std::cos(azimuth), day_.rise};
  std::vector<std::pair<Event, sky::Enu>> motions;
  for (const Event& event : day_.events) {
    if (IsMotion(event.action)) motions.emplace_back(event, Direction(event));
  }
  rover.track = [horizon = horizon_, start, motions](double seconds) {
    sky::Enu place = start;
    for (const auto& [event, direction] : motions) {
      const auto [east, north, up] = Displacement(event, direction, seconds);
      place = {place.east + east, place.north + north, place.up + up};
    }
    return horizon.Offset(place);
  };
}

void Field::LoseSignals() {
  const auto lose = [&](std::vector<sky::Span>& outages, const Event& event, int prn) {
    outages.push_back({prn, std::chrono::seconds(event.at), std::chrono::seconds(event.End())});
  };
  for (const Event& event : day_.events) {
    if (event.action == Action::Blackout || event.action == Action::ReceiverRestart) {
      lose(rover.faults.outages, event, sky::kAllSatellites);
    } else if (event.action == Action::Shade) {
      for (const int prn : Chosen(event)) lose(rover.faults.outages, event, prn);
    } else if (event.action == Action::Slip) {
      for (const int prn : Chosen(event)) {
        rover.faults.slips.push_back({prn, std::chrono::seconds(event.at), event.size});
      }
    } else if (event.action == Action::BaseShade) {
      for (const int prn : Chosen(event)) lose(baseOutages_, event, prn);
    }
  }
}

void Field::PlaceBases() {
  sky::Enu place;
  int station = 17;
  bool rtcm2 = day_.rtcm == 2;
  int from = -1;  // The first one has been on for long.
  const auto end = [&](int until) {
    sky::Station base{.track = sky::StandAt(horizon_.Offset(place)),
                      .seed = 10 * day_.seed + 1 + std::ssize(bases_),
                      .noise = {0.2, 0.001, 0.3, 0.002, day_.pace}};
    base.faults.outages = baseOutages_;
    base.clockDrift = -0.7 * rover.clockDrift;
    const Transmitter::Habits habits{.rtcm2 = rtcm2,
                                     .stationId = station,
                                     .positionEvery = static_cast<int>(day_.position),
                                     .antennaEvery = static_cast<int>(day_.antenna),
                                     .positionLast = day_.last != 0};
    bases_.push_back({from, until, base, Transmitter(habits)});
  };
  for (const Event& event : day_.events) {
    if (event.action != Action::BaseRestart && !MovesBase(event.action)) continue;
    end(event.at);
    from = event.End();
    if (event.action == Action::BaseRestart) continue;
    const sky::Enu direction = Direction(event);
    place = {place.east + event.size * direction.east, place.north + event.size * direction.north,
             place.up + 0.01 * event.size};
    if (event.action == Action::OtherBase) ++station;
    if (event.action == Action::BaseReplaced) rtcm2 = false;
  }
  end(day_.Length() + 1);
}

void Field::ChangeEphemerides() {
  sky::Navigation navigation = sky.Broadcast(sky.start, TimeAt(day_.Length()));
  navigations_.emplace_back(0, navigation);
  for (const Event& event : day_.events) {
    const bool unhealthy = event.action == Action::Unhealthy || event.action == Action::Manoeuvre;
    if (!unhealthy && event.action != Action::NewEphemeris) continue;
    for (const int prn : Chosen(event)) {
      if (event.action == Action::Manoeuvre)
        sky.manoeuvres.push_back({prn, std::chrono::seconds(event.at), event.size});
      for (sky::Ephemeris& ephemeris : navigation.ephemerides) {
        if (ephemeris.prn != prn) continue;
        constexpr int kAnotherIssue = 101;
        ephemeris.iode = ephemeris.iodc = (ephemeris.iode + kAnotherIssue) % 256;
        if (unhealthy) ephemeris.health = 63;
      }
    }
    navigations_.emplace_back(event.at, navigation);
  }
}

const sky::Navigation& Field::NavigationAt(double seconds) const {
  const auto next = std::ranges::upper_bound(navigations_, seconds, {}, &std::pair<int, sky::Navigation>::first);
  return std::prev(next)->second;
}

sky::Epoch Field::ObserveRover(double seconds) const {
  sky::Epoch epoch = sky.Observe(rover, TimeAt(seconds));
  // The receiver is not sure at once which half of the cycle it follows.
  for (auto& [prn, signal, l2] : epoch.observations) {
    for (const sky::Span& outage : rover.faults.outages) {
      sky::SeededNoise random{day_.seed, prn, outage.until.count()};
      const double since = seconds - sky::InSeconds(outage.until);
      if (!outage.Concerns(prn) || since < 0 || since > random.Uniform(1, 8)) continue;
      signal.halfCycleOpen = true;
      if (random.Uniform(0, 1) < 0.5) signal.phase += 0.5;
    }
  }
  return epoch;
}

int Field::CountUsable(const sky::Epoch& epoch) const {
  const sky::Navigation& navigation = NavigationAt(SecondsAt(epoch.time));
  return static_cast<int>(std::ranges::count_if(epoch.observations, [&](const sky::Observation& observation) {
    return navigation.Find(observation.prn, epoch.time)->health == 0;
  }));
}

sky::Ecef Field::ClaimError(double seconds) const {
  for (const Event& event : day_.events) {
    if (event.at <= seconds) continue;
    if (MovesBase(event.action)) break;
    if (event.action != Action::BaseCorrected) continue;
    const sky::Enu direction = Direction(event);
    return horizon_.Offset({event.size * direction.east, event.size * direction.north, 0.3 * event.size}) -
           horizon_.Offset({});
  }
  return {};
}

const Event* Field::During(Action action, double seconds) const {
  for (const Event& event : day_.events) {
    if (event.action == action && seconds >= event.at && seconds < event.End()) return &event;
  }
  return nullptr;
}

BaseMessage Field::Send(int second) {
  const int period = static_cast<int>(day_.period);
  const auto base = std::ranges::find_if(
      bases_, [&](const BaseSession& session) { return second >= session.from && second < session.until; });
  if (second % period != 0 || base == bases_.end()) return {};

  sky::Epoch epoch = sky.Observe(base->station, TimeAt(second));
  if (base->from >= 0 && second < base->from + period) {
    base->transmitter.Start(TimeAt(second - period));
    for (sky::Observation& observation : epoch.observations) observation.l1.lossOfLock = true;
  }
  for (sky::Observation& observation : epoch.observations) {
    // Losses between two of its epochs count too.
    for (const sky::Span& outage : baseOutages_) {
      const double until = sky::InSeconds(outage.until);
      observation.l1.lossOfLock |= outage.Concerns(observation.prn) && until <= second && until > second - period;
    }
  }
  const sky::Ecef error = ClaimError(second);
  Bytes bytes = base->transmitter.Send(second, epoch, NavigationAt(second), base->station.track(0) + error);
  return {std::move(bytes), base->transmitter.SentPosition() ? std::optional(error) : std::nullopt};
}

}  // namespace plotvista::test
