#pragma once

#include <string>
#include <string_view>
#include <vector>

// The track log as "$PQVWTRK" sentences: position on WGS84, ellipsoidal height and UTC.

namespace plotvista {

enum class TrackForm { TimeOnly, WithDate };

/// Oldest point first.
std::vector<std::string> BuildTrackSentences(TrackForm form);

/// Appends the point to the log, unless the log has it already or the newest is next to it and less than two hours
/// apart. A point without a date is of today. False for an impossible position, time or date.
bool ParseTrackSentence(std::string_view fields);

}  // namespace plotvista
