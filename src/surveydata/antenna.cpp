#include "surveydata/antenna.h"

#include <algorithm>
#include <cmath>

#include "core/store/fix_store.h"
#include "core/store/settings.h"

namespace plotvista {
namespace {

constexpr AntennaType kAntennaTypes[] = {
    {"Qantrel3 External", "QANTREL3-EXT", {.radius = 0.092, .phaseCenterOffset = 0.069, .shmpOffset = 0.052}},
    // The NGS's name for heights and positions that are those of the phase centre itself.
    {"Null Antenna", "ADVNULLANTENNA", {}},
};

/// Constants are entered to the millimetre, perhaps in feet.
constexpr double kMatchTolerance = 0.0005;

bool Match(const AntennaConstants& a, const AntennaConstants& b) {
  return std::abs(a.radius - b.radius) < kMatchTolerance &&
         std::abs(a.phaseCenterOffset - b.phaseCenterOffset) < kMatchTolerance &&
         std::abs(a.shmpOffset - b.shmpOffset) < kMatchTolerance;
}

const AntennaType* FindRow(const auto& fits) {
  const auto row = std::ranges::find_if(kAntennaTypes, fits);
  return row == std::end(kAntennaTypes) ? nullptr : row;
}

}  // namespace

std::span<const AntennaType> AntennaTypes() { return kAntennaTypes; }

const AntennaType* FindAntennaType() {
  const AntennaConstants constants = ReadAntennaSetup().constants;
  return FindRow([&](const AntennaType& row) { return Match(row.constants, constants); });
}

const AntennaType* FindAntennaTypeByName(std::string_view shortName) {
  return FindRow([&](const AntennaType& row) { return row.shortName == shortName; });
}

void SelectAntenna(const AntennaConstants& constants) {
  WriteSettings(setting::AntennaRadius, constants.radius);
  WriteSettings(setting::AntennaPhaseCenterOffset, constants.phaseCenterOffset);
  WriteSettings(setting::AntennaShmpOffset, constants.shmpOffset);
}

bool AntennaSetup::IsSlant() const { return heightType == AntennaHeightType::Slant && height > constants.radius; }

double AntennaSetup::TapedRadius() const { return IsSlant() ? constants.radius : 0; }

double AntennaSetup::TapedOffset() const {
  return constants.phaseCenterOffset - (IsSlant() ? constants.shmpOffset : 0);
}

double AntennaSetup::VerticalHeight() const {
  const double radius = TapedRadius();
  return TapedOffset() + std::sqrt(height * height - radius * radius);
}

AntennaSetup ReadAntennaSetup() {
  return {ReadSettings(setting::AntennaHeightType),
          ReadSettings(setting::AntennaHeight),
          {ReadSettings(setting::AntennaRadius), ReadSettings(setting::AntennaPhaseCenterOffset),
           ReadSettings(setting::AntennaShmpOffset)}};
}

AntennaSetup PresentAntennaSetup() {
  const AntennaSetup external = ReadAntennaSetup();
  return IsExternalAntennaConnected() || external.height > 0 ? external : AntennaSetup();
}

GeodeticPosition GroundBelow(const FixRecord& fix) {
  return {fix.position, static_cast<float>(fix.height - ComputeAntennaVerticalHeight())};
}

GeodeticPosition AntennaPositionOver(const GeodeticPosition& mark) {
  return {mark.latLon, static_cast<float>(mark.height + ComputeAntennaVerticalHeight())};
}

}  // namespace plotvista
