#pragma once

/// The characters of the display's fonts that each draw a unit in one cell. Some share their codes with control
/// characters, so a text that ends in one must not be trimmed.
namespace plotvista::glyph {

inline constexpr char kMiles = 1;
inline constexpr char kNauticalMiles = 2;
inline constexpr char kKilometres = 3;
inline constexpr char kMilesPerHour = 4;
inline constexpr char kKnots = 5;
inline constexpr char kKilometresPerHour = 6;
inline constexpr char kFeet = 7;
inline constexpr char kMetres = 8;
inline constexpr char kDegreesMagnetic = 10;
inline constexpr char kDegreesTrue = 11;
inline constexpr char kDegrees = 12;
inline constexpr char kAm = 13;
inline constexpr char kPm = 14;
inline constexpr char kMils = 15;
inline constexpr char kMilsTrue = 16;
inline constexpr char kMilsMagnetic = 17;
inline constexpr char kYards = 18;

}  // namespace plotvista::glyph
