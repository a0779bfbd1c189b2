#include "platform/files/volumes.h"

namespace plotvista {

Result<void> Volumes::Prepare() const {
  for (const Folder* folder : {&internal_, &temp_}) {
    std::error_code error;
    std::filesystem::create_directories(folder->Path(), error);
    if (error) return Failure{"cannot create " + folder->Path().native() + ": " + error.message()};
  }
  if (!internal_.IsWritable()) return SystemFailure("write to", internal_.Path().native());
  for (const Folder* folder : {&internal_, &card_}) DeleteAbandonedDrafts(folder->Path());
  return {};
}

const Folder& Volumes::Of(Volume volume) const {
  if (volume == Volume::Internal) return internal_;
  return volume == Volume::Card || card_.Exists() ? card_ : internal_;
}

bool IsVolumePresent(Volume volume) {
  return (volume == Volume::Internal || volume == Volume::Card) && VolumeFolder(volume).Exists();
}

bool IsVolumeWritable(Volume volume) { return IsVolumePresent(volume) && VolumeFolder(volume).IsWritable(); }

Result<std::filesystem::path> BuildVolumePath(std::string_view name, Volume volume) {
  if (name.empty()) return VolumeFolder(volume).Path();
  return VolumeFolder(volume).Locate(name);
}

std::optional<FileListEntry> FindFileWithDate(std::string_view name, Volume volume) {
  if (std::optional<FileListEntry> entry = VolumeFolder(volume).Find(name)) return entry;
  const std::vector<FileListEntry> matches = VolumeFolder(volume).List(name);
  if (matches.empty()) return std::nullopt;
  return matches.front();
}

bool MapCatalogEntry::IsAt(const std::filesystem::path& path) const {
  const Result<std::filesystem::path> own = BuildVolumePath(name, volume);
  return own && *own == path;
}

std::vector<MapCatalogEntry> ListMatchingFiles(Volume volume, std::string_view pattern) {
  std::vector<MapCatalogEntry> catalog;
  if (!IsVolumePresent(volume)) return catalog;
  for (FileListEntry& entry : VolumeFolder(volume).List(pattern)) {
    if (entry.IsFolder() || entry.name.size() > MapCatalogEntry::kLongestName) continue;
    catalog.push_back({std::move(entry.name), entry.size, volume});
  }
  return catalog;
}

int CountMatchingFiles(Volume volume, std::string_view pattern) {
  return IsVolumePresent(volume) ? static_cast<int>(VolumeFolder(volume).List(pattern).size()) : 0;
}

int CountFilesOnAllVolumes(std::string_view pattern) {
  int count = 0;
  for (const Volume volume : kStorageVolumes) count += CountMatchingFiles(volume, pattern);
  return count;
}

}  // namespace plotvista
