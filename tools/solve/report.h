#pragma once

#include <span>
#include <string>

#include "engine/common/records/solution_record.h"

namespace plotvista::solve {

/// A heading, then "week,seconds,x,y,z,status,satellites" for each solution, in ECEF metres.
std::string FormatCsv(std::span<const engine::SolutionRecord> solutions);

/// "290 of 301 epochs solved: 32 float, 258 fixed"
std::string FormatSummary(std::span<const engine::SolutionRecord> solutions, std::size_t epochCount);

}  // namespace plotvista::solve
