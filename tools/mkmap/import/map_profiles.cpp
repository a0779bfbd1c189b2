#include "tools/mkmap/import/map_profiles.h"

#include <algorithm>
#include <array>

#include "base/code_page.h"
#include "mapstore/config/layer_lines.h"
#include "mapstore/config/map_info.h"

namespace plotvista::mkmap {
namespace {

constexpr std::string_view kDetailConfigMember = "detail.ini";
constexpr int kBlockCacheSize = 64;
/// Makes the scale bar true at the equator: 58 pixels are 0.67 m times the level's scale.
constexpr int kMetricInfo = 257'500;
/// The corners of the map image, and 80 degrees of the world for it to show until a view is chosen.
constexpr std::string_view kCalibration = "2 0 0 -40 -40 383 383 40 40";
/// How many levels farther out a layer is shown at each step of the map-detail setting.
constexpr std::array<int, kMapDetailSteps> kLevelsGained{2, 1, 0, -1, -2};

class ProfileText {
 public:
  void Section(std::string_view name) { text_.append("[").append(name).append("]\r\n"); }
  void Key(std::string_view key, std::string_view value) {
    fits_ = fits_ && value.size() <= ProfileFile::kLongestValue;
    text_.append(key).append("=").append(value).append("\r\n");
  }
  void Key(std::string_view key, std::size_t number) { Key(key, std::to_string(number)); }

  bool Fits() const { return fits_; }
  Member As(std::string_view name) const { return {std::string(name), Bytes(text_.begin(), text_.end())}; }

 private:
  std::string text_;
  bool fits_ = true;
};

std::string CountedList(const std::vector<std::size_t>& numbers) {
  std::string text = std::to_string(numbers.size());
  for (const std::size_t number : numbers) text += Format(" %zu", number);
  return text;
}

std::string RectText(const MapRect& rect) {
  return Format("%.5f %.5f %.5f %.5f", rect.min.x, rect.max.x, rect.min.y, rect.max.y);
}

/// What is never shown, or shown at the closest or the widest zoom, stays so. Both ends move, so that a layer that
/// takes over from another still does.
LevelRange AtDetailStep(LevelRange range, std::size_t step) {
  if (range.to == 0 || range.to == ScaleLevels::kLastLevel) return range;
  const auto moved = [step](int level) { return std::clamp(level + kLevelsGained[step], 1, ScaleLevels::kLastLevel); };
  return {range.from == 1 ? 1 : moved(range.from), moved(range.to)};
}

std::vector<std::size_t> GroupsWithRole(const LayerTable& table, std::initializer_list<GroupRole> roles) {
  std::vector<std::size_t> groups;
  for (std::size_t group = 0; group < table.groups.size(); ++group) {
    if (std::ranges::count(roles, table.groups[group].role) > 0) groups.push_back(group);
  }
  return groups;
}

void WriteLayers(ProfileText& out, const LayerTable& table, IndexRange layers, const MapNaming& naming) {
  out.Section("LAYERS");
  out.Key("NUMBER", layers.count);
  for (const std::size_t number : layers.Indexes()) {
    const LayerRule& layer = table.layers[number];
    std::string line = Format("%s%s %s %d 1 %zu", naming.layerPrefix, layer.name.c_str(),
                              naming.LayerMember(number).c_str(), kBlockCacheSize, layer.group);
    for (std::size_t step = 0; step < kMapDetailSteps; ++step) {
      for (const LevelRange normal : {layer.levels.shown, layer.levels.labels, layer.levels.lineLabels}) {
        const LevelRange range = AtDetailStep(normal, step);
        line += Format(" %d %d", range.from, range.to);
      }
    }
    out.Key(std::to_string(number - layers.first), line + " " + layer.colour + " " + layer.style);
  }
}

void WriteGroups(ProfileText& out, const LayerTable& table) {
  out.Section("GROUPS");
  out.Key("NUMBER", table.groups.size());
  for (std::size_t group = 0; group < table.groups.size(); ++group) {
    out.Key(std::to_string(group), table.groups[group].name + " " + CountedList(table.LayersOf(group)));
    out.Key(Format("%zu_PROPERLY_SORTED", group), 1);
  }
  std::vector<std::size_t> searched =
      GroupsWithRole(table, {GroupRole::Searched, GroupRole::Cities, GroupRole::Streets});
  if (!table.categories.empty()) searched.push_back(table.PoiGroup());
  out.Key("SEARCH_GROUPS", CountedList(searched));
  for (const std::size_t group : GroupsWithRole(table, {GroupRole::Cities})) out.Key("CITY_GROUP", group);
  for (const std::size_t group : GroupsWithRole(table, {GroupRole::Streets})) out.Key("ADDRESS_GROUP", group);
}

void WriteIdentity(ProfileText& out, const MapOptions& options) {
  out.Section("COPYRIGHT");
  for (std::size_t line = 0; line < options.notices.size(); ++line) {
    out.Key(std::to_string(line + 1), Utf8ToWindows1252(options.notices[line]));
  }
  out.Section("MAP_INFO");
  if (!options.name.empty()) out.Key("MAP_NAME", Utf8ToWindows1252(options.name));
  // Not "1.0": the map view would then take every name to be ten letters long, and write long ones far off their road.
  out.Key("VERSION", "1");
}

void WriteRegion(ProfileText& out, const LayerTable& table, const MapRect& bounds) {
  int widest = 1;
  for (const LayerRule& layer : table.layers) widest = std::max(widest, layer.levels.shown.to);
  out.Key("START_SCALE", static_cast<std::size_t>(ScaleLevels::GetZoomLevelScale(widest)));
  out.Key("BND_BOX", RectText(bounds));
}

ProfileText PoiProfile(const LayerTable& table, IndexRange layers, const MapNaming& naming) {
  ProfileText out;
  WriteLayers(out, table, layers, naming);
  std::string icons = std::to_string(table.categories.size());
  int number = 0;
  for (const CategoryRule& category : table.categories) icons += Format(" %d %s", ++number, category.symbol.c_str());
  out.Key("POI_CAT2ICON", icons);
  return out;
}

Result<void> CheckText(const std::string& utf8, std::size_t longest) {
  const std::string text = Utf8ToWindows1252(utf8);
  if (!Trim(text).empty() && text.size() <= longest && text.find_first_of("\r\n") == std::string::npos) return {};
  return Failure{Format("\"%s\" is not one line of 1 to %zu characters", utf8.c_str(), longest)};
}

Result<void> CheckOptions(const MapOptions& options) {
  if (options.notices.size() > kMostNotices) return Failure{Format("a map has at most %zu notices", kMostNotices)};
  for (const std::string& notice : options.notices) {
    if (Result<void> good = CheckText(notice, kLongestNotice); !good) return good;
  }
  return options.name.empty() ? Result<void>() : CheckText(options.name, kLongestMapName);
}

/// Two values in a profile have a second meaning, which a table must not call up by chance.
Result<void> CheckTable(const LayerTable& table, bool isBase) {
  if (isBase && table.groups.front().role == GroupRole::Cities) {
    return Failure{"the cities cannot be the first group of a base map"};
  }
  const LevelRange first = table.layers.front().levels.shown;
  if (!isBase && AtDetailStep(first, 0).to == kChartMarkerLevel) {
    return Failure{Format("a detail map whose first layer is shown up to level %d is taken for a sea chart", first.to)};
  }
  return {};
}

}  // namespace

Result<std::vector<Member>> WriteMapProfiles(const LayerTable& table, const MapOptions& options,
                                             const MapRect& bounds) {
  const bool isBase = options.slot == ContainerSlot::Base;
  if (const Result<void> good = CheckOptions(options); !good) return good.Error();
  if (const Result<void> good = CheckTable(table, isBase); !good) return good.Error();

  const MapNaming naming = MapNaming::Of(options.slot);
  const std::size_t poiLayerCount = table.LayersOf(table.PoiGroup()).size();
  const IndexRange ownLayers{0, table.layers.size() - poiLayerCount};
  std::vector<Member> members;
  ProfileText out;
  WriteLayers(out, table, ownLayers, naming);
  out.Key("DB_NAME", naming.database);
  if (poiLayerCount > 0) {
    const ProfileText poi = PoiProfile(table, {ownLayers.End(), poiLayerCount}, naming);
    if (!poi.Fits()) return Failure{"there are too many categories of points of interest"};
    members.push_back(poi.As(Format("%s_p.ini", naming.database)));
    out.Key("POI_INDEX", table.PoiGroup());
    out.Section("POI");
    out.Key("POI_CONFIG", members.back().name);
  }
  WriteGroups(out, table);
  out.Section("LIMITRECTANGLE");
  out.Key("BOUNDRECT", RectText(isBase ? MapRect{{-180, -90}, {180, 90}} : bounds));
  WriteIdentity(out, options);

  if (isBase) {
    out.Section("TRANSFORMCOORD");
    out.Key("TRANSFORM", kCalibration);
    out.Key("METRICINFO", kMetricInfo);
    members.insert(members.end(), {out.As(kMainConfigMember), {std::string(kBaseMarkerMember)}});
  } else {
    WriteRegion(out, table, bounds);
    const std::string list = "1 " + std::string(kDetailConfigMember) + "\r\n";
    members.insert(members.end(),
                   {out.As(kDetailConfigMember), {std::string(kMapListMember), Bytes(list.begin(), list.end())}});
  }
  return members;
}

}  // namespace plotvista::mkmap
