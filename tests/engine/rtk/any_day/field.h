#pragma once

#include <optional>
#include <vector>

#include "tests/engine/rtk/any_day/day.h"
#include "tests/support/transmitter/transmitter.h"
#include "tools/sky/simulated_sky.h"

// What a day's script makes of the rover and its base stations. Times are seconds after the day's start.

namespace plotvista::test {

/// A base station from when it is switched on until it is switched off or replaced.
struct BaseSession {
  int from = 0;
  int until = 0;
  sky::Station station;
  Transmitter transmitter;
};

struct BaseMessage {
  Bytes bytes;
  std::optional<sky::Ecef> claimError;  ///< With the base's position: by how much that is wrong.
  bool damaged = false;
};

class Field {
 public:
  explicit Field(const Day& day);

  sky::Instant TimeAt(double seconds) const { return sky.start + sky::Millis(std::lround(1000 * seconds)); }
  double SecondsAt(sky::Instant time) const { return sky::InSeconds(time - sky.start); }
  sky::Ecef RoverAt(double seconds) const { return rover.track(seconds); }
  /// By how much the base's coordinates are wrong.
  sky::Ecef ClaimError(double seconds) const;
  /// The event of this kind that goes on.
  const Event* During(Action action, double seconds) const;

  /// What the base that is on sends at a whole second; no bytes between its epochs.
  BaseMessage Send(int second);

  /// What the satellites broadcast.
  const sky::Navigation& NavigationAt(double seconds) const;
  sky::Epoch ObserveRover(double seconds) const;
  /// The satellites of a rover epoch that are healthy.
  int CountUsable(const sky::Epoch& epoch) const;

  sky::SimulatedSky sky;
  sky::Station rover;

 private:
  void MoveRover();
  void LoseSignals();
  void PlaceBases();
  void ChangeEphemerides();
  /// The satellites that an event takes.
  std::vector<int> Chosen(const Event& event) const;
  sky::Enu Direction(const Event& event) const;

  const Day& day_;
  const sky::Horizon horizon_{sky::PlaceAt(48, 11, 500)};
  std::vector<std::pair<int, sky::Navigation>> navigations_;  // each from a second on
  std::vector<BaseSession> bases_;
  std::vector<sky::Span> baseOutages_;
};

}  // namespace plotvista::test
