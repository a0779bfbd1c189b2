#include "tests/support/geodesy/judges.h"

#include <gtest/gtest.h>

#include <iterator>
#include <sstream>

#include "base/text.h"
#include "tests/support/shell_command.h"

namespace plotvista::test {

std::vector<LatLon> Lattice(LatLon southWest, LatLon northEast, int count) {
  std::vector<LatLon> positions;
  for (double row = 0; row < count; ++row) {
    for (double column = 0; column < count; ++column) {
      positions.push_back({std::lerp(southWest.latitude, northEast.latitude, row / (count - 1)),
                           WrapToPi(std::lerp(southWest.longitude, northEast.longitude, column / (count - 1)))});
    }
  }
  return positions;
}

double MetresApart(LatLon a, LatLon b) {
  const Ecef p = GeodeticToEcef({a});
  const Ecef q = GeodeticToEcef({b});
  return std::hypot(p.x - q.x, p.y - q.y, p.z - q.z);
}

std::vector<std::string> AskForLines(const std::string& command, const Rows& input) {
  std::string text;
  for (const auto& row : input) {
    for (const double number : row) text += Format("%.13f ", number);
    text += '\n';
  }
  const auto words = Split(command, ' ');
  const CommandResult result = RunCommand({words.begin(), words.end()}, text);
  EXPECT_EQ(result.exitCode, 0) << command << ": " << result.errors;
  const auto pieces = Split(TrimRight(result.output), '\n');
  std::vector<std::string> lines(pieces.begin(), pieces.end());
  EXPECT_EQ(lines.size(), input.size()) << command;
  return lines;
}

Rows AskForNumbers(const std::string& command, const Rows& input) {
  Rows rows;
  for (const std::string& line : AskForLines(command, input)) {
    std::istringstream numbers(line);
    rows.emplace_back(std::istream_iterator<double>(numbers), std::istream_iterator<double>());
  }
  return rows;
}

std::string ProjEllipsoid(const Ellipsoid& ellipsoid) {
  return Format("+a=%.6f +f=%.18f", ellipsoid.semiMajorAxis, ellipsoid.flattening);
}

Rows ProjectWithProj(const std::string& definition, const Ellipsoid& ellipsoid, const std::vector<LatLon>& positions) {
  Rows input;
  for (const LatLon& position : positions) {
    input.push_back({ToDegrees(position.longitude), ToDegrees(position.latitude)});
  }
  return AskForNumbers("proj -f %.6f " + definition + ' ' + ProjEllipsoid(ellipsoid), input);
}

}  // namespace plotvista::test
