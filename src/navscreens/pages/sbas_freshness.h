#pragma once

namespace plotvista {

/// Whether a plausible orbit of that SBAS satellite (33 to 64) is held, with a reference time within six minutes of
/// now.
bool IsSbasNavigationFresh(int satellite);

}  // namespace plotvista
