#pragma once

#include <string>
#include <string_view>

namespace plotvista {

inline constexpr std::size_t kSiteIdLength = 4;
/// The most characters of the ID that names a unit's files.
inline constexpr std::size_t kReceiverIdLength = 4;

/// The site of a receiver that is on its way between two marks.
inline constexpr std::string_view kUnnamedSite = "????";

/// Four capitals, digits or "?". A number gets leading zeros; any other text gets zeros at its end, and in place of
/// each character that an ID cannot have.
std::string NormalizeSiteId(std::string_view text);

/// The name `steps` points later. It counts like an odometer on which digits stay digits and letters stay letters, so
/// it keeps its length: "0099" is followed by "0100" and "A999" by "B000". Other characters stand still.
std::string AdvanceSurveyPointName(std::string_view name, int steps = 1);

}  // namespace plotvista
