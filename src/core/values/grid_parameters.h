#pragma once

#include <optional>
#include <string_view>

#include "core/text/entry_field.h"

// The entries for the numbers of a user grid.

namespace plotvista {

/// A scale or a unit's length, below 10: "0.99960000".
EntryField BuildFactorEntry(double factor);
/// Refuses a factor below 0.01.
std::optional<double> ParseFactorEntry(std::string_view text);

/// A false easting or northing in the grid's own unit: "+00500000.0".
EntryField BuildScaledValueEntry(double metres, double metresPerUnit);
/// Metres.
double ParseScaledValueEntry(std::string_view text, double metresPerUnit);

}  // namespace plotvista
