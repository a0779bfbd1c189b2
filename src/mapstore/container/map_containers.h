#pragma once

#include <array>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "mapstore/container/map_container.h"
#include "platform/files/volumes.h"

namespace plotvista {

enum class ContainerSlot { Base, Detail };

/// The members by which a base and a detail container are known.
inline constexpr std::string_view kBaseMarkerMember = "meta.cfg";
inline constexpr std::string_view kBaseIconsMember = "bbmp4bit.ics";
inline constexpr std::string_view kMapListMember = "add_maps.cfg";
inline constexpr std::string_view kDetailIconsMember = "bmp4bit.ics";

/// The open base and detail containers. They are set at start-up (see map_store.h); from then on any thread may ask for
/// their sizes.
class MapContainers : public Singleton<MapContainers> {
 public:
  /// Nothing empties the slot.
  void Set(ContainerSlot slot, std::optional<MapContainer> container);
  /// Null while the slot is empty.
  const MapContainer* Get(ContainerSlot slot) const;

  /// Empties the slot of the detail map, whose content is damaged. Its file is closed, so that it can be replaced.
  void RefuseDetailMap();
  /// Empty when none was refused, or its file has been changed, replaced or away since.
  const std::filesystem::path& RefusedDetailMap() const { return refusedDetailMap_; }

  /// The base container's, when both have such a member.
  std::optional<MemberHandle> OpenMember(std::string_view name) const;
  /// The file sizes of the open containers, the base map's first.
  std::vector<std::uint64_t> ContainerSizes() const;

  /// Due at each refresh. True when a container that could not be read can be again: see `MapContainer::Recover`.
  bool Recover();

 private:
  std::array<std::optional<MapContainer>, 2> slots_;
  std::filesystem::path refusedDetailMap_;
  std::filesystem::file_time_type refusedVersion_;
};

inline std::optional<MemberHandle> OpenMember(std::string_view name) {
  return MapContainers::Instance().OpenMember(name);
}

/// The member of that name or, failing that, all of the file on the card or else in the internal memory.
std::optional<MemberHandle> OpenMapSourceFile(std::string_view name);

/// Whether the file is a container with a valid directory, and has `member` if one is named. Nothing is left open.
bool CheckMapFile(std::string_view fileName, Volume volume, std::string_view member = {});

}  // namespace plotvista
