#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "core/store/setting_values.h"
#include "core/text/entry_field.h"

// One angle as text, with the hemisphere letter of the current language. Angles are radians.

namespace plotvista {

enum class Axis { Latitude, Longitude };

/// Rounded to the style's last digit; the carry runs through all fields.
std::string FormatLatLonAngle(double angle, Axis axis, LatLonFormat style);

EntryField BuildLatLonEntry(double angle, Axis axis, LatLonFormat style);

/// Refuses a latitude beyond 90 degrees and a longitude beyond 180.
std::optional<double> ParseLatLonEntry(std::string_view text, Axis axis, LatLonFormat style);

/// "N" or "S", "E" or "W" in the current language.
char HemisphereLetter(Axis axis, bool negative = false);

}  // namespace plotvista
