#pragma once

#include "core/store/setting_values.h"

namespace plotvista {

struct LengthUnit {
  float perMetre;
  char glyph;
};

/// The two units of a `DistanceUnit`.
struct DistanceUnits {
  LengthUnit large;
  float threshold;  ///< Below this many large units, distances are shown in the small one
  LengthUnit small;

  bool IsShort(float metres) const { return large.perMetre * metres < threshold; }
};

const DistanceUnits& UnitsOf(DistanceUnit unit);
/// The length that the speed unit counts per hour, with the speed unit's glyph.
const LengthUnit& UnitOf(SpeedUnit unit);
const LengthUnit& UnitOf(AltitudeUnit unit);

inline constexpr int kMilsPerTurn = 6400;

}  // namespace plotvista
