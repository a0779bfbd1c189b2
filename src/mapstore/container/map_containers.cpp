#include "mapstore/container/map_containers.h"

#include <utility>

namespace plotvista {
namespace {

/// The earliest time there is for a file that is away.
std::filesystem::file_time_type LastWritten(const std::filesystem::path& path) {
  std::error_code away;
  return std::filesystem::last_write_time(path, away);
}

}  // namespace

void MapContainers::Set(ContainerSlot slot, std::optional<MapContainer> container) {
  slots_[static_cast<std::size_t>(slot)] = std::move(container);
}

const MapContainer* MapContainers::Get(ContainerSlot slot) const {
  const std::optional<MapContainer>& container = slots_[static_cast<std::size_t>(slot)];
  return container ? &*container : nullptr;
}

void MapContainers::RefuseDetailMap() {
  const MapContainer* const refused = Get(ContainerSlot::Detail);
  refusedDetailMap_ = refused ? refused->Path() : std::filesystem::path();
  refusedVersion_ = LastWritten(refusedDetailMap_);
  Set(ContainerSlot::Detail, std::nullopt);
}

std::optional<MemberHandle> MapContainers::OpenMember(std::string_view name) const {
  for (const std::optional<MapContainer>& container : slots_) {
    if (!container) continue;
    if (std::optional<MemberHandle> member = container->OpenMember(name)) return member;
  }
  return std::nullopt;
}

std::vector<std::uint64_t> MapContainers::ContainerSizes() const {
  std::vector<std::uint64_t> sizes;
  for (const std::optional<MapContainer>& container : slots_) {
    if (container) sizes.push_back(container->FileSize());
  }
  return sizes;
}

bool MapContainers::Recover() {
  if (LastWritten(refusedDetailMap_) != refusedVersion_) refusedDetailMap_.clear();
  bool recovered = false;
  for (std::optional<MapContainer>& container : slots_) recovered |= container && container->Recover();
  return recovered;
}

std::optional<MemberHandle> OpenMapSourceFile(std::string_view name) {
  if (std::optional<MemberHandle> member = OpenMember(name)) return member;
  for (const Volume volume : {Volume::Card, Volume::Internal}) {
    Result<File> file = OpenFileOnVolume(name, volume);
    if (!file || !std::in_range<std::uint32_t>(file->Size())) continue;
    const auto size = static_cast<std::uint32_t>(file->Size());
    return MemberHandle(std::make_shared<WatchedFile>(std::move(*file)), 0, size);
  }
  return std::nullopt;
}

bool CheckMapFile(std::string_view fileName, Volume volume, std::string_view member) {
  Result<File> file = OpenFileOnVolume(fileName, volume);
  if (!file) return false;
  const std::optional<MapContainer> container = MapContainer::Open(std::move(*file));
  return container && (member.empty() || container->HasMember(member));
}

}  // namespace plotvista
