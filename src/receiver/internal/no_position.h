#pragma once

#include "platform/time/week_time.h"

// While the simulator runs it owns the fix, and these leave the fix and its status alone. Any thread may call them.

namespace plotvista {

void ClearPositionAvailable();

/// An epoch without a position, from the receiver or the engine: the last fix, if there is one, stays but is no longer
/// current, and NMEA output says so.
void ReportNoPosition(WeekTime gps);

/// The same without a receiver: no satellite is in view, either.
void ReportNoReceiver();

}  // namespace plotvista
