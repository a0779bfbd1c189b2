#pragma once

#include <optional>
#include <string>

#include "platform/files/volumes.h"

namespace plotvista {

/// The first letter of the file's name.
enum class SessionFile : char { RawData = 'R', Vectors = 'O' };

/// The name of the day's next session that no file on either volume has: kind, receiver ID, session letter, year and
/// day of the year, as in "R1234A26.360". From the 27th session of a day on, a second letter stands in place of the
/// decade. The letters are kept in the settings, so they run on after a restart. Nothing when the day has used all 702.
std::optional<std::string> TakeSessionFileName(SessionFile kind);

}  // namespace plotvista
