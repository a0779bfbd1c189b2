#include "mapstore/config/search_group.h"

#include <algorithm>

#include "base/text.h"
#include "mapstore/container/map_file.h"

namespace plotvista {
namespace {

constexpr std::string_view kGroups = "GROUPS";
constexpr std::size_t kLongestGroupName = 29;
constexpr int kUsualCityGroup = 4;

int ReadOptionalType(FieldCursor& fields) {
  fields.SkipBlanks();
  if (!fields.Rest().starts_with('(')) return 0;
  return FieldCursor(fields.CopyUntil(')').substr(1)).NextInt();
}

/// The value itself, or for "# member" that member's text as one line.
std::string WordListText(std::string_view value) {
  constexpr std::size_t kMemberNameStart = 2;
  if (!value.starts_with('#') || value.size() <= kMemberNameStart) return std::string(value);
  const std::optional<Bytes> member = MapFile(Trim(value.substr(kMemberNameStart))).ReadAll();
  if (!member) return std::string(value);
  std::string text(AsText(*member));
  std::ranges::replace_if(
      text, [](char c) { return c == '\r' || c == '\n'; }, ' ');
  return text;
}

/// False when there are fewer words than the count says.
bool LoadWordList(std::string_view value, std::vector<std::string>& words) {
  const std::string text = WordListText(value);
  FieldCursor fields(text);
  fields.ReadCounted([&] { words.emplace_back(fields.NextToken()); });
  return std::ssize(words) == FieldCursor(text).NextInt();
}

void ReadGroupOptions(const ProfileFile& profile, const std::string& number, SearchGroup& group) {
  FieldCursor extra = profile.GetFields(kGroups, number + "_ADD_FLDS");
  extra.ReadCounted([&] { group.extraFields.AddUnique(extra.NextToken()); });
  group.newFieldLogic = profile.GetInt(kGroups, "NEW_DB_FLD_LOGIC") != 0;
  group.hasAddressInfo = profile.GetInt(kGroups, number + "_ADDRESS_INFO") != 0;
  group.properlySorted = profile.GetInt(kGroups, number + "_PROPERLY_SORTED") != 0;
  if (!LoadWordList(profile.GetString(kGroups, number + "_PREFIXES"), group.words.prefixes) ||
      !LoadWordList(profile.GetString(kGroups, number + "_SUFFIXES"), group.words.suffixes) ||
      !LoadWordList(profile.GetString(kGroups, number + "_TYPES"), group.words.types)) {
    group.words = {};
  }
}

std::string PoiGroupDefinition(const MapConfig& map) {
  std::string text = map.mapIndex == 0 ? "POI_BASE" : Format("POI_#%zu", map.mapIndex);
  text += Format(" %zu", map.poiLayers.count);
  for (const std::size_t layer : map.poiLayers.Indexes()) text += Format(" %zu", layer - map.layers.first);
  return text;
}

void AppendGroups(const MapConfig& map, std::span<LayerRecord> layers, std::vector<SearchGroup>& groups) {
  const auto add = [&](std::optional<SearchGroup> group) {
    if (!group) return false;
    group->mapIndex = map.mapIndex;
    for (const SearchGroup::Member& member : group->members) layers[member.layer].searchGroup = std::ssize(groups);
    groups.push_back(std::move(*group));
    return true;
  };

  for (int number = 0, count = map.profile.GetInt(kGroups, "NUMBER"); number < count; ++number) {
    const std::string key = std::to_string(number);
    const std::string_view definition = map.profile.GetString(kGroups, key);
    if (definition.empty()) break;
    if (!add(SearchGroup::ParseDefinition(definition, map.layers, layers))) return;
    ReadGroupOptions(map.profile, key, groups.back());
  }
  if (map.poiLayers.count > 0 && !add(SearchGroup::ParseDefinition(PoiGroupDefinition(map), map.layers, layers))) {
    return;
  }
  for (const std::size_t number : map.layers.Indexes()) {
    const LayerRecord& layer = layers[number];
    if (layer.searchGroup >= 0) continue;
    add(SearchGroup{.name = layer.name, .members = {{number, layer.mapId}}, .searchTable = layer.searchTable});
  }
}

}  // namespace

std::optional<std::uint16_t> SearchGroup::TableForType(std::size_t position) const {
  if (position >= members.size()) return std::nullopt;
  return members[position].mapId;
}

std::optional<std::size_t> SearchGroup::LayerForType(std::size_t position) const {
  if (position >= members.size()) return std::nullopt;
  return members[position].layer;
}

std::optional<SearchGroup> SearchGroup::ParseDefinition(std::string_view text, IndexRange mapLayers,
                                                        std::span<const LayerRecord> layers) {
  FieldCursor fields(text);
  SearchGroup group{.name = std::string(fields.ReadWord().substr(0, kLongestGroupName))};
  if (group.name.empty()) group.name = "not_defined";
  const int count = fields.NextInt();
  if (count < 0) return std::nullopt;
  while (std::ssize(group.members) < count) {
    const int offset = fields.AtEnd() ? -1 : fields.NextInt();
    if (!mapLayers.HasOffset(offset)) return std::nullopt;
    const std::size_t number = mapLayers.first + offset;
    const LayerRecord& layer = layers[number];
    if (group.members.empty()) group.searchTable = layer.searchTable;
    const bool taken = layer.searchGroup >= 0 || std::ranges::count(group.members, number, &Member::layer) > 0;
    if (taken || layer.searchTable != group.searchTable) return std::nullopt;
    group.members.push_back({number, layer.mapId, ReadOptionalType(fields)});
  }
  return group;
}

IndexRange ReadSearchGroups(const MapConfig& map, std::span<LayerRecord> layers, std::vector<SearchGroup>& groups) {
  const std::size_t first = groups.size();
  AppendGroups(map, layers, groups);
  return {first, groups.size() - first};
}

CityGroups ReadCityGroups(const ProfileFile& mainProfile) {
  CityGroups result{.searchedGroups = ParseNumberList(mainProfile.GetString(kGroups, "SEARCH_GROUPS")),
                    .cityGroup = mainProfile.GetInt(kGroups, "CITY_GROUP")};
  if (result.cityGroup == 0) result.cityGroup = kUsualCityGroup;
  if (FieldCursor codes = mainProfile.GetFields(kGroups, "ABB_NUM"); !codes.AtEnd()) {
    const int last = codes.NextInt(), first = codes.NextInt();
    result.stateNames = StateNameTable::Parse(mainProfile.GetString(kGroups, "ABB_LIST"), first, last);
  }
  return result;
}

}  // namespace plotvista
