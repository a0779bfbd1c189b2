#pragma once

#include "core/geodesy/position.h"

// The ways of starting RTK afresh. Each makes the engine forget its ambiguities, and has succeeded when a solution is
// fixed. Any thread may call these.

namespace plotvista {

/// Metres between the two antennas on the initialiser bar.
inline constexpr double kInitialiserBarLength = 0.2;

/// The rover may move meanwhile.
void InitialiseRtkOnTheFly();

// With these three, the rover must stand still until `EndRtkInitialisation`.

/// Anywhere.
void InitialiseRtkStatic();
/// Over `mark`, at the antenna height of the settings.
void InitialiseRtkAtKnownPoint(const GeodeticPosition& mark);
/// On the bar of the base station.
void InitialiseRtkOnBar();

/// After success: the rover may move off, and keeps what has been fixed.
void EndRtkInitialisation();
/// When there is none. The mark, its height or the bar may have been wrong, so RTK forgets what it made of them.
void GiveUpRtkInitialisation();

}  // namespace plotvista
