#include "platform/files/volumes.h"

#include <sys/stat.h>

#include "platform/files/names.h"
#include "platform/files/unreadable_files.h"

namespace plotvista {
namespace {

bool IsMountPoint(const std::filesystem::path& folder) {
  struct stat own {
  }, above{};
  return stat(folder.c_str(), &own) == 0 && stat((folder / "..").c_str(), &above) == 0 && own.st_dev != above.st_dev;
}

/// Where a card has been mounted, the bare folder holds none: the next card would hide what went into it. A link beside
/// the card's folder, which may be a link itself, keeps the place in mind when the program ends.
bool IsEmptySlot(const std::filesystem::path& card) {
  std::error_code error;
  const std::filesystem::path place = canonical(card, error);
  if (error) return false;
  const std::filesystem::path lastMount = card.native() + " Mount";
  const bool isKnown = read_symlink(lastMount, error) == place;
  if (!IsMountPoint(place)) return isKnown;
  if (!isKnown) {
    remove(lastMount, error);
    create_directory_symlink(place, lastMount, error);
  }
  return false;
}

}  // namespace

Result<void> Volumes::Prepare() const {
  for (const Folder* folder : {&internal_, &temp_}) {
    std::error_code error;
    std::filesystem::create_directories(folder->Path(), error);
    if (error) return Failure{"cannot create " + folder->Path().native() + ": " + error.message()};
  }
  if (!internal_.IsWritable()) return SystemFailure("write to", internal_.Path().native());
  for (const Volume volume : kStorageVolumes) DeleteAbandonedDrafts(Of(volume).Path());
  return {};
}

const Folder& Volumes::Of(Volume volume) const {
  if (volume == Volume::Internal) return internal_;
  static const Folder noCard("/dev/null/SD Card");  // Nothing can ever be there.
  const Folder& card = IsEmptySlot(card_.Path()) ? noCard : card_;
  return volume == Volume::Card || card.Exists() ? card : internal_;
}

bool IsVolumePresent(Volume volume) {
  return (volume == Volume::Internal || volume == Volume::Card) && VolumeFolder(volume).Exists();
}

bool IsVolumeWritable(Volume volume) { return IsVolumePresent(volume) && VolumeFolder(volume).IsWritable(); }

Result<std::filesystem::path> BuildVolumePath(std::string_view name, Volume volume) {
  if (name.empty()) return VolumeFolder(volume).Path();
  return VolumeFolder(volume).Locate(name);
}

bool IsOnAnyVolume(std::string_view name) {
  return VolumeFolder(Volume::Internal).Find(name) || VolumeFolder(Volume::Card).Find(name);
}

std::optional<FileListEntry> FindFileWithDate(std::string_view name, Volume volume) {
  if (std::optional<FileListEntry> entry = VolumeFolder(volume).Find(name)) return entry;
  const std::vector<FileListEntry> matches = VolumeFolder(volume).List(name).entries;
  if (matches.empty()) return std::nullopt;
  return matches.front();
}

bool MapCatalogEntry::IsAt(const std::filesystem::path& path) const {
  // Only the internal memory always has its path: while a card is out, its folder may have another.
  const bool isInternal = path.parent_path() == VolumeFolder(Volume::Internal).Path();
  return isInternal == (volume == Volume::Internal) && CompareFolded(name, FileNameOf(path)) == 0;
}

std::vector<MapCatalogEntry> ListMatchingFiles(Volume volume, std::string_view pattern) {
  std::vector<MapCatalogEntry> catalog;
  if (!IsVolumePresent(volume)) return catalog;
  for (FileListEntry& entry : VolumeFolder(volume).List(pattern).entries) {
    if (entry.IsFolder() || entry.name.size() > MapCatalogEntry::kLongestName) continue;
    catalog.push_back({std::move(entry.name), entry.size, volume});
  }
  return catalog;
}

int CountMatchingFiles(Volume volume, std::string_view pattern) {
  return IsVolumePresent(volume) ? static_cast<int>(VolumeFolder(volume).List(pattern).entries.size()) : 0;
}

int CountFilesOnAllVolumes(std::string_view pattern) {
  int count = 0;
  for (const Volume volume : kStorageVolumes) count += CountMatchingFiles(volume, pattern);
  return count;
}

}  // namespace plotvista
