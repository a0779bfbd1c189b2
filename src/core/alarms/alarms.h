#pragma once

#include <string_view>

#include "core/alarms/alarm_list.h"

// One function for each condition that the user must hear of. Raising an alarm that is active, or clearing one that is
// not, does nothing. Any thread may call these.

namespace plotvista {

/// Why no more data can be stored. Only the first is mended by deleting files.
enum class StorageFailure { OutOfSpace, WriteError };

/// Once for each waypoint on the way to a target; it stays until there is another target.
void UpdateArrivalAlarm(int slot);
void UpdateXteAlarm(bool raise);
void UpdatePdopAlarm(bool raise);
void UpdatePoorCoverageAlarm(bool raise);
void UpdatePowerLostAlarm(bool raise);
void UpdateLowBatteryAlarm(bool raise);
void UpdateNoAntennaAlarm(bool raise);
void UpdateAntennaShortAlarm(bool raise);
void UpdateTooFewSatellitesAlarm(bool raise);
void UpdateLossOfLockAlarm(bool raise);
void UpdateRecordingMemoryLowAlarm(bool raise);
void UpdateRecordingStoppedAlarm(bool raise, StorageFailure cause = StorageFailure::OutOfSpace);
void UpdateLoggingMemoryLowAlarm(bool raise);
void UpdateLoggingMemoryFullAlarm(bool raise, StorageFailure cause = StorageFailure::OutOfSpace);
void UpdateFileTransferAlarm(bool raise, std::string_view fileName = {});
/// Also for a card that is write-protected, or that refuses what is written. Shown again each time.
void RaiseNoSdCardAlarm();
/// The same for one that lacks room for what must be on it together.
void RaiseFullCardAlarm();
/// When that has ended what was under way. Shown again each time.
void RaiseSleptAlarm();
/// When a base station has stopped because it was carried off. Shown again each time.
void RaiseCarriedBaseAlarm();

}  // namespace plotvista
