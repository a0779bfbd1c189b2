#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

// A day in the field as a script of one line, which a person can read, shorten and play again:
//
//     seed=7 period=5 delay=2 | 120 walk 1.4 30 | 160 blackout 0 10 | 300 known-point 0 60
//
// First come the settings that are not usual, then the events, each with its second, its name, its size and how many
// seconds it takes.

namespace plotvista::test {

inline constexpr double kBarLength = 0.2;  ///< metres from the base to a rover on its bar

enum class Action {
  Walk,             ///< at m/s
  Creep,            ///< at m/s
  Drive,            ///< at m/s
  Climb,            ///< at m/s upwards, or down
  RaisePole,        ///< by metres
  TiltPole,         ///< the antenna is metres off to one side
  Blackout,         ///< the rover loses all signals
  Shade,            ///< the rover loses this many satellites
  Slip,             ///< one satellite's carrier slips by whole cycles, and the receiver does not notice
  BaseShade,        ///< the base loses this many satellites
  ReceiverRestart,  ///< the rover's receiver is off
  RadioGone,        ///< no corrections arrive
  RadioLate,        ///< they arrive later by seconds
  RadioThin,        ///< this share of them is lost
  RadioNoisy,       ///< this share of them has a wrong bit
  BaseRestart,      ///< the base is off, and comes back where it was
  BaseCorrected,    ///< until now the base had taken itself to be this many metres off
  BaseCarried,      ///< the base is off, and comes back this many metres away
  BaseMoved,        ///< the same, but soon and close by
  BaseReplaced,     ///< the same, and from then on it sends RTCM 3
  OtherBase,        ///< from now on another station sends, this many metres from the first
  Unhealthy,        ///< so many satellites say that they are
  Manoeuvre,        ///< an unhealthy satellite leaves its orbit, at m/s
  NewEphemeris,     ///< so many satellites
  OnTheFly,         ///< The ways to initialise RTK, given up after so many seconds without a fix.
  Static,
  KnownPoint,
  Bar,  ///< on that of the base, where the day must begin
};

struct Event {
  int at = 0;  ///< seconds after the start
  Action action{};
  double size = 0;
  int seconds = 0;

  int End() const { return at + seconds; }
};

struct Day {
  int seed = 1;            ///< of the noise, and of the directions in which people go
  double hour = 0;         ///< of the start, after a Saturday noon
  double rate = 1;         ///< rover epochs a second
  double distance = 1000;  ///< metres between base and rover at the start
  double rise = 0;         ///< metres from base to rover
  double code = 0.3;       ///< metres of multipath on the codes at the zenith; twice as much near the horizon
  double phase = 0.002;    ///< the same on the carriers
  double pace = 5;         ///< of the multipath
  double drift = 0.01;     ///< of the clocks, microseconds a second; each steps back when it is half a millisecond off
  double rtcm = 3;         ///< or 2, for version 2.3
  double period = 1;       ///< seconds between the base's epochs
  double delay = 0;        ///< seconds that corrections take
  double position = 1;     ///< the base's position comes every so many seconds, whenever it was switched on
  double antenna = 0;      ///< its antenna's name too; 0 for never
  double last = 0;         ///< 1: they follow the observations
  std::vector<Event> events;

  /// Seconds.
  int Length() const;
};

bool IsMotion(Action action);
bool IsInitialisation(Action action);

Day DrawDay(int seed);

std::string ToScript(const Day& day);
/// Nothing when it is not a script.
std::optional<Day> ParseDay(std::string_view script);

/// The day's settings, each of which has a usual value in `Day`.
std::vector<double Day::*> DaySettings();

}  // namespace plotvista::test
