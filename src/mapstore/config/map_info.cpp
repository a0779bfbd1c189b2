#include "mapstore/config/map_info.h"

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "mapstore/config/search_lists.h"

namespace plotvista {
namespace {

constexpr std::string_view kInfo = "MAP_INFO";
constexpr std::string_view kColours = "COLORS4BITS";
constexpr std::size_t kLongestVersion = 8;
constexpr std::size_t kLongestIdentifier = 8;

int ParseVersion(std::string_view text) {
  constexpr int kFractionUnit = 1000;
  FieldCursor fields(text);
  const int whole = static_cast<std::uint16_t>(FieldCursor(fields.CopyUntil('.')).NextInt());
  if (text.find('.') == std::string_view::npos) return whole;
  int number = whole * kFractionUnit;
  int weight = kFractionUnit;
  for (const char digit : fields.Rest() | std::views::take_while(IsDigit)) number += (digit - '0') * (weight /= 10);
  return number;
}

MapType ParseMapType(std::string_view text) {
  static const std::map<std::string_view, MapType> kTypes{{"", MapType::None},
                                                          {"NAV_MARINE", MapType::NavMarine},
                                                          {"MARINE_BASE", MapType::MarineBase},
                                                          {"STR_ROUTE", MapType::StreetRoute}};
  return kTypes.contains(text) ? kTypes.at(text) : MapType::Other;
}

/// From RRGGBB, the high digit of each channel.
std::optional<std::uint16_t> ParseCustomColour(std::string_view text) {
  constexpr std::size_t kDigits = 6;
  if (StartsWithIgnoringCase(text, "0x")) text.remove_prefix(2);
  if (text.size() < kDigits) return std::nullopt;
  std::uint32_t rgb = 0;
  std::from_chars(text.data(), text.data() + text.size(), rgb, 16);
  return (rgb >> 12 & 0xF00) | (rgb >> 8 & 0xF0) | (rgb >> 4 & 0xF);
}

void ReadIdentity(const MapConfig& map, MapInfo& info) {
  const bool isMain = map.mapIndex == 0;
  info.name = map.profile.GetString(kInfo, "MAP_NAME", isMain ? "BASE_MAP" : "").substr(0, kLongestMapName);
  if (!isMain) {
    if (info.name.empty()) info.name = Format("ADD_MAP#%zu", map.mapIndex);
    info.identifier = map.profile.GetString(kInfo, "MAP_ID").substr(0, kLongestIdentifier);
  }
  info.version = map.profile.GetString(kInfo, "VERSION").substr(0, kLongestVersion);
  info.versionNumber = ParseVersion(info.version);
  info.type = ParseMapType(map.profile.GetString(kInfo, "MAPTYPE"));
  info.notices = map.ReadNotices();
  info.isBaseMap = isMain || map.profile.GetInt(kInfo, "IS_ADD") != 0;
}

void ReadStyles(const ProfileFile& profile, MapInfo& info) {
  info.pointStyles = ReadStyleRangeTable(profile, kColours, "ATTR2POINT", StyleColours::Absent);
  info.lineStyles = ReadStyleRangeTable(profile, kColours, "ATTR2LINE", StyleColours::Present);
  info.areaStyles = ReadStyleRangeTable(profile, kColours, "ATTR2AREA", StyleColours::Present);
  FieldCursor custom = profile.GetFields(kColours, "MYCOLORS");
  custom.ReadCounted([&] {
    const int slot = custom.NextInt();
    const auto colour = ParseCustomColour(custom.NextToken());
    if (colour && slot >= 0 && slot < std::ssize(info.customColours)) info.customColours[slot] = colour;
  });
  if (FieldCursor background = profile.GetFields("MARINE_MODE", "BKCOLOR4BITS"); !background.AtEnd()) {
    info.backgroundColour = ColourByName(background.NextToken()).value_or(0);
  }
}

void ReadRegionalOptions(const ProfileFile& profile, MapInfo& info) {
  info.searchedGroups = ParseNumberList(profile.GetString("GROUPS", "SEARCH_GROUPS"));
  if (!info.searchedGroups.empty()) info.addressGroup = profile.GetInt("GROUPS", "ADDRESS_GROUP", -1);
  info.symbolLayersOff = profile.GetInt("SYMBOLS", "SUPERLAYER_OFF") != 0;
  // Both values begin with a count, but only their first pair is ever used.
  if (FieldCursor fields = profile.GetFields("SYMBOLS", "NAVAIDS_RNG"); fields.NextInt() != 0) {
    info.navAidRange = {fields.NextInt(), DrawStyleByName(fields.NextToken()).value_or(0)};
  }
  if (FieldCursor fields = profile.GetFields("DYNA_LBLS_ACLV_INFO", "HIGHWAY_SHIELDS"); fields.NextInt() != 0) {
    info.highwayShield = HighwayShield{fields.NextInt(), fields.NextInt()};
  }
}

bool ReadRegion(const ProfileFile& profile, MapInfo& info) {
  FieldCursor box = profile.GetFields(kInfo, "BND_BOX");
  if (box.AtEnd()) return false;
  const double west = box.NextDouble(), east = box.NextDouble();
  const auto [top, bottom] = std::minmax({box.NextDouble(), box.NextDouble()});
  info.boundingBox = {{west, top}, {east, bottom}};

  FieldCursor region = profile.GetFields(kInfo, "REGION");
  region.ReadCounted([&] {
    const double x = region.NextDouble();
    if (!region.AtEnd()) info.outline.push_back({x, region.NextDouble()});
  });
  info.outlineIsBox = info.outline.empty();
  if (info.outlineIsBox) info.outline = {{west, top}, {east, top}, {east, bottom}, {west, bottom}};
  info.outlineBox = BoundsOf(info.outline);

  FieldCursor scale = profile.GetFields(kInfo, "START_SCALE");
  info.startScale = scale.AtEnd() ? ScaleLevels::kLargestScale : scale.NextDouble();
  return true;
}

}  // namespace

bool MapInfo::IsActiveAtLevel(int level) const {
  const int startLevel = ScaleLevels::FindLevel(startScale + 1);
  return isBaseMap || startLevel == ScaleLevels::kBeyondLastLevel || level <= startLevel;
}

void MapInfo::UpdateVisibility(const MapRect& view, int level) {
  if (!loaded) {
    drawState = MapDrawing::Hidden;
  } else if (isBaseMap) {
    drawState = MapDrawing::BaseMap;
  } else if (level >= 0 && IsActiveAtLevel(level) && outlineBox.Contains(CentreOf(view))) {
    drawState = MapDrawing::Drawn;
  } else {
    drawState = view.Meets(outlineBox) ? MapDrawing::OutlineOnly : MapDrawing::Hidden;
  }
}

std::optional<IndexRange> MapInfo::BeginDrawPass(DrawPass pass) const {
  const std::array ranges{drawGroups.ordinary, drawGroups.symbols, drawGroups.boxes, IndexRange()};
  const IndexRange range = ranges[static_cast<std::size_t>(pass)];
  if (!LayersAreDrawn() || range.count == 0) return std::nullopt;
  return range;
}

bool ReadMapInfo(const MapConfig& map, MapInfo& info) {
  ReadIdentity(map, info);
  ReadStyles(map.profile, info);
  if (!info.isBaseMap) {
    ReadRegionalOptions(map.profile, info);
    if (!ReadRegion(map.profile, info)) return false;
  }
  info.layerControl = ReadLayerControl(map);
  info.loaded = true;
  return true;
}

}  // namespace plotvista
