#include "tools/mkmap/import/relief_builder.h"

#include <algorithm>
#include <cmath>

#include "mapstore/config/map_config.h"
#include "mapstore/config/scale_levels.h"
#include "mapstore/elevation/relief_level.h"
#include "tools/mkmap/encode/elevation_encoder.h"
#include "tools/mkmap/import/map_options.h"

namespace plotvista::mkmap {
namespace {

/// From zoom level 1, as far out as contours are of use.
constexpr ContourParameters kContours[] = {
    {5, 20, 30},   {5, 20, 30},    {5, 20, 40},    {10, 40, 40},   {10, 40, 50},    {20, 50, 25},   {50, 100, 60},
    {50, 200, 60}, {100, 200, 60}, {100, 400, 80}, {200, 500, 80}, {200, 1000, 80}, {500, 2000, 80}};
constexpr double kDegreesPerPixelAtScale1 = 0.01155 / 111'195;
/// A level is left for the next, this much coarser, when a pixel covers more than one of its samples.
constexpr int kCoarsening = 4;
/// Pixels. A grid that is drawn smaller has no contours.
constexpr double kSmallestPicture = 60;
/// Up to this zoom level a view seldom has an index contour in it, so every contour is labelled.
constexpr int kLastCloseZoom = 4;
/// The values of "label_mode".
constexpr int kLabelIndexContours = 2;
constexpr int kLabelEveryContour = 3;
/// Decoded tiles to cache, two allowances for parts of tiles, and kilobytes of mesh.
constexpr char kMemory[] = "36 16 64 128";

struct PlannedLevel {
  double sampleSize = 0;
  LevelRange zoom;
};

std::vector<PlannedLevel> PlanLevels(const HeightGrid& grid) {
  std::vector<PlannedLevel> levels{{grid.step, {1, 1}}};
  for (int zoom = 2; zoom <= std::ssize(kContours); ++zoom) {
    const double pixel = ScaleLevels::GetZoomLevelScale(zoom) * kDegreesPerPixelAtScale1;
    if (std::max(grid.columns, grid.rows) * grid.step < kSmallestPicture * pixel) break;
    if (pixel > levels.back().sampleSize) levels.push_back({levels.back().sampleSize * kCoarsening, {zoom, zoom}});
    levels.back().zoom.to = zoom;
  }
  return levels;
}

Result<Bytes> EncodeLevel(const HeightGrid& grid, double sampleSize) {
  const auto tileAt = [=](double degrees) { return static_cast<std::int64_t>(degrees / sampleSize / kTileSize); };
  const GridRect tiles{tileAt(180 + grid.west), tileAt(90 - grid.North()), tileAt(180 + grid.East() + sampleSize / 2),
                       tileAt(90 - grid.south + sampleSize / 2)};
  return EncodeElevationFile(tiles, sampleSize, [&grid](double longitude, double latitude) {
    return static_cast<std::int16_t>(std::lround(grid.HeightAt(longitude, latitude).value_or(kMissingElevation)));
  });
}

std::string LevelSection(std::size_t number, LevelRange zoom, const std::string& file) {
  std::string text = Format("[BLX%zu]\r\ntotal_blx_scale=1 %d\r\n0=%s\r\nlower_scale_index=%d\r\nparams=", number,
                            zoom.to - zoom.from + 1, file.c_str(), zoom.from);
  for (int level = zoom.from; level <= zoom.to; ++level) {
    const auto [metres, feet, labelFrequency] = kContours[level - 1];
    text += Format("%d %d %d ", metres, feet, labelFrequency);
  }
  return std::string(TrimRight(text)) + Format("\r\nlabel_mode=%d\r\nmemory=%s\r\n",
                                               zoom.to <= kLastCloseZoom ? kLabelEveryContour : kLabelIndexContours,
                                               kMemory);
}

/// The relief profile belongs to the detail map, so a base map has its levels in its main profile.
Bytes& ConfigurationIn(std::vector<Member>& members, ContainerSlot slot) {
  if (slot == ContainerSlot::Base) return std::ranges::find(members, kMainConfigMember, &Member::name)->content;
  return members.emplace_back(std::string(kReliefConfigMember)).content;
}

}  // namespace

Result<void> AddRelief(std::vector<Member>& members, const HeightGrid& grid, ContainerSlot slot) {
  std::string sections;
  std::size_t number = 0;
  for (const PlannedLevel& level : PlanLevels(grid)) {
    Result<Bytes> file = EncodeLevel(grid, level.sampleSize);
    if (!file) return file.Error();
    members.push_back({MapNaming::Of(slot).LayerMember(number) + ".elv", std::move(*file)});
    for (const LevelRange zoom : {LevelRange{level.zoom.from, std::min(level.zoom.to, kLastCloseZoom)},
                                  LevelRange{std::max(level.zoom.from, kLastCloseZoom + 1), level.zoom.to}}) {
      if (zoom.from <= zoom.to) sections += LevelSection(number++, zoom, members.back().name);
    }
  }
  std::ranges::copy(sections, std::back_inserter(ConfigurationIn(members, slot)));
  return {};
}

}  // namespace plotvista::mkmap
