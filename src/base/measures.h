#pragma once

namespace plotvista {

// Exact by definition.

inline constexpr double kMetresPerFoot = 0.3048;
inline constexpr double kMetresPerSurveyFoot = 1200.0 / 3937;
inline constexpr double kMetresPerYard = 0.9144;
inline constexpr double kMetresPerMile = 1609.344;
inline constexpr double kMetresPerNauticalMile = 1852;

inline constexpr int kSecondsPerMinute = 60;
inline constexpr int kMinutesPerHour = 60;
inline constexpr int kSecondsPerHour = kMinutesPerHour * kSecondsPerMinute;

/// In metres per second.
inline constexpr double kKnot = kMetresPerNauticalMile / kSecondsPerHour;

}  // namespace plotvista
