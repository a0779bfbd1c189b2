#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/geodesy/position.h"
#include "core/store/setting_values.h"
#include "core/text/entry_field.h"

// Distances, heights and speeds as text. Each ends in its unit's glyph; the unit is the settings' unless one is given.

namespace plotvista {

/// Whole small units for a short distance, else large units in four characters (five from 10000).
std::string FormatDistance(float metres, DistanceUnit unit);
/// As `FormatDistance`, but large units as `FormatCompactMagnitude`, and dashes beyond 9999 of them.
std::string FormatTargetDistance(float metres);
std::string FormatInvalidDistance();
/// The distance between two positions in seven characters with two decimals; "0000.00" beyond 9999 large units.
std::string FormatProjectionDistance(LatLon from, LatLon to);

/// Three significant digits, or four up to 9999; without a glyph.
std::string FormatCompactMagnitude(float value);
/// Seven characters, without a glyph.
std::string FormatTwoDecimals(float value);

/// Ten characters with three decimals.
std::string FormatAltitude(float metres);
/// The same with a sign and leading zeros.
std::string FormatSignedAltitude(float metres);
EntryField BuildAltitudeEntry(float metres);
/// Metres; refuses a height outside -200 to 60960 m.
std::optional<float> ParseAltitudeEntry(std::string_view text);

/// Dashes for an unknown speed, and for one that rounds to 1000 units or more.
std::string FormatSpeedField(std::optional<double> metresPerSecond);

}  // namespace plotvista
