#pragma once

#include <deque>
#include <optional>
#include <string_view>
#include <vector>

#include "base/bounded_text.h"
#include "base/singleton.h"
#include "core/geodesy/position.h"
#include "platform/time/week_time.h"

// The alarms that are active, and the notices of them that wait to be shown. This is how other threads reach the
// user. Each function takes the global data lock.

namespace plotvista {

enum class AlarmType {
  Arrival = 1,
  CrossTrack = 2,
  PoorCoverage = 6,
  LowBattery = 8,
  PowerLost = 9,
  NoAntenna = 10,
  AntennaShort = 11,
  LossOfLock = 12,
  RecordingMemoryLow = 13,
  RecordingStopped = 14,
  FileTransfer = 15,
  Shutdown = 16,  ///< Shown directly, never in the list
  Pdop = 18,
  LoggingMemoryFull = 19,
  LoggingMemoryLow = 20,
  TooFewSatellites = 21,
  NoSdCard = 22,
};

struct AlarmRecord {
  AlarmType type = AlarmType::Arrival;
  BoundedText<15> title;
  BoundedText<63> text;
  int reference = -1;  ///< The waypoint slot of an arrival
  LatLon place;        ///< Where that waypoint was
  WeekTime time;       ///< GPS time when raised
};

inline constexpr std::size_t kMaxActiveAlarms = 10;

/// A record with the present time.
AlarmRecord MakeAlarm(AlarmType type, std::string_view title, std::string_view text, int reference = -1);

/// Makes the alarm active and queues its notice; false when it is active already. In a full list it takes the place
/// of the oldest arrival, or else of the oldest alarm. Slots are used again, so an arrival at another place in the
/// same slot is a new one, and replaces the earlier.
bool AddActiveAlarm(const AlarmRecord& alarm);
/// Removes every active alarm of the type.
void RemoveAlarms(AlarmType type);
bool IsAlarmActive(AlarmType type, int reference = -1);
/// Oldest first.
std::vector<AlarmRecord> GetActiveAlarms();

void PostAlarmNotice(const AlarmRecord& alarm);
/// The oldest waiting notice whose alarm is still active; those of alarms that have gone are dropped.
std::optional<AlarmRecord> TakeAlarmNotice();

/// The state behind the functions above.
struct AlarmList : Singleton<AlarmList> {
  std::vector<AlarmRecord> active;
  std::deque<AlarmRecord> pending;
};

}  // namespace plotvista
