#include "receiver/solution/solution_fix.h"

#include <algorithm>
#include <cmath>

namespace plotvista {

using engine::SolutionIndicator;
using engine::SolutionRecord;

std::span<const std::uint8_t> SatellitesUsed(const SolutionRecord& solution) {
  return std::span(solution.satellites).first(std::clamp(solution.numSvUsed, 0, SolutionRecord::kMaxSatellites));
}

FixRecord ToFixRecord(const SolutionRecord& solution) {
  FixRecord fix;
  fix.position = {solution.latitude, solution.longitude};
  fix.height = static_cast<float>(solution.altitude);
  fix.ecef = ToEcef(solution.position);
  fix.time = NormaliseGpsTime({solution.wn, solution.tow});
  fix.pdop = static_cast<float>(solution.pDop);
  fix.hdop = static_cast<float>(solution.hDop);
  fix.vdop = static_cast<float>(solution.vDop);
  fix.horizontalError = static_cast<float>(solution.posRmsH);
  fix.verticalError = static_cast<float>(solution.posRmsV);
  fix.satellitesUsed = solution.numSvUsed;
  std::ranges::copy(SatellitesUsed(solution), fix.satellites.begin());
  fix.mode = FixMode::ThreeD;  // The engine never holds the height.
  fix.sbas = solution.posSolIndicator == SolutionIndicator::Sbas;
  fix.differential = !fix.sbas && solution.posSolIndicator != SolutionIndicator::Autonomous;
  return fix;
}

VelocityRecord ToVelocityRecord(const SolutionRecord& solution, std::optional<float> lastCourse) {
  const auto speed = static_cast<float>(solution.speedOverGround);
  const auto course = static_cast<float>(solution.courseOverGround);
  return {speed * std::cos(double{course}), speed * std::sin(double{course}), -solution.velU, speed,
          speed < kSlowestMotion ? lastCourse : std::optional(course)};
}

}  // namespace plotvista
