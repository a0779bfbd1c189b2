#pragma once

#include <filesystem>
#include <vector>

#include "base/result.h"
#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"

// RINEX 3 files, as far as a GPS L1 receiver goes: other systems and signals are passed over, and so is a last
// record that is cut off. A malformed file gives "file:line: reason".

namespace plotvista::sky {

/// The epochs in order of time, each with the header's approximate position if there is one.
///
/// Receivers that let their clock run free tag epochs some milliseconds off. Such an epoch is moved to the nearest
/// 50 ms, and its code and phase with it: the result is exactly what a receiver with another clock offset measures.
/// Of several epochs that fall on one time, the nearest is kept.
Result<std::vector<Epoch>> ReadRinexObservations(const std::filesystem::path& file);
Result<Navigation> ReadRinexNavigation(const std::filesystem::path& file);

}  // namespace plotvista::sky
