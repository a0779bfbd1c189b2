#include "tests/support/field_sets/field_sets.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <sstream>

#include "tests/support/temp_folder.h"
#include "tests/support/test_paths.h"

namespace plotvista::test {

std::filesystem::path FieldSetFile(const std::string& set, const std::string& name) {
  return FieldDataPath("gnss") / set / name;
}

std::map<sky::Instant, sky::Ecef> ReadTruth(const std::string& set) {
  std::map<sky::Instant, sky::Ecef> truth;
  std::istringstream lines(ReadText(FieldSetFile(set, "truth.csv")));
  for (std::string line; std::getline(lines, line);) {
    int week = 0, seconds = 0;
    sky::Ecef at;
    if (std::sscanf(line.c_str(), "%d,%d,%lf,%lf,%lf", &week, &seconds, &at.x, &at.y, &at.z) == 5) {
      truth[sky::AtWeek(week, std::chrono::seconds(seconds))] = at;
    }
  }
  return truth;
}

void PositionErrors::Add(sky::Ecef position, sky::Ecef truth) {
  const sky::Enu error = sky::Horizon(truth).ToLocal(position - truth);
  horizontalSquares_ += error.east * error.east + error.north * error.north;
  verticalSquares_ += error.up * error.up;
  worst_ = std::max(worst_, sky::Length(position - truth));
  ++count_;
}

double PositionErrors::HorizontalRms() const { return std::sqrt(horizontalSquares_ / count_); }
double PositionErrors::VerticalRms() const { return std::sqrt(verticalSquares_ / count_); }

}  // namespace plotvista::test
