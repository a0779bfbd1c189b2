#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/singleton.h"
#include "platform/files/folder.h"

// The application names each file by its name and volume. The functions here are the common cases; `VolumeFolder` gives
// the rest (whole-file reads, safe replacement, renaming, copying).

namespace plotvista {

/// The numbers are stored in settings. Any number without a name here acts as `CardOrInternal`.
enum class Volume : int {
  Internal = 0,
  CardOrInternal = 1,  ///< the card when it is present
  Card = 2,
};

/// The volumes that have a root folder of their own, in the order in which they are searched.
inline constexpr Volume kStorageVolumes[] = {Volume::Internal, Volume::Card};

inline constexpr std::string_view kDefaultBaseMapName = "basemap.vxb";

/// The folders inside the device folder. The card is present while its folder exists or, where one has been mounted on
/// that folder, while one is.
class Volumes : public Singleton<Volumes> {
 public:
  explicit Volumes(const std::filesystem::path& deviceFolder)
      : internal_(deviceFolder / "MyDevice"), card_(deviceFolder / "SD Card"), temp_(deviceFolder / "Temp") {}

  /// Creates the internal memory and the Temp folder where they are missing, checks that the internal memory is
  /// writable, and clears each volume of what an interrupted save has left.
  Result<void> Prepare() const;

  const Folder& Of(Volume volume) const;
  /// Where the positioning engine's configuration files are.
  const Folder& Temp() const { return temp_; }

 private:
  Folder internal_;
  Folder card_;
  Folder temp_;
};

inline const Folder& VolumeFolder(Volume volume) { return Volumes::Instance().Of(volume); }

/// False for every number without a root folder of its own.
bool IsVolumePresent(Volume volume);

/// Whether it is present and takes new data. A write-protected card is only read.
bool IsVolumeWritable(Volume volume);

/// The path on this machine, for a library that opens the file itself. An empty name gives the volume's root.
Result<std::filesystem::path> BuildVolumePath(std::string_view name, Volume volume);

inline Result<File> OpenFileOnVolume(std::string_view name, Volume volume, OpenMode mode = OpenMode::Read) {
  return VolumeFolder(volume).Open(name, mode);
}
inline Result<File> CreateFileOnVolume(std::string_view name, Volume volume) {
  return VolumeFolder(volume).Open(name, OpenMode::Create);
}
inline bool DeleteFileOnVolume(std::string_view name, Volume volume) { return VolumeFolder(volume).Delete(name); }

/// Marks a file as saved elsewhere, until it is next written.
inline bool ClearArchiveAttribute(std::string_view name, Volume volume) {
  return VolumeFolder(volume).ClearArchiveAttribute(name);
}

/// All files and folders in the volume's root, sorted by name, as far as they can be read.
inline FileList ListFilesWithDates(Volume volume) { return VolumeFolder(volume).List(); }
bool IsOnAnyVolume(std::string_view name);  ///< False also when the names cannot be read.
/// The entry of that name, else the first that fits it as a pattern.
std::optional<FileListEntry> FindFileWithDate(std::string_view name, Volume volume);

/// Nothing when the volume is absent.
inline std::optional<VolumeSpace> QueryVolumeSpace(Volume volume) { return VolumeFolder(volume).Space(); }

struct MapCatalogEntry {
  /// The settings have no room for a longer one.
  static constexpr std::size_t kLongestName = 13;

  std::string name;
  std::uint64_t size = 0;
  Volume volume = Volume::Internal;

  /// Whether that is its path on this machine.
  bool IsAt(const std::filesystem::path& path) const;
};

/// The files that fit the pattern and whose names fit a catalog; none on a number without a root folder of its own.
std::vector<MapCatalogEntry> ListMatchingFiles(Volume volume, std::string_view pattern);
int CountMatchingFiles(Volume volume, std::string_view pattern);
int CountFilesOnAllVolumes(std::string_view pattern);

}  // namespace plotvista
