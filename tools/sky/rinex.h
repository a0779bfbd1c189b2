#pragma once

#include <filesystem>
#include <span>
#include <string>
#include <vector>

#include "base/result.h"
#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"

// RINEX 3 files, as far as a GPS L1 receiver goes: other systems and signals are passed over. A malformed file gives
// "file:line: reason".

namespace plotvista::sky {

/// The epochs in order of time, each with the header's approximate position if there is one.
///
/// Receivers that let their clock run free tag epochs some milliseconds off. Such an epoch is moved to the nearest
/// 50 ms, and its code and phase with it: the result is exactly what a receiver with another clock offset measures.
Result<std::vector<Epoch>> ReadRinexObservations(const std::filesystem::path& file);
Result<Navigation> ReadRinexNavigation(const std::filesystem::path& file);

/// The text of a file, for outside programs. `epochs` is not empty; the header has the position of the first.
std::string FormatRinexObservations(std::span<const Epoch> epochs);
std::string FormatRinexNavigation(const Navigation& navigation);

}  // namespace plotvista::sky
