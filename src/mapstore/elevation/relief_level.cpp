#include "mapstore/elevation/relief_level.h"

#include <algorithm>
#include <cmath>

#include "mapstore/elevation/tile_codec.h"

namespace plotvista {
namespace {

/// Tile units. Beyond every level's data, and small enough for products with a few pixels.
constexpr double kFarAway = 0x1p50;

std::int64_t Bounded(double tileUnits) {
  return static_cast<std::int64_t>(std::abs(tileUnits) < kFarAway ? tileUnits : std::copysign(kFarAway, tileUnits));
}

template <typename Projection>
auto Least(const std::vector<ElevationTileFile>& files, Projection of) {
  return of(*std::ranges::min_element(files, {}, of));
}

}  // namespace

ReliefLevel::ReliefLevel(ReliefLevelSettings settings, std::vector<ElevationTileFile> files)
    : settings_(std::move(settings)), files_(std::move(files)) {
  using Source = const ElevationTileFile&;
  const ElevationFileHeader& first = files_.front().Header();
  originColumn_ = Least(files_, [](Source file) { return file.Tiles().x0; }) - 1;
  originRow_ = Least(files_, [](Source file) { return file.Tiles().y0; }) - 1;
  originX_ = Least(files_, [](Source file) { return file.Header().cornerX; }) - kTileSize * first.sampleSizeX;
  originY_ = Least(files_, [](Source file) { return file.Header().cornerY; }) - kTileSize * first.sampleSizeY;
  lowest_ = Least(files_, [](Source file) { return file.Header().lowest; });
}

std::optional<ReliefLevel> ReliefLevel::Open(ReliefLevelSettings settings) {
  std::vector<ElevationTileFile> files;
  for (const std::string& name : settings.fileNames) {
    std::optional<ElevationTileFile> file = ElevationTileFile::Open(name);
    if (!file) return std::nullopt;
    files.push_back(std::move(*file));
  }
  if (files.empty()) return std::nullopt;
  return ReliefLevel(std::move(settings), std::move(files));
}

const ContourParameters* ReliefLevel::ParametersFor(int zoomLevel) const {
  const std::int64_t row = std::int64_t{zoomLevel} - settings_.lowestZoom;
  return row >= 0 && row < std::ssize(settings_.zoomRows) ? &settings_.zoomRows[row] : nullptr;
}

TilePoint ReliefLevel::WorldToTileUnits(double x, double y) const {
  return {Bounded((x - originX_) / TileUnitDegreesX()), Bounded((y - originY_) / TileUnitDegreesY())};
}

bool ReliefLevel::ReliefLevelMeetsView(const GridRect& samples) const {
  return std::ranges::any_of(files_, [&](const ElevationTileFile& file) {
    const ElevationFileHeader& header = file.Header();
    const TilePoint corner = WorldToTileUnits(header.cornerX, header.cornerY);
    const std::int64_t x = corner.x >> kTileUnitBits, y = corner.y >> kTileUnitBits;
    return RectsOverlap(samples, {x, y, x + header.width, y + header.height});
  });
}

std::optional<Bytes> ReliefLevel::ReadTileStream(std::int64_t column, std::int64_t row) const {
  column += originColumn_;
  row += originRow_;
  for (const ElevationTileFile& file : files_) {
    if (file.Tiles().Contains(column, row)) return file.ReadTileStream(column, row);
  }
  return std::nullopt;
}

}  // namespace plotvista
