#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <utility>
#include <vector>

// Reads a job file as an office program would. It shares no code with the job store, so that the two cannot share a
// mistake, and fails the running test at anything that is not a sound record.

namespace plotvista::test {

struct OfficeFeature {
  struct Fix {
    double seconds = 0;
    double x = 0, y = 0, z = 0;
    int horizontalError = 0, verticalError = 0;  ///< Millimetres
  };

  std::string type;
  bool updated = false;
  std::vector<std::string> values;  ///< A menu's item number, a number as "%g", or a text.
  std::vector<std::pair<std::int32_t, std::int32_t>> vertices;
  int parts = 0;
  double length = 0;
  double area = 0;
  double occupied = 0;  ///< Seconds
  std::vector<Fix> fixes;
  std::vector<std::vector<double>> offsets;  ///< Bearing or side, horizontal and vertical distance.
};

std::vector<OfficeFeature> ReadJobInTheOffice(const std::filesystem::path& file);

}  // namespace plotvista::test
