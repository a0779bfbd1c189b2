#include "mapstore/container/map_catalog.h"

#include <algorithm>
#include <iterator>

#include "base/text.h"

namespace plotvista {
namespace {

/// Volume numbers above this, like the internal memory's, have no range of their own.
constexpr Volume kLastNumberedVolume{3};

std::vector<MapCatalogEntry> BuildMapCatalog(std::string_view pattern) {
  std::vector<MapCatalogEntry> entries;
  for (const Volume volume : kStorageVolumes) {
    std::ranges::move(ListMatchingFiles(volume, pattern), std::back_inserter(entries));
  }
  return entries;
}

bool IsBaseMap(const MapCatalogEntry& entry) { return StartsWithIgnoringCase(entry.name, "basemap"); }

}  // namespace

MapCatalog::VolumeRange MapCatalog::RangeOf(Volume volume) const {
  if (volume <= Volume::Internal || volume > kLastNumberedVolume) return {entries_, false};
  const auto onVolume = std::ranges::equal_range(entries_, volume, {}, &MapCatalogEntry::volume);
  return {onVolume, !onVolume.empty()};
}

const MapCatalog& MapCatalogs::ListDetailMaps() {
  std::vector<MapCatalogEntry> entries = BuildMapCatalog("*.IMI");
  defaultBaseMapName_ = kDefaultBaseMapName;
  for (const MapCatalogEntry& entry : entries) {
    if (IsBaseMap(entry)) defaultBaseMapName_ = entry.name;
  }
  std::erase_if(entries, IsBaseMap);
  return detailMaps_ = MapCatalog(std::move(entries));
}

const MapCatalog& MapCatalogs::ListBaseMaps() { return baseMaps_ = MapCatalog(BuildMapCatalog("*.VXB")); }

}  // namespace plotvista
