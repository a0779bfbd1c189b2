#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"

// The site descriptions that the user has typed, to be picked again: the last 100, one a line in "sitedesc.dat". For
// the main thread. A failure's message is for a message box.

namespace plotvista {

inline constexpr std::size_t kLongestSiteDescription = 21;

/// Oldest first; none when the list cannot be read, of which the user is told.
std::vector<std::string> GetSiteDescriptions();
/// Does nothing for an empty text, or one that the list has. In a full list the oldest gives way.
Result<void> AddSiteDescription(std::string_view description);
Result<void> ClearSiteDescriptions();

}  // namespace plotvista
