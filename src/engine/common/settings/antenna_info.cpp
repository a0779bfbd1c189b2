#include "engine/common/settings/antenna_info.h"

#include <algorithm>
#include <cmath>
#include <span>

#include "base/angles.h"
#include "base/text.h"
#include "engine/common/settings/param_file.h"

namespace plotvista::engine {
namespace {

constexpr double kVariationStepDegrees = 5;
constexpr double kNominalSatelliteRange = 2e7;
constexpr std::size_t kLinesPerBand = 3;
constexpr std::size_t kVariationsOnFirstLine = 10;

using Lines = std::span<const std::string_view>;

bool NamesAntenna(std::string_view line, std::string_view name) {
  const std::size_t start = line.find(name);
  if (start == line.npos) return false;
  const std::string_view next = line.substr(start + name.size(), 1);
  return Trim(next).empty();
}

bool ReadNumbers(std::string_view line, std::span<double> values) {
  NumberScanner numbers(line);
  return std::ranges::all_of(values, [&](double& value) { return numbers.Read(value); });
}

bool ReadBand(Lines lines, PhaseCenter& center) {
  NumberScanner offset(lines[0]);
  const std::span<double> variation = center.variation;
  return offset.Read(center.offset.x) && offset.Read(center.offset.y) && offset.Read(center.offset.z) &&
         ReadNumbers(lines[1], variation.first(kVariationsOnFirstLine)) &&
         ReadNumbers(lines[2], variation.subspan(kVariationsOnFirstLine));
}

}  // namespace

std::optional<AntennaInfoRecord> ReadAntennaInfo(std::string_view text, std::string_view name) {
  if (name.empty()) return std::nullopt;
  const std::vector<std::string_view> lines = Split(text, '\n');
  std::optional<AntennaInfoRecord> found;
  for (std::size_t head = 0; head + 2 * kLinesPerBand < lines.size(); ++head) {
    if (!NamesAntenna(lines[head], name)) continue;
    const Lines data = Lines(lines).subspan(head + 1);
    AntennaInfoRecord record;
    if (ReadBand(data, record.l1) && ReadBand(data.subspan(kLinesPerBand), record.l2)) found = record;
  }
  return found;
}

double AntennaPcvAtElevation(const PhaseCenter& center, double elevationDegrees) {
  const auto& table = center.variation;
  const double elevation = elevationDegrees > 0 ? std::min(elevationDegrees, 90.0) : 0;
  const double place = (90 - elevation) / kVariationStepDegrees;
  const std::size_t above = std::min(static_cast<std::size_t>(place), table.size() - 2);
  return -std::lerp(table[above], table[above + 1], place - static_cast<double>(above)) * kMetresPerMillimetre;
}

double AntennaOffsetRangeTerm(const PhaseCenter& center, double elevationDegrees, double azimuthDegrees) {
  const double elevation = ToRadians(elevationDegrees);
  const double azimuth = ToRadians(azimuthDegrees);
  const Vector3 direction{std::cos(azimuth) * std::cos(elevation), std::sin(azimuth) * std::cos(elevation),
                          std::sin(elevation)};
  const Vector3 satellite = direction * kNominalSatelliteRange;
  return Norm(satellite) - Distance(satellite, center.offset * kMetresPerMillimetre);
}

double AntennaPhaseCenterCorrection(const std::optional<AntennaInfoRecord>& antenna, Band band, double elevationDegrees,
                                    double azimuthDegrees) {
  if (!antenna) return 0;
  const PhaseCenter& center = (*antenna)[band];
  return AntennaPcvAtElevation(center, elevationDegrees) +
         AntennaOffsetRangeTerm(center, elevationDegrees, azimuthDegrees);
}

}  // namespace plotvista::engine
