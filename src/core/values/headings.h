#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/geodesy/position.h"

// Directions as text, in the angle unit and from the north that the settings choose. An `angle` is radians from true
// north; a `variation` is the magnetic declination, which counts only when that north is magnetic.

namespace plotvista {

/// The declination in the present GPS week: radians, east positive.
float GetMagneticVariation(LatLon position);

/// Three digits of degrees or four of mils, and the glyph of the unit and its north.
std::string FormatHeading(float angle, float variation);
/// With two decimals and leading blanks.
std::string FormatHeadingPrecise(float angle, float variation);
std::string FormatInvalidHeading();

/// How far to turn from `course` to `bearing`: "L23" or "R5" and the unit's glyph.
std::string FormatTurnField(float bearing, float course);
std::string FormatInvalidTurn();

/// Three digits of degrees or four of mils, to radians from true north within [0, 2 pi). Refuses a full turn or more.
std::optional<float> ParseHeadingEntry(std::string_view text, float variation);

/// The same direction within [-180, 180).
float NormalizeDegrees180(float degrees);

}  // namespace plotvista
