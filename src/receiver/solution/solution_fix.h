#pragma once

#include <span>

#include "core/store/fix_record.h"
#include "engine/common/records/solution_record.h"

// The engine's solution in the terms of the rest of the program.

namespace plotvista {

inline Ecef ToEcef(const engine::Vector3& position) { return {position.x, position.y, position.z}; }

std::span<const std::uint8_t> SatellitesUsed(const engine::SolutionRecord& solution);

/// For a valid solution.
FixRecord ToFixRecord(const engine::SolutionRecord& solution);
/// While the receiver stands, its course stays `lastCourse`.
VelocityRecord ToVelocityRecord(const engine::SolutionRecord& solution, std::optional<float> lastCourse);

}  // namespace plotvista
