#pragma once

#include <span>
#include <string>
#include <vector>

#include "base/singleton.h"
#include "platform/files/volumes.h"

namespace plotvista {

/// The map files of one kind that were found on the volumes, ordered by volume and then by name.
class MapCatalog {
 public:
  MapCatalog() = default;
  explicit MapCatalog(std::vector<MapCatalogEntry> entries) : entries_(std::move(entries)) {}

  std::span<const MapCatalogEntry> Entries() const { return entries_; }

  struct VolumeRange {
    std::span<const MapCatalogEntry> entries;
    bool narrowed = false;  ///< The entries are those of the one volume, and there are some.
  };
  /// For the internal memory this is the whole catalog, not narrowed: a job stored there finds its map by walking it.
  VolumeRange RangeOf(Volume volume) const;

 private:
  std::vector<MapCatalogEntry> entries_;
};

/// The detail maps and the base maps, as they were when last listed. Main thread only.
class MapCatalogs : public Singleton<MapCatalogs> {
 public:
  /// Lists the "*.IMI" files anew. Those whose names begin with "basemap" are no detail maps: the last of them becomes
  /// the default base map.
  const MapCatalog& ListDetailMaps();
  /// Lists the "*.VXB" files anew.
  const MapCatalog& ListBaseMaps();

  const MapCatalog& DetailMaps() const { return detailMaps_; }
  const MapCatalog& BaseMaps() const { return baseMaps_; }
  /// What the map selection dialog offers as the default.
  const std::string& DefaultBaseMapName() const { return defaultBaseMapName_; }

 private:
  MapCatalog detailMaps_;
  MapCatalog baseMaps_;
  std::string defaultBaseMapName_{kDefaultBaseMapName};
};

}  // namespace plotvista
