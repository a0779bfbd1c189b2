#include "search/map_topics.h"

#include <algorithm>
#include <set>

#include "base/text.h"
#include "texts/texts.h"

namespace plotvista {
namespace {

using Kind = MapTopic::Kind;

/// The groups that maps mark by nothing but their name.
constexpr std::pair<std::string_view, Kind> kKindsByGroupName[] = {
    {"Cities", Kind::Cities}, {"Parks", Kind::Parks}, {"Hydrography", Kind::Waterways}};

/// The names in a map's configuration cannot hold blanks.
std::string WithBlanks(std::string name) {
  std::ranges::replace(name, '_', ' ');
  return name;
}

const PoiCategory* FindCategory(const SearchTable& table, int number) {
  const std::vector<PoiCategory>& categories = table.Categories();
  return number >= 1 && number <= std::ssize(categories) ? &categories[number - 1] : nullptr;
}

/// `offset` counts from the first group of the group's map.
Kind KindOfGroup(const MapSet& set, const SearchGroup& group, int offset) {
  if (set.search.HoldsPointsOfInterest(group)) return Kind::PointsOfInterest;
  if (group.mapIndex == 0 && offset == set.cityGroups.cityGroup) return Kind::Cities;
  if (offset == set.maps[group.mapIndex].addressGroup) return Kind::Streets;
  for (const auto& [name, kind] : kKindsByGroupName) {
    if (EqualsIgnoringCase(group.name, name)) return kind;
  }
  return Kind::Other;
}

std::string TitleOf(Kind kind, const SearchGroup& group) {
  switch (kind) {
    case Kind::Cities: return std::string(Text(TextId::Cities));
    case Kind::Streets: return std::string(Text(TextId::StreetsRoads));
    case Kind::Parks: return std::string(Text(TextId::Parks));
    case Kind::Waterways: return std::string(Text(TextId::Waterways));
    case Kind::PointsOfInterest: {
      const std::string_view caption = Text(TextId::Pois);
      return std::string(TrimRight(caption.substr(0, caption.find(':'))));
    }
    case Kind::Other: break;
  }
  return WithBlanks(group.name);
}

std::set<int> ListSearchedOffsets(const MapSet& set, std::size_t map) {
  const std::vector<int>& listed = map == 0 ? set.cityGroups.searchedGroups : set.maps[map].searchedGroups;
  std::set<int> offsets(listed.begin(), listed.end());
  offsets.insert(map == 0 ? set.cityGroups.cityGroup : set.maps[map].addressGroup);
  std::erase_if(offsets, [&](int offset) { return !set.maps[map].searchGroups.HasOffset(offset); });
  return offsets;
}

/// The names by which `topic` can be narrowed down in one table.
std::vector<std::string> ListNarrowerNames(const SearchTable& table, const MapTopic& topic) {
  std::vector<std::string> names;
  for (const PoiCategory& category : table.Categories()) {
    if (topic.category.empty()) names.push_back(category.name);
    if (category.name != topic.category) continue;
    for (const PoiSubcategory& subcategory : category.subcategories) names.push_back(subcategory.name);
  }
  std::erase(names, "");
  return names;
}

}  // namespace

bool MapTopic::Includes(const SearchTable& table, int categoryNumber, int subcategoryNumber) const {
  if (category.empty()) return true;
  const PoiCategory* const owner = FindCategory(table, categoryNumber);
  if (!owner || owner->name != category) return false;
  const PoiSubcategory* const member = owner->Subcategory(subcategoryNumber);
  return subcategory.empty() || (member && member->name == subcategory);
}

std::vector<MapTopic> ListMapTopics(const MapSet& set) {
  std::vector<MapTopic> topics;
  for (std::size_t map = 0; map < set.maps.size(); ++map) {
    for (const int offset : ListSearchedOffsets(set, map)) {
      const std::size_t number = set.maps[map].searchGroups.first + static_cast<std::size_t>(offset);
      const SearchGroup& group = set.searchGroups[number];
      if (!set.search.TableIndexOf(group)) continue;
      const Kind kind = KindOfGroup(set, group, offset);
      const std::string title = TitleOf(kind, group);
      auto topic = std::ranges::find(topics, title, &MapTopic::title);
      if (topic == topics.end()) topic = topics.insert(topic, {.kind = kind, .title = title});
      topic->groups.push_back(number);
    }
  }
  std::ranges::stable_sort(topics, {}, &MapTopic::kind);
  return topics;
}

std::vector<MapTopic> ListSubtopics(MapSet& set, const MapTopic& topic) {
  if (!topic.subcategory.empty()) return {};
  std::vector<MapTopic> subtopics;
  for (const std::size_t group : topic.groups) {
    for (const std::string& name : ListNarrowerNames(*set.search.TableForGroup(set.searchGroups[group]), topic)) {
      if (std::ranges::count(subtopics, name, &MapTopic::title) > 0) continue;
      MapTopic& subtopic = subtopics.emplace_back(topic);
      subtopic.title = name;
      (topic.category.empty() ? subtopic.category : subtopic.subcategory) = name;
    }
  }
  std::ranges::sort(subtopics, NameSortsBefore, &MapTopic::title);
  return subtopics;
}

std::string DescribeObjectKind(MapSet& set, std::size_t layer, int categoryNumber, int subcategoryNumber) {
  const SearchTable* const table = set.search.TableForLayer(layer);
  const PoiCategory* const category = table ? FindCategory(*table, categoryNumber) : nullptr;
  if (!category) return WithBlanks(set.layers[layer].name);
  const PoiSubcategory* const subcategory = category->Subcategory(subcategoryNumber);
  return subcategory ? subcategory->name : category->name;
}

}  // namespace plotvista
