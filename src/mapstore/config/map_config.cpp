#include "mapstore/config/map_config.h"

#include <algorithm>
#include <cstdint>
#include <limits>

#include "mapstore/container/map_containers.h"
#include "mapstore/container/map_file.h"

namespace plotvista {
namespace {

constexpr std::size_t kLongestMapList = 2000;
constexpr std::size_t kLongestMemberName = 15;
/// The draw order numbers layers in 16 bits.
constexpr std::size_t kMostLayers = std::numeric_limits<std::uint16_t>::max();

std::size_t LayerCountOf(const ProfileFile& profile) { return std::max(profile.GetInt("LAYERS", "NUMBER"), 0); }

std::vector<std::string> ReadAdditionalMapNames() {
  const Bytes list = MapFile(kMapListMember).ReadAll().value_or(Bytes());
  const std::string_view text = AsText(list).substr(0, kLongestMapList);
  FieldCursor fields(text.substr(0, text.find_first_of(std::string_view("\r\n\0", 3))));
  std::vector<std::string> names;
  fields.ReadCounted([&] { names.emplace_back(fields.ReadWord().substr(0, kLongestMemberName)); });
  return names;
}

Result<MapConfig> OpenMapConfig(const std::string& name, std::size_t mapIndex, std::size_t firstLayer) {
  std::optional<ProfileFile> profile = ProfileFile::Open(name);
  if (!profile) return Failure{name + " is missing or damaged"};
  MapConfig map{.name = name, .profile = std::move(*profile), .mapIndex = mapIndex};
  map.poiProfile = ProfileFile::Open(map.profile.GetString("POI", "POI_CONFIG")).value_or(ProfileFile());
  map.poiLayers = {firstLayer + LayerCountOf(map.profile), LayerCountOf(map.poiProfile)};
  map.layers = {firstLayer, map.poiLayers.End() - firstLayer};
  map.poiIndex = map.profile.GetInt("LAYERS", "POI_INDEX", map.poiLayers.count > 0 ? 0 : -1);
  if (map.layers.count == 0) return Failure{name + " has no layers"};
  if (map.layers.End() > kMostLayers) return Failure{name + " has too many layers"};
  return map;
}

}  // namespace

std::vector<std::string> MapConfig::ReadNotices() const {
  std::vector<std::string> notices;
  while (notices.size() < kMostNotices) {
    const std::string_view line = profile.GetString("COPYRIGHT", std::to_string(notices.size() + 1));
    if (line.empty()) break;
    notices.emplace_back(line.substr(0, kLongestNotice));
  }
  return notices;
}

std::vector<std::size_t> MapConfig::ReadLayerList(std::string_view section, std::string_view key) const {
  std::vector<std::size_t> list;
  FieldCursor fields = profile.GetFields(section, key);
  fields.ReadCounted([&] {
    if (const int layer = fields.NextInt(); layers.HasOffset(layer)) list.push_back(layers.first + layer);
  });
  return list;
}

Result<MapConfigSet> OpenMapConfigSet(std::string_view mainName) {
  std::vector<std::string> names = ReadAdditionalMapNames();
  names.emplace(names.begin(), mainName);
  MapConfigSet maps;
  for (const std::string& name : names) {
    Result<MapConfig> map = OpenMapConfig(name, maps.size(), maps.empty() ? 0 : maps.back().layers.End());
    if (!map) return map.Error();
    maps.push_back(std::move(*map));
  }
  return maps;
}

}  // namespace plotvista
