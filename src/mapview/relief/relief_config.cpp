#include "mapview/relief/relief_config.h"

#include <algorithm>
#include <string>

#include "base/text.h"

namespace plotvista {
namespace {

constexpr int kMostLevels = 10;
/// A file's key is one character, counted from '0'.
constexpr int kMostFiles = '~' - '0' + 1;
constexpr int kMostZoomRows = 64;
constexpr int kMostCachedTiles = 252;
constexpr int kMostMeshKilobytes = 4096;
constexpr int kFallbackNodeSpacing = 8;
constexpr int kWidestNodeSpacing = 256;
constexpr int kLabelModeEveryContour = 3;

void ReadMemory(FieldCursor memory, ReliefLevelSettings& level) {
  const int tiles = memory.NextInt();
  if (tiles >= 1 && tiles <= kMostCachedTiles) level.cachedTiles = tiles;
  // The allowances for streams and directory entries: only whole tiles are cached.
  memory.NextToken();
  memory.NextToken();
  const int kilobytes = memory.NextInt();
  if (kilobytes >= 1) level.meshKilobytes = std::min(kilobytes, kMostMeshKilobytes);
}

std::optional<ReliefLevelSettings> ReadLevel(const ProfileFile& profile, const std::string& section, int files,
                                             int zoomRows) {
  if (files > kMostFiles) return std::nullopt;
  ReliefLevelSettings level;
  for (int file = 0; file < files; ++file) {
    const std::string key(1, static_cast<char>('0' + file));
    level.fileNames.emplace_back(Trim(profile.GetFields(section, key).CopyUntil(',')));
    if (level.fileNames.back().empty()) return std::nullopt;
  }

  level.lowestZoom = profile.GetInt(section, "lower_scale_index");
  level.zoomRows.resize(std::clamp(zoomRows, 0, kMostZoomRows));
  FieldCursor parameters = profile.GetFields(section, "params");
  for (ContourParameters& row : level.zoomRows)
    row = {parameters.NextInt(), parameters.NextInt(), parameters.NextInt()};

  ReadMemory(profile.GetFields(section, "memory"), level);
  const int spacing = profile.GetInt(section, "screen_mesh", level.nodeSpacing);
  level.nodeSpacing = spacing < 1 ? kFallbackNodeSpacing : std::min(spacing, kWidestNodeSpacing);
  level.labelEveryContour = profile.GetInt(section, "label_mode") == kLabelModeEveryContour;
  level.sampleCellCentres = profile.GetInt(section, "real_center") != 0;
  level.intervalFollowsZoom = profile.GetInt(section, "auto_step", 1) != 0;
  return level;
}

}  // namespace

std::optional<std::vector<ReliefLevelSettings>> ReadReliefConfig(const ProfileFile& profile) {
  std::vector<ReliefLevelSettings> levels;
  for (int number = 0; number < kMostLevels; ++number) {
    const std::string section = Format("BLX%d", number);
    FieldCursor counts = profile.GetFields(section, "total_blx_scale");
    const int files = counts.NextInt(), zoomRows = counts.NextInt();
    if (files < 1) break;
    std::optional<ReliefLevelSettings> level = ReadLevel(profile, section, files, zoomRows);
    if (!level) return std::nullopt;
    levels.push_back(std::move(*level));
  }
  return levels;
}

}  // namespace plotvista
