#pragma once

#include <cstdint>
#include <filesystem>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/flags.h"
#include "base/gps_calendar.h"
#include "platform/files/file.h"

namespace plotvista {

/// The values are those that the host link sends.
enum class FileAttribute : std::uint8_t {
  ReadOnly = 0x01,
  Folder = 0x10,
  Archive = 0x20,  ///< written since it was last copied to the card or sent to a host
};

struct FileListEntry {
  std::string name;
  std::uint64_t size = 0;
  CalendarTime modified;  ///< UTC; `CalendarToGpsTime` gives its week and seconds
  Flags<FileAttribute> attributes;

  bool IsFolder() const { return attributes.Has(FileAttribute::Folder); }
  /// The time of `modified` as "143005.00".
  std::string TimeOfDayText() const;
};

struct FileList {
  std::vector<FileListEntry> entries;
  bool isWhole = true;  ///< False after a failed read, which may have hidden some. Nothing may be deleted on its word.
};

struct VolumeSpace {
  std::uint64_t totalBytes = 0;
  std::uint64_t freeBytes = 0;
};

/// A folder of this machine, seen as the handheld sees a volume: names are Windows-1252 and match without regard to
/// case, and no name reaches outside it (see `CheckFileName`). Any thread may use it; copies are the same folder.
class Folder {
 public:
  explicit Folder(std::filesystem::path path) : path_(std::move(path)) {}

  const std::filesystem::path& Path() const { return path_; }
  bool Exists() const;
  /// False also for a folder of a write-protected medium.
  bool IsWritable() const;

  /// The path of the entry of that name, in whatever case it has; for a new name, the path it would get. A failure when
  /// the folder's names cannot be read, as the file would then get a twin.
  Result<std::filesystem::path> Locate(std::string_view name) const;
  /// The same for many names, in one reading of the folder. The path of an invalid name is empty, and so are all
  /// when the folder's names cannot be read.
  std::vector<std::filesystem::path> LocateAll(const std::vector<std::string>& names) const;

  /// Whether there is an entry of that name, of whatever kind and even if it cannot be read. True also when that cannot
  /// be told: ask this before a file is replaced.
  bool Has(std::string_view name) const;

  Result<File> Open(std::string_view name, OpenMode mode) const;
  Result<Bytes> Read(std::string_view name) const;
  /// All or nothing: see `ReplaceFile`.
  Result<void> Replace(std::string_view name, ByteSpan contents) const;
  /// Replaces a file that has the new name.
  Result<void> Rename(std::string_view name, std::string_view newName) const;
  /// All or nothing; replaces a file of that name in `destination`.
  Result<void> CopyTo(std::string_view name, const Folder& destination) const;
  /// The same for who has located the name in `destination` already.
  Result<void> CopyTo(std::string_view name, const Folder& destination, const std::filesystem::path& target) const;
  /// False also when there is no such file.
  bool Delete(std::string_view name) const;
  bool ClearArchiveAttribute(std::string_view name) const;
  /// See `IsFileInUse`. True also when the file cannot be located.
  bool IsInUse(std::string_view name) const;

  /// The files and folders that fit the pattern, sorted by name. Names that start with a dot, and names that
  /// Windows-1252 cannot spell, are left out.
  FileList List(std::string_view pattern = "*.*") const;
  /// Nothing also when it cannot be read.
  std::optional<FileListEntry> Find(std::string_view name) const;

  /// Where nothing can be written, nothing is free.
  std::optional<VolumeSpace> Space() const;
  /// From now on the folder's files, open ones too, may grow by only `freeBytes`. Nothing lifts the limit.
  void LimitFreeSpace(std::optional<std::uint64_t> freeBytes) const { limit_->Set(freeBytes); }

 private:
  /// Within the folder; replaces a file at `to`.
  Result<void> Move(const std::filesystem::path& from, const std::filesystem::path& to) const;

  std::filesystem::path path_;
  std::shared_ptr<SpaceLimit> limit_ = std::make_shared<SpaceLimit>();
};

}  // namespace plotvista
