#include "core/values/units.h"

#include "base/measures.h"
#include "core/store/setting_fields.h"
#include "core/text/unit_glyphs.h"

namespace plotvista {
namespace {

constexpr LengthUnit kNauticalMile{1 / kMetresPerNauticalMile, glyph::kNauticalMiles};
constexpr LengthUnit kMile{1 / kMetresPerMile, glyph::kMiles};
constexpr LengthUnit kKilometre{0.001, glyph::kKilometres};
constexpr LengthUnit kYard{1 / kMetresPerYard, glyph::kYards};
constexpr LengthUnit kFoot{1 / kMetresPerFoot, glyph::kFeet};
constexpr LengthUnit kSurveyFoot{1 / kMetresPerSurveyFoot, glyph::kFeet};
constexpr LengthUnit kMetre{1, glyph::kMetres};

/// In statute miles. The nautical row has the same number, and so shows up to about 1150 yards.
constexpr float kYardLimit = 999.0 / 1760;

constexpr DistanceUnits kDistanceUnitTable[] = {
    {kNauticalMile, kYardLimit, kYard}, {kMile, 0.1, kFoot},       {kKilometre, 0.1, kMetre},
    {kMile, kYardLimit, kYard},         {kMile, 0.1, kSurveyFoot},
};
static_assert(std::size(kDistanceUnitTable) == setting::DistanceUnit.last + 1);

constexpr LengthUnit kSpeedUnitTable[] = {
    {kNauticalMile.perMetre, glyph::kKnots},
    {kMile.perMetre, glyph::kMilesPerHour},
    {kKilometre.perMetre, glyph::kKilometresPerHour},
    {kMile.perMetre, glyph::kMilesPerHour},
};
static_assert(std::size(kSpeedUnitTable) == setting::SpeedUnit.last + 1);

constexpr LengthUnit kAltitudeUnitTable[] = {kMetre, kFoot, kSurveyFoot};
static_assert(std::size(kAltitudeUnitTable) == setting::AltitudeUnit.last + 1);

}  // namespace

const DistanceUnits& UnitsOf(DistanceUnit unit) { return kDistanceUnitTable[static_cast<int>(unit)]; }
const LengthUnit& UnitOf(SpeedUnit unit) { return kSpeedUnitTable[static_cast<int>(unit)]; }
const LengthUnit& UnitOf(AltitudeUnit unit) { return kAltitudeUnitTable[static_cast<int>(unit)]; }

}  // namespace plotvista
