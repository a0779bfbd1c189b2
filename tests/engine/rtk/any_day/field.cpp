#include "tests/engine/rtk/any_day/field.h"

#include <algorithm>

#include "tools/sky/seeded_noise.h"

namespace plotvista::test {
namespace {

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
  navigation = sky.Broadcast(sky.start, TimeAt(day.Length()));
  rover.seed = 10 * day.seed;
  rover.noise = {0.2, 0.001, day.code, day.phase};
  rover.positionError = {3, 3, 3};
  MoveRover();
  LoseSignals();
  PlaceBases();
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
  prns.resize(std::min(prns.size(), static_cast<std::size_t>(event.size)));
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
    } else if (event.action == Action::BaseShade) {
      for (const int prn : Chosen(event)) lose(baseOutages_, event, prn);
    }
  }
}

void Field::PlaceBases() {
  sky::Enu place;
  int station = 17;
  int from = -1;  // The first one has been on for long.
  const auto end = [&](int until) {
    sky::Station base{.track = sky::StandAt(horizon_.Offset(place)),
                      .seed = 10 * day_.seed + 1 + std::ssize(bases_),
                      .noise = {0.2, 0.001, 0.3, 0.002}};
    base.faults.outages = baseOutages_;
    bases_.push_back({from, until, base, sky::BaseStationEncoder(horizon_.Offset(place), station)});
  };
  for (const Event& event : day_.events) {
    if (event.action != Action::BaseRestart && event.action != Action::BaseCarried && event.action != Action::OtherBase)
      continue;
    end(event.at);
    from = event.End();
    if (event.action == Action::BaseRestart) continue;
    const sky::Enu direction = Direction(event);
    place = {place.east + event.size * direction.east, place.north + event.size * direction.north,
             place.up + 0.01 * event.size};
    if (event.action == Action::OtherBase) ++station;
  }
  end(day_.Length() + 1);
}

sky::Ecef Field::ClaimError(double seconds) const {
  for (const Event& event : day_.events) {
    if (event.at <= seconds) continue;
    if (event.action == Action::BaseCarried || event.action == Action::OtherBase) break;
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
  constexpr std::size_t kPositionFrame = 25;
  const int period = static_cast<int>(day_.period);
  if (second % period != 0) return {};
  for (BaseSession& base : bases_) {
    if (second < base.from || second >= base.until) continue;
    const sky::Instant time = TimeAt(second);
    // One that was just switched on has held no carrier yet.
    if (second < base.from + period && base.from >= 0)
      base.encoder.Encode({.time = time - std::chrono::seconds(period)}, navigation);

    sky::Epoch epoch = sky.Observe(base.station, time);
    for (sky::Observation& observation : epoch.observations) {
      for (const sky::Span& outage : baseOutages_) {
        const double until = sky::InSeconds(outage.until);
        observation.l1.lossOfLock |= outage.Concerns(observation.prn) && until <= second && until > second - period;
      }
    }
    base.encoder.ClaimPosition(base.station.track(0) + ClaimError(second));
    const Bytes sent = base.encoder.Encode(epoch, navigation);
    if (sent.empty()) return {};
    const auto observations = sent.begin() + kPositionFrame;
    const int number = second / period;
    const bool withPosition = number % static_cast<int>(day_.position) == 0 || second < base.from + period;
    const Bytes position(sent.begin(), withPosition ? observations : sent.begin());
    Bytes all(day_.late != 0 ? Bytes() : position);
    all.insert(all.end(), observations, sent.end());
    if (day_.late != 0) all.insert(all.end(), position.begin(), position.end());
    return {all, withPosition ? std::optional(ClaimError(second)) : std::nullopt};
  }
  return {};
}

}  // namespace plotvista::test
