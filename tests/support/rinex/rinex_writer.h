#pragma once

#include <span>
#include <string>

#include "tools/sky/ephemeris.h"
#include "tools/sky/epoch.h"

// Simulated recordings as the text of RINEX 3 files, for outside judges and for our own readers.

namespace plotvista::sky {

/// `epochs` is not empty; the header has the position of the first.
std::string FormatRinexObservations(std::span<const Epoch> epochs);
std::string FormatRinexNavigation(const Navigation& navigation);

}  // namespace plotvista::sky
