#include "navscreens/pages/position_texts.h"

#include "base/text.h"
#include "core/coords/position_text.h"
#include "core/fields/status_texts.h"
#include "core/store/fix_store.h"
#include "core/store/settings.h"
#include "core/store/status_word.h"
#include "core/values/lengths.h"
#include "core/values/units.h"
#include "platform/threads/locks.h"
#include "receiver/solution/solution_intake.h"
#include "surveydata/antenna.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

constexpr std::size_t kStatusLength = 20;

/// What matters more than that the position is being averaged.
std::optional<TextId> OverridingStatus() {
  if (HasStatus(Status::SimulatorRunning)) return TextId::Simulate;
  if (!HasStatus({Status::SurveyModeFlag, Status::PositionAvailable})) return std::nullopt;
  switch (GetSolutionCopy().posSolIndicator) {
    case engine::SolutionIndicator::RtkFloat: return TextId::Float;
    case engine::SolutionIndicator::RtkFixed: return TextId::Fixed;
    default: return std::nullopt;
  }
}

std::string CorrectionsOrAccuracy() {
  const std::optional<FixRecord> fix = GetCurrentFix();
  if (fix && HasStatus({Status::GpsTimeKnown, Status::PositionAvailable})) {
    if (fix->sbas) return std::string(Text(TextId::Sbas));
    if (fix->differential) return std::string(Text(TextId::Dgps));
  }
  return FormatAccuracyField(kStatusLength);
}

std::vector<std::string> ClockAndStatus() {
  const ClockText clock = FormatClockDateTime();
  const std::string time(Trim(clock.time));
  if (const auto status = OverridingStatus()) return {time, clock.date, std::string(Text(*status))};
  const auto averaging = HasStatus(Status::PositionAvailable) ? FormatAveragingStatus() : std::nullopt;
  if (averaging) return {time, std::string(averaging->label), averaging->elapsed};
  return {time, clock.date, CorrectionsOrAccuracy()};
}

std::string Labelled(TextId label, const std::string& value) { return std::string(Text(label)) + ": " + value; }

/// A simulated position has no accuracy.
std::string FormatRms(double metres) {
  if (!HasStatus(Status::PositionAvailable) || HasStatus(Status::SimulatorRunning)) return {};
  const LengthUnit& unit = UnitsOf(ReadSettings(setting::DistanceUnit)).small;
  return Format("%.2f%c", metres * unit.perMetre, unit.glyph);
}

}  // namespace

void ShownPosition::Update(PositionDisplay display) {
  const CoordinateSystem coordinates = ReadCoordinateSystem(display);
  const GridOrigin origin = GetGridOrigin(coordinates);
  const std::optional<FixRecord> fix = GetCurrentFix();
  const GeodeticPosition position =
      fix ? ToDisplayDatum(GroundBelow(*fix), display) : GeodeticPosition{origin.position};
  lines = FormatPosition(position.latLon, coordinates).value_or(lines);
  altitude = TrimLeft(FormatAltitude(position.height));
  system = std::string(coordinates.datum.name.View()) + "  " + std::string(origin.name);
}

std::vector<std::string> FormatStatusLines() {
  std::vector<std::string> lines = ClockAndStatus();
  if (!HasStatus(Status::SurveyModeFlag)) return lines;
  const engine::SolutionRecord solution = GetSolutionCopy();
  const std::optional<FixRecord> fix = HasStatus(Status::PositionAvailable) ? GetCurrentFix() : std::nullopt;
  lines.push_back(Labelled(TextId::Hrms, FormatRms(solution.posRmsH)));
  lines.push_back(Labelled(TextId::Vrms, FormatRms(solution.posRmsV)));
  lines.push_back(Labelled(TextId::Sv, fix ? std::to_string(fix->satellitesUsed) : ""));
  return lines;
}

void EndStaleAveraging() {
  if (!HasStatus(Status::PositionAvailable) || OverridingStatus()) return;  // The lines do not tell of it.
  const Lock lock = LockGlobalData();
  if (!FormatAveragingStatus()) SetStationarySince(std::nullopt);
}

}  // namespace plotvista
