#pragma once

#include <array>
#include <optional>
#include <string_view>

#include "engine/common/numeric/constants.h"
#include "engine/common/numeric/vector3.h"

namespace plotvista::engine {

/// An antenna's phase centre on one band, in millimetres, as the NGS calibrations give it.
struct PhaseCenter {
  Vector3 offset;                      ///< North, east, up.
  std::array<double, 19> variation{};  ///< At the elevations 90, 85 ... 0 degrees.
};

using AntennaInfoRecord = PerBand<PhaseCenter>;

/// The last sound entry for `name` in the text of an antenna file. An entry is a line in which the name's first
/// occurrence ends a word, then three lines for each band: the offset, 10 variations, 9 variations.
std::optional<AntennaInfoRecord> ReadAntennaInfo(std::string_view text, std::string_view name);

/// The variation, interpolated, in metres and with its sign reversed.
double AntennaPcvAtElevation(const PhaseCenter& center, double elevationDegrees);

/// By how many metres the offset shortens the range to a satellite.
double AntennaOffsetRangeTerm(const PhaseCenter& center, double elevationDegrees, double azimuthDegrees);

/// The sum of both terms; 0 for an antenna without a calibration.
double AntennaPhaseCenterCorrection(const std::optional<AntennaInfoRecord>& antenna, Band band, double elevationDegrees,
                                    double azimuthDegrees);

}  // namespace plotvista::engine
