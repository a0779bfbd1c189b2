#include "tools/solve/report.h"

#include <algorithm>
#include <utility>

#include "base/text.h"

namespace plotvista::solve {
namespace {

using engine::SolutionIndicator;
using engine::SolutionRecord;

struct Status {
  SolutionIndicator indicator;
  const char* name;
};

constexpr Status kStatuses[] = {{SolutionIndicator::Autonomous, "autonomous"},
                                {SolutionIndicator::Sbas, "sbas"},
                                {SolutionIndicator::Differential, "dgps"},
                                {SolutionIndicator::RtkFloat, "float"},
                                {SolutionIndicator::RtkFixed, "fixed"}};

}  // namespace

std::string FormatCsv(std::span<const SolutionRecord> solutions) {
  std::string text = "week,seconds,x,y,z,status,satellites\n";
  for (const SolutionRecord& solution : solutions) {
    const auto [x, y, z] = solution.position;
    const Status* status = std::ranges::find(kStatuses, solution.posSolIndicator, &Status::indicator);
    text +=
        Format("%d,%.3f,%.4f,%.4f,%.4f,%s,%d\n", solution.wn, solution.tow, x, y, z, status->name, solution.numSvUsed);
  }
  return text;
}

std::string FormatSummary(std::span<const SolutionRecord> solutions, std::size_t epochCount) {
  std::string text = Format("%zu of %zu epochs solved", solutions.size(), epochCount);
  const char* separator = ":";
  for (const Status& status : kStatuses) {
    const auto count = std::ranges::count(solutions, status.indicator, &SolutionRecord::posSolIndicator);
    if (count > 0) text += Format("%s %td %s", std::exchange(separator, ","), count, status.name);
  }
  return text;
}

}  // namespace plotvista::solve
