#include "core/values/headings.h"

#include <cmath>

#include "base/angles.h"
#include "core/geodesy/earth_models.h"
#include "core/geodesy/great_circle.h"
#include "core/store/settings.h"
#include "core/text/number_format.h"
#include "core/text/number_parse.h"
#include "core/text/unit_glyphs.h"
#include "core/values/units.h"
#include "platform/time/gps_time_base.h"

namespace plotvista {
namespace {

struct AngleStyle {
  bool mils = ReadSettings(setting::AngleUnit) == AngleUnit::Mils;
  bool magnetic = ReadSettings(setting::NorthReference) == NorthReference::Magnetic;

  int PerTurn() const { return mils ? kMilsPerTurn : 360; }
  int Digits() const { return mils ? 4 : 3; }
  char Glyph() const { return mils ? glyph::kMils : glyph::kDegrees; }

  char HeadingGlyph() const {
    if (mils) return magnetic ? glyph::kMilsMagnetic : glyph::kMilsTrue;
    return magnetic ? glyph::kDegreesMagnetic : glyph::kDegreesTrue;
  }

  /// In the unit, rounded to 1 / `parts` of it; a full turn becomes 0.
  double Shown(float angle, float variation, int parts) const {
    const double turns = WrapToTwoPi(magnetic ? angle - variation : angle) / kTwoPi;
    return std::fmod(std::round(turns * PerTurn() * parts), PerTurn() * parts) / parts;
  }
};

}  // namespace

float GetMagneticVariation(LatLon position) { return ComputeMagneticVariation(position, GetGpsTime().week); }

std::string FormatHeading(float angle, float variation) {
  const AngleStyle style;
  return FormatNumber(style.Shown(angle, variation, 1), style.mils ? "04" : "03") + style.HeadingGlyph();
}

std::string FormatHeadingPrecise(float angle, float variation) {
  const AngleStyle style;
  return FormatNumber(style.Shown(angle, variation, 100), style.mils ? "7.2" : "6.2") + style.HeadingGlyph();
}

std::string FormatInvalidHeading() {
  const AngleStyle style;
  return std::string(style.mils ? "----" : "- - -") + style.HeadingGlyph();
}

std::string FormatTurnField(float bearing, float course) {
  const AngleStyle style;
  const float degrees = NormalizeDegrees180(static_cast<float>(ToDegrees(bearing - course)));
  if (degrees == 0) return {'0', style.Glyph()};
  const long size = std::lround(std::abs(degrees) * (style.PerTurn() / 360.0));
  return (degrees < 0 ? 'L' : 'R') + std::to_string(size) + style.Glyph();
}

std::string FormatInvalidTurn() { return std::string("- - - -") + AngleStyle().Glyph(); }

std::optional<float> ParseHeadingEntry(std::string_view text, float variation) {
  const AngleStyle style;
  const double turns = static_cast<double>(ParseDigits(TextField(text, 0, style.Digits()))) / style.PerTurn();
  if (turns >= 1) return std::nullopt;
  return ToBearing(turns * kTwoPi + (style.magnetic ? variation : 0));
}

float NormalizeDegrees180(float degrees) {
  const float rest = std::remainder(degrees, 360.0f);
  return rest == 180 ? -180 : rest;
}

}  // namespace plotvista
