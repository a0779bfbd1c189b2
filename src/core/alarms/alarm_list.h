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
  AlarmArrival = 1,
  AlarmCrossTrack = 2,
  AlarmPoorCoverage = 6,
  AlarmLowBattery = 8,
  AlarmPowerLost = 9,
  AlarmNoAntenna = 10,
  AlarmAntennaShort = 11,
  AlarmLossOfLock = 12,
  AlarmRecordingMemoryLow = 13,
  AlarmRecordingStopped = 14,
  AlarmFileTransfer = 15,
  AlarmShutdown = 16,  ///< Shown directly, never in the list
  AlarmPdop = 18,
  AlarmLoggingMemoryFull = 19,
  AlarmLoggingMemoryLow = 20,
  AlarmTooFewSatellites = 21,
  AlarmNoSdCard = 22,
  AlarmStopped = 23,
};

struct AlarmRecord {
  AlarmType type = AlarmType::AlarmArrival;
  BoundedText<15> title;
  BoundedText<63> text;
  int reference = -1;  ///< The waypoint slot of an arrival
  LatLon place;        ///< Where that waypoint was
  bool left = false;   ///< The unit has been away from there since
  WeekTime time;       ///< GPS time when raised
  bool heard = false;  ///< The user has been called to its notice
};

inline constexpr std::size_t kMaxActiveAlarms = 10;

/// A record with the present time.
AlarmRecord MakeAlarm(AlarmType type, std::string_view title, std::string_view text, int reference = -1);

/// Makes the alarm active and queues its notice, in place of one that still waits; false when it is active already. In
/// a full list it takes the place of the oldest arrival, or else of the oldest alarm. Slots are used again, so an
/// arrival at another place in the same slot is a new one, and replaces the earlier; so does one at a place that the
/// unit had left.
bool AddActiveAlarm(const AlarmRecord& alarm);
/// Removes every active alarm of the type, with its notice. The next one of the type is then heard again.
void RemoveAlarm(AlarmType type);
/// The arrival at that waypoint stays active, and the next one is heard again.
void NoteDeparture(int slot);
bool IsAlarmActive(AlarmType type, int reference = -1);
/// Oldest first.
std::vector<AlarmRecord> GetActiveAlarms();

/// Whether it tells that a recording, or the like, has ended. The user hears of that before anything else.
bool IsUrgent(const AlarmRecord& alarm);
void PostAlarmNotice(const AlarmRecord& alarm);
/// For a notice that the user has read: the same text, raised again meanwhile, need not be shown as well.
void DropAlarmNotice(const AlarmRecord& alarm);
/// The oldest waiting notice whose alarm is still active, and that is urgent if one is; those of alarms that have gone
/// are dropped.
std::optional<AlarmRecord> TakeAlarmNotice(bool urgentOnly = false);

/// True once for each notice that waits and that the user has to be called to, which a file transfer is not.
bool HearAlarmNotice();

/// The state behind the functions above.
struct AlarmList : Singleton<AlarmList> {
  std::vector<AlarmRecord> activeAlarmList;
  std::deque<AlarmRecord> pendingAlarmList;
};

}  // namespace plotvista
