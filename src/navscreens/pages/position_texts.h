#pragma once

#include <string>
#include <vector>

#include "core/coords/coordinate_system.h"

// The texts of the two position pages, from the stores as they are now.

namespace plotvista {

/// The current fix in the coordinate system of one display; the grid's origin while there is none.
struct ShownPosition {
  PositionLines lines;
  std::string altitude;  ///< of the mark below an external antenna
  std::string system;    ///< the names of the datum and the grid

  /// `lines` stay as they are when the display's format does not exist.
  void Update(PositionDisplay display);
};

/// The time, the date (while averaging, the time spent on that) and the kind of solution. In a survey mode, then, the
/// horizontal and vertical RMS and the number of satellites used.
std::vector<std::string> FormatStatusLines();

/// Before the status lines are shown: an averaging that has no elapsed time for them ends, and the receiver's next
/// epoch at rest begins another.
void EndStaleAveraging();

}  // namespace plotvista
