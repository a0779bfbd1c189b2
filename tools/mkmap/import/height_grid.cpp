#include "tools/mkmap/import/height_grid.h"

#include <algorithm>
#include <cmath>
#include <map>

#include "base/plain_text.h"
#include "base/text.h"

namespace plotvista::mkmap {
namespace {

constexpr double kUsualVoid = -9999;
constexpr double kGreatestHeight = 11'000;
constexpr double kLongestSide = 1 << 20;
/// In degrees: about 10 cm, and 110 km.
constexpr double kFinestStep = 1e-6;
constexpr double kCoarsestStep = 1;
/// In steps. A header gives its place to a few decimals only, and a node's neighbours must not count for that.
constexpr double kOnNode = 1e-3;

/// By their names in upper case.
using Header = std::map<std::string, double, std::less<>>;

std::string NextWord(std::istream& file) {
  std::string word;
  file >> word;
  return word;
}

std::optional<double> NextNumber(std::istream& file) { return ParseNumber<double>(WithDecimalPoint(NextWord(file))); }

Result<Header> ReadHeader(std::istream& file) {
  Header header;
  while (IsUpper(ToUpper(static_cast<char>((file >> std::ws).peek())))) {
    const std::string key = NextWord(file);
    const std::optional<double> value = NextNumber(file);
    if (!value) return Failure{"no number follows \"" + key.substr(0, 20) + "\": this is no ESRI ASCII grid"};
    header[ToUpper(key)] = *value;
  }
  return header;
}

/// No number when it is missing.
double ValueOf(const Header& header, std::string_view key, double fallback = NAN) {
  const auto entry = header.find(key);
  return entry == header.end() ? fallback : entry->second;
}

Result<HeightGrid> LayOutGrid(const Header& header) {
  const double columns = ValueOf(header, "NCOLS"), rows = ValueOf(header, "NROWS"), step = ValueOf(header, "CELLSIZE");
  const double west = ValueOf(header, "XLLCENTER", ValueOf(header, "XLLCORNER") + step / 2);
  const double south = ValueOf(header, "YLLCENTER", ValueOf(header, "YLLCORNER") + step / 2);
  if (std::isnan(columns + rows + step + west + south)) {
    return Failure{"the header needs ncols, nrows, cellsize, and xllcorner and yllcorner or xllcenter and yllcenter"};
  }
  if (std::min(columns, rows) < 2 || std::max(columns, rows) > kLongestSide) {
    return Failure{Format("a grid has 2 to %.0f columns and rows", kLongestSide)};
  }
  const HeightGrid grid{static_cast<int>(columns), static_cast<int>(rows), west, south, step};
  if (step < kFinestStep || step > kCoarsestStep || std::max(-west, grid.East()) > 180 + step ||
      std::max(-south, grid.North()) > 90 + step) {
    return Failure{"the grid is not in degrees of longitude and latitude"};
  }
  return grid;
}

double SnapToNode(double steps) { return std::abs(steps - std::round(steps)) < kOnNode ? std::round(steps) : steps; }

}  // namespace

std::optional<double> HeightGrid::HeightAt(double longitude, double latitude) const {
  const double x = SnapToNode((longitude - west) / step), y = SnapToNode((North() - latitude) / step);
  if (x < 0 || y < 0 || x > columns - 1 || y > rows - 1) return std::nullopt;
  const auto along = [&](double row) -> std::optional<double> {
    const auto first = heights.begin() + static_cast<std::ptrdiff_t>(row) * columns;
    const double left = first[std::lround(std::floor(x))], right = first[std::lround(std::ceil(x))];
    return std::isnan(left + right) ? std::nullopt : std::optional(std::lerp(left, right, x - std::floor(x)));
  };
  const std::optional<double> above = along(std::floor(y)), below = along(std::ceil(y));
  return above && below ? std::optional(std::lerp(*above, *below, y - std::floor(y))) : std::nullopt;
}

Result<HeightGrid> ReadHeightGrid(std::istream& file) {
  const Result<Header> header = ReadHeader(file);
  Result<HeightGrid> grid = header ? LayOutGrid(*header) : header.Error();
  if (!grid) return grid;

  const double missing = ValueOf(*header, "NODATA_VALUE", kUsualVoid);
  const auto columns = static_cast<std::size_t>(grid->columns);
  for (std::size_t node = 0; node < columns * grid->rows; ++node) {
    const std::optional<double> height = NextNumber(file);
    if (!height || (height != missing && std::abs(*height) > kGreatestHeight)) {
      return Failure{Format("row %zu has no height in metres in column %zu", node / columns + 1, node % columns + 1)};
    }
    grid->heights.push_back(height == missing ? NAN : static_cast<float>(*height));
  }
  if (!NextWord(file).empty()) return Failure{"there are more heights than ncols times nrows"};
  return grid;
}

}  // namespace plotvista::mkmap
